/*
 * Looks at OneVoicePath once a second and gives a component the channel's name and joined state,
 * so a change can show about a second late.
 */
import { useEffect, useState } from 'react';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';

/** The channel of the talk screen's dial, and whether the talk screen is on it. */
export interface TalkChannel {
  readonly isJoined: boolean;
  readonly name: string;
}

const lookEvery = 1_000;

export function useTalkChannel(): TalkChannel {
  const [channel, setChannel] = useState(talkChannelNow);
  useEffect(() => {
    const timer = setInterval(() => {
      const now = talkChannelNow();
      // Each look builds a new object. Keeping the last one where both fields agree spares a
      // render every second.
      setChannel((last) => (last.isJoined === now.isJoined && last.name === now.name ? last : now));
    }, lookEvery);
    return () => clearInterval(timer);
  }, []);
  return channel;
}

function talkChannelNow(): TalkChannel {
  const { hooks, isOnAChannel } = OneVoicePath.instance;
  return { isJoined: isOnAChannel, name: hooks?.channelName().trim() ?? '' };
}
