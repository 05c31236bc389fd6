import { expect, it } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { sosInWords } from './sosInWords.ts';

const alone = {
  channelLink: 'onTheChannel',
  microphoneWorks: true,
  voiceWay: 'open',
  isAnotherOn: false,
  isOnTheAir: true,
} as const;

it.each([
  ['live', alone, /^Your SOS is on\. Your microphone is open/],
  ['live', { ...alone, isAnotherOn: true }, /others may hear you/],
  ['live', { ...alone, isAnotherOn: true, voiceWay: 'opening' }, /your voice does not get through yet/],
  ['notHeard', { ...alone, isOnTheAir: false }, /your microphone is closed/],
  ['unconfirmed', alone, /others may hear you/],
  ['unconfirmed', { ...alone, isOnTheAir: false }, /nobody hears you right now/],
  ['unconfirmed', { ...alone, voiceWay: 'blocked' }, /nobody hears you right now/],
  // Whoever has left the channel to take a helper's call is heard there.
  ['stopped', alone, /^Nobody on the channel hears you/],
] as const)('says of a call that is %s whether anybody may hear it: %o', (kind, around, says) => {
  expect(sosInWords({ kind }, around)?.hint).toMatch(says);
});
