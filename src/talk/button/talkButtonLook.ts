import { readableAccent } from '../../ui/theme/colourRules.ts';

export type TalkButtonLook = 'active' | 'whisper' | 'blocked' | 'cutIn' | 'disabled' | 'idle';

/** One colour for one meaning, on the button as on everything that tells of the floor. */
export const talkColours: Record<TalkButtonLook, string> = {
  active: readableAccent('#40c4ff'),
  whisper: readableAccent('#ff6e40'),
  blocked: readableAccent('#ff5252'),
  cutIn: readableAccent('#e040fb'),
  disabled: '#9e9e9e',
  idle: 'var(--on-surface)',
};
