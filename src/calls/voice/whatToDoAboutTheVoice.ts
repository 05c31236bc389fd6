export type VoiceAction = 'nothing' | 'rebuild' | 'endTheCall';

/** The two times are handed back at the next check. */
export interface WhatToDo {
  readonly action: VoiceAction;
  /** Since when the voice has not carried. */
  readonly since: number | null;
  readonly lastRebuild: number | null;
}

interface Voice {
  readonly voiceHasGivenUp: boolean;
  readonly isCarrying: boolean;
  readonly room: string | null;
}

export const nothingToDo: WhatToDo = { action: 'nothing', since: null, lastRebuild: null };

const endsAfter = 45_000;
const rebuildsEvery = 6000;

/** A voice that is still trying by itself is left alone, one that has given up is made anew, and neither for ever. */
export function whatToDoAboutTheVoice(voice: Voice, before: WhatToDo, now: number): WhatToDo {
  if (voice.isCarrying || (voice.room === null && before.since === null)) return nothingToDo;
  const { lastRebuild } = before;
  const since = before.since ?? now;
  if (now - since >= endsAfter) return { ...nothingToDo, action: 'endTheCall' };
  const isTrying = voice.room !== null && !voice.voiceHasGivenUp;
  const isTooSoon = lastRebuild !== null && now - lastRebuild < rebuildsEvery;
  return isTrying || isTooSoon
    ? { action: 'nothing', since, lastRebuild }
    : { action: 'rebuild', since, lastRebuild: now };
}
