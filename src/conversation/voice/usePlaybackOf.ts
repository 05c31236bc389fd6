import { useSyncExternalStore } from 'react';
import type { Playback } from '../../media/voice/playing/Playback.ts';
import { currentOf } from '../../media/voice/playing/Playback.ts';
import { VoicePlayback } from '../../media/voice/playing/VoicePlayback.ts';

const { state } = VoicePlayback.instance;

function subscribe(changed: () => void) {
  const subscription = state.subscribe(changed);
  return () => subscription.unsubscribe();
}

/** The player's state while this message is its current note, else null: no other bubble is drawn again for it. */
export function usePlaybackOf(messageId: number): Playback | null {
  return useSyncExternalStore(subscribe, () =>
    currentOf(state.value)?.id === messageId ? state.value : null,
  );
}
