import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect, useRef } from 'react';
import Bin from '~icons/material-symbols/delete-outline-rounded';
import Microphone from '~icons/material-symbols/mic-outline-rounded';
import { voiceClock } from '../../media/voice/voiceClock.ts';
import { isAPlayedMouse } from '../../ui/isAPlayedMouse.ts';
import { isByWhatHoldsNothing } from '../../ui/isByWhatHoldsNothing.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './HoldToSpeak.module.css';
import type { VoiceHold } from './VoiceHold.ts';

/** A shorter press is a tap, and opens no microphone. */
const holdTime = 300;

const pressAgain = 'Press again to send';

const isHoldKey = (key: string) => key === 'Enter' || key === ' ';

/**
 * Held, it records; let go, it sends; slid away from, it cancels. Enter and Space hold it too, and Escape cancels. What
 * can hold nothing, such as a screen reader, clicks to begin and clicks to send.
 */
export function HoldToSpeak({ hold, enabled }: { hold: VoiceHold; enabled: boolean }) {
  const recording = useValue(hold.recording);
  const finger = useRef<{ id: number; x: number; y: number }>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  function lift() {
    clearTimeout(timer.current);
    finger.current = null;
  }

  function end(send: boolean) {
    lift();
    if (send) void hold.letGo();
    else hold.cancel();
  }

  useEffect(
    () => () => {
      clearTimeout(timer.current);
      hold.drop();
    },
    [hold],
  );

  function press(event: PointerEvent) {
    const { button, pointerId: id, clientX: x, clientY: y, currentTarget } = event;
    if (!enabled || button !== 0 || finger.current || isAPlayedMouse(event)) return;
    finger.current = { id, x, y };
    currentTarget.setPointerCapture(id);
    timer.current = setTimeout(() => void hold.start(), holdTime);
  }

  function move({ pointerId, clientX, clientY }: PointerEvent) {
    const from = finger.current;
    if (from?.id === pointerId) hold.movedAway(Math.hypot(clientX - from.x, clientY - from.y));
  }

  function pointerGoes(event: PointerEvent) {
    if (finger.current?.id !== event.pointerId) return;
    const isLetGo = event.type === 'pointerup';
    if (isLetGo) move(event);
    end(isLetGo);
  }

  function keyDown(event: KeyboardEvent) {
    if (isHoldKey(event.key)) {
      // Else the browser would turn it into a click.
      event.preventDefault();
      if (enabled && !event.repeat) void hold.start();
    }
    if (event.key !== 'Escape' || !recording) return;
    event.preventDefault();
    event.stopPropagation();
    end(false);
  }

  function keyUp(event: KeyboardEvent) {
    // macOS tells of no key that comes up while Command is down.
    const mayBeUp = event.key === 'Meta' && !finger.current && recording?.isHeld;
    if (!isHoldKey(event.key) && !mayBeUp) return;
    event.preventDefault();
    end(true);
  }

  function click(event: MouseEvent<HTMLButtonElement>) {
    // A finger or the mouse has had its press by now.
    if (!isByWhatHoldsNothing(event)) return;
    if (recording) return end(true);
    if (!enabled) return;
    // Leaving the button closes the microphone, and keeps what was said.
    event.currentTarget.focus();
    void hold.start({ isHeld: false });
  }

  function leave() {
    lift();
    hold.leave();
  }

  const waitsForAPress = recording?.isHeld === false;
  return (
    <button
      type="button"
      className={styles.button}
      title={recording ? undefined : 'Hold to record'}
      aria-label={waitsForAPress ? pressAgain : 'Hold to record a voice message'}
      aria-pressed={recording !== null}
      aria-disabled={!enabled && !recording}
      // Else whoever has come to it by keyboard, and clicked beside it, would talk to the whole channel.
      data-own-space-bar
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={pointerGoes}
      onPointerCancel={pointerGoes}
      onLostPointerCapture={pointerGoes}
      onContextMenu={(event) => event.preventDefault()}
      onKeyDown={keyDown}
      onKeyUp={keyUp}
      onClick={click}
      onBlur={leave}
    >
      {recording ? (
        <span className={styles.pill} data-cancelling={recording.cancelling || undefined}>
          {recording.cancelling ? <Bin aria-hidden="true" /> : <Microphone aria-hidden="true" />}
          {recording.cancelling ? 'Release to cancel' : voiceClock(recording.seconds * 1000)}
        </span>
      ) : (
        <Microphone aria-hidden="true" />
      )}
      {recording && !recording.cancelling && (
        <span className={styles.hint}>{waitsForAPress ? pressAgain : 'Slide away to cancel'}</span>
      )}
    </button>
  );
}
