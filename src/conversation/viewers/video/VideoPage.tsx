/*
 * Shows one video with its controls, drawn from two streams of the playback: its state and the
 * arrival of its download. Until the video is ready, a poster and the progress, or an error with a
 * way to try again, stand in its place; the seek line and play buttons come afterwards. Everything
 * pressed here goes to the playback, and its new state comes back to redraw the page.
 */
import { type ReactNode, useEffect, useState } from 'react';
import Back from '~icons/material-symbols/arrow-back-rounded';
import Forward from '~icons/material-symbols/forward-10-rounded';
import More from '~icons/material-symbols/more-vert';
import Pause from '~icons/material-symbols/pause-rounded';
import Play from '~icons/material-symbols/play-arrow-rounded';
import Refresh from '~icons/material-symbols/refresh-rounded';
import Replay from '~icons/material-symbols/replay-10-rounded';
import Settings from '~icons/material-symbols/settings-outline-rounded';
import NoVideo from '~icons/material-symbols/videocam-off-outline-rounded';
import { BlobImage } from '../../../account/pictures/BlobImage.tsx';
import { howFar, type VideoState } from '../../../media/videos/VideoState.ts';
import { preciseBytes } from '../../../messages/readableBytes.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { IconButton } from '../../../ui/controls/IconButton.tsx';
import { useIsInFront } from '../../../ui/pages/thisPage.ts';
import { useValue } from '../../../ui/useValue.ts';
import { ProgressRing } from '../../bubbles/media/ProgressRing.tsx';
import { SeekLine } from './SeekLine.tsx';
import { useControlsShown } from './useControlsShown.ts';
import styles from './VideoPage.module.css';
import type { VideoPlayback } from './VideoPlayback.ts';
import type { VideoToPlay } from './VideoToPlay.ts';
import { showVideoActions, showVideoSettings } from './videoSheets.tsx';

interface VideoPageProps {
  video: VideoToPlay;
  playback: VideoPlayback;
  close: () => void;
}

/**
 * `playIn` is the video element's ref: React calls it when the element is mounted and calls the
 * function it returns on unmounting, which ends the playback. The element is therefore hidden, not
 * left out, until it is ready, as the video has to load into it.
 */
export function VideoPage({ video, playback, close }: VideoPageProps) {
  const state = useValue(playback.state);
  // The getter picks the copy by the size in the state, so the render after a change of size
  // follows the other download.
  const arrival = useValue(playback.arrival);
  // True while the seek line is held or a sheet is open.
  const [isInUse, setIsInUse] = useState(false);
  // The argument is true only when the video plays and nobody is busy with the page.
  const controls = useControlsShown(state.isPlaying && !isInUse);
  const isInFront = useIsInFront();
  // Nobody could stop its sound from under a call.
  useEffect(() => {
    // Also keeps a video that is still loading from starting. Coming back to the front does not
    // resume it.
    if (!isInFront) playback.pause();
  }, [isInFront, playback]);

  // `finally` clears the mark however the sheet ends; otherwise the page would count as in use
  // from then on.
  const overASheet = (show: () => Promise<void>) => () => {
    setIsInUse(true);
    void show().finally(() => setIsInUse(false));
  };
  // Not every browser can vibrate, hence the `?.`. Showing the controls after the act keeps them
  // there for the next press.
  const press = (act: () => void) => () => {
    navigator.vibrate?.(8);
    act();
    controls.show();
  };
  // Without actions the list is empty, and the More button is left out.
  const { poster, actions = [] } = video;

  return (
    <main className={styles.page} data-theme="dark" data-controls={controls.isShown || undefined}>
      {poster && !state.isReady && <BlobImage className={styles.poster} picture={poster} alt="" />}
      {/* biome-ignore lint/a11y/useMediaCaption: a colleague's video comes without any */}
      <video
        ref={playback.playIn}
        className={styles.video}
        hidden={!state.isReady}
        preload="auto"
        playsInline
        disablePictureInPicture
      />
      {/* biome-ignore lint/a11y: a short way for fingers; the buttons show when the keyboard reaches them */}
      <div className={styles.touch} onClick={controls.toggle} onDoubleClick={() => playback.playOrPause()} />
      {state.error ? (
        <GaveUp error={state.error} tryAgain={() => playback.tryAgain()} />
      ) : (
        !state.isReady && <StillComing arrival={arrival} />
      )}

      <header className={styles.top}>
        <IconButton label="Back" icon={<Back />} onClick={() => close()} />
        <div className={styles.titles}>
          <h1>{video.title}</h1>
          {arrival.here === 'coming' && arrival.total > 0 && (
            <p>{`${bytesOf(arrival)} · ${Math.round((howFar(arrival) ?? 0) * 100)}%`}</p>
          )}
        </div>
        <IconButton
          label="Settings"
          data-testid="video-settings"
          icon={<Settings />}
          onClick={overASheet(() => showVideoSettings(video, playback))}
        />
        {actions.length > 0 && (
          <IconButton
            label="More"
            data-testid="video-more"
            icon={<More />}
            onClick={overASheet(() => showVideoActions(actions))}
          />
        )}
      </header>

      {state.isReady && (
        <footer className={styles.bottom} data-own-space-bar>
          <div className={styles.buttons}>
            <RoundButton
              label="Ten seconds back"
              icon={<Replay />}
              onClick={press(() => playback.seekBy(-10))}
            />
            <RoundButton
              label={state.isPlaying ? 'Pause' : 'Play'}
              icon={state.isPlaying ? <Pause /> : <Play />}
              onClick={press(() => playback.playOrPause())}
            />
            <RoundButton
              label="Ten seconds forward"
              icon={<Forward />}
              onClick={press(() => playback.seekBy(10))}
            />
          </div>
          <SeekLine
            state={state}
            arrived={howFar(arrival) ?? 0}
            onHold={setIsInUse}
            onSeek={(seconds) => {
              // `seekTo` limits the seconds to the video's length, which the long steps of Home
              // and End rely on.
              playback.seekTo(seconds);
              controls.show();
            }}
          />
        </footer>
      )}
    </main>
  );
}

/**
 * The icon says nothing to a screen reader, so the label names the button.
 */
function RoundButton({ label, icon, onClick }: { label: string; icon: ReactNode; onClick: () => void }) {
  return (
    <button type="button" aria-label={label} onClick={onClick}>
      {icon}
    </button>
  );
}

/**
 * Takes the place of the progress whenever there is an error. An error about slowness can vanish
 * by itself, because the attempt goes on and clears it on success.
 */
function GaveUp({ error, tryAgain }: { error: string; tryAgain: () => void }) {
  return (
    <div className={styles.middle}>
      <NoVideo className={styles.noVideo} aria-hidden="true" />
      <p role="alert">{error}</p>
      <Button icon={<Refresh />} onClick={tryAgain}>
        Try again
      </Button>
    </div>
  );
}

/**
 * The share is null unless the download is under way. With the file here but no picture yet it
 * says "Opening"; with an unknown total there is only the ring.
 */
function StillComing({ arrival }: { arrival: VideoState }) {
  const share = arrival.here === 'coming' ? howFar(arrival) : null;
  return (
    <div className={styles.middle}>
      <ProgressRing filled={share} size={46} stroke={4} />
      {arrival.total > 0 && <p>{arrival.here === 'yes' ? 'Opening' : bytesOf(arrival)}</p>}
    </div>
  );
}

/**
 * Both callers check that the total is above 0, so it never reads as some bytes out of none.
 */
const bytesOf = ({ got, total }: VideoState) => `${preciseBytes(got)} / ${preciseBytes(total)}`;
