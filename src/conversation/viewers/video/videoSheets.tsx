/*
 * Builds the two dark sheets of the video player, one with its settings and one with further
 * actions. Both pass through one helper, which hands the content a typed close function; the value
 * given to that function is what the awaited call yields, and both callers allow for none. Speed
 * and looping act on the playback at once and leave the sheet open, while a choice of quality
 * closes it and is applied afterwards.
 */
import type { ReactNode } from 'react';
import Ticked from '~icons/material-symbols/check-circle-rounded';
import Unticked from '~icons/material-symbols/circle-outline';
import { HowFastIsThis } from '../../../media/videos/HowFastIsThis.ts';
import { VideoQuality, type VideoSizeChoice, videoSizeLabels } from '../../../media/videos/VideoQuality.ts';
import { preciseBytes } from '../../../messages/readableBytes.ts';
import { Switch } from '../../../ui/controls/Switch.tsx';
import { type CloseModal, showSheetOrDialog } from '../../../ui/layout/modals.ts';
import { useValue } from '../../../ui/useValue.ts';
import type { PlaybackState, VideoPlayback } from './VideoPlayback.ts';
import { hasSmallCopy, type VideoAction, type VideoToPlay } from './VideoToPlay.ts';
import styles from './videoSheets.module.css';

const speeds = [0.5, 0.75, 1, 1.25, 1.5, 2];
const choices = ['auto', 'high', 'small'] as const;

export async function showVideoSettings(video: VideoToPlay, playback: VideoPlayback): Promise<void> {
  const choice = await showDarkSheet<VideoSizeChoice>('Settings', (close) => (
    <VideoSettings video={video} playback={playback} choose={close} />
  ));
  // The three choices are non-empty strings, 'auto' too, so a falsy value means that nothing was
  // chosen and the size stays as it is.
  if (choice) playback.chooseSize(choice);
}

/**
 * The action runs once the sheet has given its answer, not inside the click. Labels serve as React
 * keys, so two actions in one list must not share a label.
 */
export async function showVideoActions(actions: readonly VideoAction[]): Promise<void> {
  const chosen = await showDarkSheet<VideoAction>('More', (close) =>
    actions.map((one) => (
      <button key={one.label} type="button" className={styles.row} onClick={() => close(one)}>
        <one.icon aria-hidden="true" />
        {one.label}
      </button>
    )),
  );
  void chosen?.action();
}

function showDarkSheet<T>(label: string, build: (close: CloseModal<T>) => ReactNode) {
  return showSheetOrDialog<T>(
    (close) => (
      <div className={styles.sheet} data-theme="dark">
        {build(close)}
      </div>
    ),
    { label, backgroundColor: '#161a18', corner: 18, isScrollControlled: true },
  );
}

interface VideoSettingsProps {
  video: VideoToPlay;
  playback: VideoPlayback;
  choose: (choice: VideoSizeChoice) => void;
}

function VideoSettings({ video, playback, choose }: VideoSettingsProps) {
  const state = useValue(playback.state);
  // The tick follows the choice that was made, not the copy in play: under 'auto' its own row
  // stays ticked whichever size runs.
  const chosen = useValue(VideoQuality.instance.choice);
  return (
    <>
      <h2>Speed</h2>
      <div className={styles.chips}>
        {speeds.map((speed) => (
          <button
            key={speed}
            type="button"
            aria-pressed={speed === state.speed}
            onClick={() => playback.setSpeed(speed)}
          >
            {speed}x
          </button>
        ))}
      </div>
      <h2>Video quality</h2>
      {hasSmallCopy(video) ? (
        choices.map((choice) => (
          <button
            key={choice}
            type="button"
            className={styles.row}
            aria-pressed={choice === chosen}
            onClick={() => choose(choice)}
          >
            <Quality
              isTicked={choice === chosen}
              title={videoSizeLabels[choice]}
              under={under(choice, video, state)}
            />
          </button>
        ))
      ) : (
        <div className={styles.row}>
          <Quality
            isTicked
            title={state.shorterSide > 0 ? `Original ${state.shorterSide}p` : 'Original'}
            under="The only size this video was sent in."
          />
        </div>
      )}
      <div className={styles.row}>
        <span>Loop</span>
        <Switch label="Loop" checked={state.loops} onCheckedChange={(loops) => playback.setLoops(loops)} />
      </div>
    </>
  );
}

function Quality({ isTicked, title, under }: { isTicked: boolean; title: string; under: string }) {
  return (
    <>
      {isTicked ? <Ticked className={styles.tick} aria-hidden="true" /> : <Unticked aria-hidden="true" />}
      <span>
        {title}
        <small>{under}</small>
      </span>
    </>
  );
}

/**
 * The measured shorter side counts only for the size that the playback state names, and only once
 * it is above 0; otherwise the usual 720 or 360 stands in. With size 'small' and a side of 480,
 * the small row says 480p while the high row says 720p.
 */
function under(choice: VideoSizeChoice, video: VideoToPlay, { size, shorterSide }: PlaybackState): string {
  if (choice === 'auto') return VideoQuality.instance.whyAuto(HowFastIsThis.instance.bytesPerSecond, true);
  // A video may come without totalBytes, which then reads as 0; smallBytes is above 0 here, since
  // these rows need hasSmallCopy.
  const [usualSide, bytes = 0] = choice === 'high' ? [720, video.totalBytes] : [360, video.smallBytes];
  return `${(size === choice && shorterSide) || usualSide}p · ${preciseBytes(bytes)}`;
}
