import type { Pressed } from '../account/visit/Unfinished.ts';
import { ago } from '../host/ago.ts';

/** So long colleagues read that their voice is being recorded. Later no microphone opens by itself. */
export const voiceIsExpectedFor = 120_000;

export const isVoiceExpected = ({ pressedAt }: Pressed): boolean => ago(pressedAt) < voiceIsExpectedFor;
