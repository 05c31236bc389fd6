/*
 * Draws a sent video's still with a play button and a badge that tells how much of the video has
 * been fetched. The message is turned into a wanted video, whose id and size pick the state to
 * watch among the videos kept for the current account. That state decides whether the badge is a
 * plain length, a download button or a stop button with a ring. Playing, fetching and stopping are
 * left to the callbacks.
 */
import { useEffect } from 'react';
import { BehaviorSubject } from 'rxjs';
import Download from '~icons/material-symbols/arrow-downward-rounded';
import More from '~icons/material-symbols/more-vert';
import Stop from '~icons/material-symbols/stop-rounded';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { KeptVideos, type WantedVideo } from '../../../media/videos/KeptVideos.ts';
import { VideoQuality } from '../../../media/videos/VideoQuality.ts';
import { howFar, notHere, type VideoState } from '../../../media/videos/VideoState.ts';
import { wantedVideoOf } from '../../../media/videos/wantedVideoOf.ts';
import { readableDuration } from '../../../messages/ChatAttachment.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { preciseBytes } from '../../../messages/readableBytes.ts';
import { useValue } from '../../../ui/useValue.ts';
import styles from './overPictures.module.css';
import { ProgressRing } from './ProgressRing.tsx';
import { pictureBoxFor } from './pictureBoxFor.ts';
import { usePictureWidth } from './usePictureWidth.ts';
import { PlayBadge } from './VideoPlayMark.tsx';
import { VideoPoster } from './VideoPoster.tsx';

interface VideoInABubbleProps {
  message: ChatMessage;
  onPlay: () => void;
  onFetch: () => void;
  onStop: () => void;
  /** Opens the message's menu at the button. Left out where there is none. */
  onCorner: ((at: DOMRect) => void) | undefined;
}

/** A video that was sent: its still, its length, and how much of it is on this device. */
export function VideoInABubble(props: VideoInABubbleProps) {
  const { message, onPlay, onCorner } = props;
  // Without an attachment or its measures both are 0, for which pictureBoxFor gives a 4:3 box.
  const { width = 0, height = 0 } = message.attachment ?? {};
  return (
    <div className={styles.box} style={pictureBoxFor(width, height, usePictureWidth())}>
      <VideoPoster message={message} />
      <span className={styles.shade} />
      <PlayBadge testId="video-play" onPlay={onPlay} />
      <WhatAndHowMuch {...props} />
      {onCorner && (
        <button
          type="button"
          className={styles.corner}
          aria-label="What can be done with this"
          onClick={({ currentTarget }) => onCorner(currentTarget.getBoundingClientRect())}
        >
          <More aria-hidden="true" width={18} height={18} />
        </button>
      )}
    </div>
  );
}

function WhatAndHowMuch({ message, onFetch, onStop }: VideoInABubbleProps) {
  // The value itself is dropped. Listening to it draws the badge again when the choice of quality
  // changes, so that the wanted video is worked out anew.
  useValue(VideoQuality.instance.choice);
  const wanted = wantedVideoOf(message);
  const state = useVideoState(wanted);
  const duration = readableDuration(message.attachment?.durationMs ?? 0);
  // Where the duration reads as nothing, there is no length either, and a video that is already
  // here then gets no badge at all.
  const length = duration && <b>{duration}</b>;
  if (state.here === 'yes') {
    return (
      length && (
        <span className={styles.badge} data-testid="video-badge">
          {length}
        </span>
      )
    );
  }
  const isComing = state.here === 'coming';
  // The total of the state goes first. While that is 0, the size of the wanted video stands in for
  // it.
  const total = preciseBytes(state.total || wanted.bytes);
  return (
    <button
      type="button"
      className={styles.badge}
      data-testid="video-badge"
      onClick={isComing ? onStop : onFetch}
    >
      {isComing ? (
        <ProgressRing filled={howFar(state)} size={24}>
          <Stop role="img" aria-label="Stop the download" width={14} height={14} />
        </ProgressRing>
      ) : (
        <Download role="img" aria-label="Download" width={20} height={20} />
      )}
      <span>
        {length}
        {isComing ? `${preciseBytes(state.got)} / ${total}` : total}
      </span>
    </button>
  );
}

/**
 * Made once, outside the hook, so that useValue gets the same source at each render while there is
 * no account.
 */
const withoutAnAccount = new BehaviorSubject(notHere);

function useVideoState({ messageId, size }: WantedVideo): VideoState {
  const visit = useValue(AccountVisit.current);
  const videos = visit && KeptVideos.of(visit);
  // Asks for a look at what is kept, again whenever the account, the message or the size changes.
  // The void keeps the result from React, which would take a returned value for the effect's
  // cleanup.
  useEffect(() => void videos?.look(messageId, size), [videos, messageId, size]);
  return useValue(videos?.watch(messageId, size) ?? withoutAnAccount);
}
