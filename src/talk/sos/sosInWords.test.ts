/*
 * Checks the words picked for an SOS by its state and by what surrounds it: the hint must tell
 * callers whether they get through, and the short text over other pages must not promise too much.
 * Cases start from one usual situation and change just the fields they are about.
 */
import { expect, it } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { sosInWords } from './sosInWords.ts';

const usual = {
  channelLink: 'onTheChannel',
  voiceWay: 'open',
  isAnotherOn: false,
  isAlone: false,
  isOnTheAir: true,
} as const;

/**
 * The voice way stays open here. Reconnecting counts as offline unless the voice way is blocked,
 * which a row below relies on.
 */
const offline = { ...usual, channelLink: 'reconnecting' } as const;

// Rows that change several fields also pin the order of the checks for a live SOS: a voice that
// does not get out is told first, then being alone, then another SOS.
it.each([
  ['counting', usual, /^Your SOS will be sent to all participants/],
  ['counting', offline, /^There is no connection\. Your SOS goes out by itself/],
  ['sending', usual, /^It has not been confirmed yet/],
  ['sending', offline, /^There is no connection\. Your SOS goes out by itself/],
  // The alert goes out, though nobody is heard.
  ['sending', { ...offline, voiceWay: 'blocked' }, /^It has not been confirmed yet/],
  ['live', usual, /^Your SOS is on\. Your microphone is open/],
  ['live', { ...usual, isAnotherOn: true }, /others may hear you/],
  ['live', { ...usual, isAnotherOn: true, voiceWay: 'opening' }, /your voice does not get through yet/],
  // An alert may outlast its caller's stay.
  ['live', { ...usual, isAnotherOn: true, isAlone: true }, /Whoever joins this channel hears you/],
  ['live', { ...usual, isAlone: true, voiceWay: 'noMicrophone' }, /your microphone does not work/],
  ['notHeard', { ...usual, isOnTheAir: false }, /your microphone is closed/],
  ['unconfirmed', usual, /others may hear you/],
  ['unconfirmed', { ...usual, isOnTheAir: false }, /nobody hears you right now/],
  ['unconfirmed', { ...usual, voiceWay: 'blocked' }, /nobody hears you right now/],
  // Whoever has left the channel to take a helper's call is heard there.
  ['stopped', usual, /^Nobody on the channel hears you/],
] as const)('says of a call that is %s whether it gets through: %o', (kind, around, says) => {
  expect(sosInWords({ kind }, around)?.hint).toMatch(says);
});

it('promises over other pages neither that an SOS goes out soon without a line, nor that anybody hears it', () => {
  const bar = (kind: 'counting' | 'live', around: Parameters<typeof sosInWords>[1]) => {
    const words = sosInWords({ kind }, around);
    // Without a short text the title is shown. That is how a countdown without a connection comes
    // to read "Emergency Situation" below.
    return words?.inShort ?? words?.title;
  };
  expect([bar('counting', usual), bar('counting', offline)]).toEqual([
    'Your SOS goes out in a few seconds.',
    'Emergency Situation',
  ]);
  expect([bar('live', usual), bar('live', { ...usual, isAlone: true })]).toEqual([
    'Your SOS is on. Speak now.',
    'Your SOS is on, but nobody else is on this channel.',
  ]);
});
