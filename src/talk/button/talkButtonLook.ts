import { accentOnLight, readableAccent, themed } from '../../ui/theme/colourRules.ts';

export type FloorLook = 'active' | 'whisper' | 'blocked' | 'cutIn' | 'disabled' | 'idle';

/** `over`: nothing is in the way any more, but the finger that holds the button has to press anew. */
export type TalkButtonLook = FloorLook | 'over';

/** One colour for one meaning, on the button as on everything that tells of the floor. */
export const talkColours: Record<TalkButtonLook, string> = {
  active: readableAccent('#40c4ff'),
  // On light, its own hue would be as red as an SOS.
  whisper: themed('#ff6e40', accentOnLight('#ff6d00')),
  blocked: readableAccent('#ff5252'),
  over: readableAccent('#ff5252'),
  cutIn: readableAccent('#e040fb'),
  disabled: '#9e9e9e',
  idle: 'var(--on-surface)',
};
