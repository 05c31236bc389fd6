/*
 * Draws the seek bar and turns pointer and keys into places in seconds. Pressing seeks at once;
 * dragging only moves the thumb and the clock, and the video follows when the pointer is let go.
 * `onHold` tells the parent when a hold begins and ends.
 */
import { type KeyboardEvent, type PointerEvent, useState } from 'react';
import { readableDuration } from '../../../messages/ChatAttachment.ts';
import styles from './SeekLine.module.css';
import type { PlaybackState } from './VideoPlayback.ts';

interface SeekLineProps {
  state: PlaybackState;
  /** How much of the download is here, from 0 to 1. */
  arrived: number;
  onHold: (isHeld: boolean) => void;
  onSeek: (seconds: number) => void;
}

const sevenDays = 604_800;
/**
 * Home and End are steps longer than the video, so whoever receives `onSeek` has to limit the
 * result. At 3 seconds, ArrowLeft asks for -2.
 */
const keySteps: Record<string, number> = { ArrowLeft: -5, ArrowRight: 5, Home: -sevenDays, End: sevenDays };

/** Where the video is, how much of it is here, and the way to another place in it. */
export function SeekLine({
  state: { position, duration, buffered },
  arrived,
  onHold,
  onSeek,
}: SeekLineProps) {
  // Null while nothing is dragged. 0 is a real place, hence `??` below.
  const [dragged, setDragged] = useState<number | null>(null);
  const shown = dragged ?? position;
  // A duration of 0 means that it is not known yet, and dividing by it would give no usable width.
  const share = (seconds: number) => percent(duration > 0 ? seconds / duration : 0);

  // On a line that starts at 100 and is 400 wide, a pointer at 200 in a 60 second video gives 15.
  // Beyond either end it gives 0 or the full duration.
  const timeUnder = ({ clientX, currentTarget }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    return duration * within01((clientX - left) / width);
  };
  const takeHold = (event: PointerEvent) => {
    // Captured, the pointer keeps reporting here when it strays off the line, and losing the
    // capture is what ends the hold.
    event.currentTarget.setPointerCapture(event.pointerId);
    onHold(true);
    onSeek(timeUnder(event));
  };
  const drag = (event: PointerEvent) => {
    // Without the capture this is only a mouse passing over.
    if (event.currentTarget.hasPointerCapture(event.pointerId)) setDragged(timeUnder(event));
  };
  // Runs when the capture is lost, so a cancelled touch ends the hold too. After a press without
  // movement `dragged` is null, and the seek made on pressing stands.
  const letGo = () => {
    if (dragged !== null) onSeek(dragged);
    setDragged(null);
    onHold(false);
  };
  const step = ({ key }: KeyboardEvent) => {
    const seconds = keySteps[key];
    if (seconds) onSeek(position + seconds);
  };

  return (
    <div className={styles.row}>
      <span>{clock(shown)}</span>
      <div
        className={styles.line}
        role="slider"
        tabIndex={0}
        aria-label="Position"
        aria-valuemax={Math.trunc(duration)}
        aria-valuenow={Math.trunc(shown)}
        aria-valuetext={clock(shown)}
        onPointerDown={takeHold}
        onPointerMove={drag}
        onLostPointerCapture={letGo}
        onKeyDown={step}
      >
        <div className={styles.track} />
        <div className={styles.arrived} style={{ width: percent(arrived) }} />
        <div className={styles.buffered} style={{ width: share(buffered) }} />
        <div className={styles.played} style={{ width: share(shown) }} />
        <div
          className={styles.thumb}
          style={{ left: share(shown) }}
          data-dragged={dragged !== null || undefined}
        />
      </div>
      <span>{clock(duration)}</span>
    </div>
  );
}

const within01 = (share: number) => Math.min(Math.max(share, 0), 1);
const percent = (share: number) => `${within01(share) * 100}%`;
/**
 * `readableDuration` takes milliseconds. An empty answer from it is shown as 0:00.
 */
const clock = (seconds: number) => readableDuration(Math.min(seconds, sevenDays) * 1000) || '0:00';
