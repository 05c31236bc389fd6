/*
 * Checks how two sentences are joined into one line, and that the words handed to the Android host
 * stay English while the app speaks Persian.
 */
import { expect, it, vi } from 'vitest';
import { hostLink } from '../../host/HostLink.ts';
import { readObject } from '../../host/readers.ts';
import { appLanguageController } from './appLanguageController.ts';
import { NoticeWords } from './NoticeWords.ts';
import { addTexts } from './textTable.ts';

/**
 * Can be taken out of the object because neither uses "this".
 */
const { text, join } = NoticeWords;

it('makes one line of two sentences', () => {
  expect(join(text('notice.call.ended'), text('notice.missed.text'))).toBe(
    'Call ended. Tap to call them back from Call history.',
  );
  expect(join(` ${text('notice.wake.tapToAnswer')} `, text('notice.wake.tapToSee'))).toBe(
    'Tap to answer. Tap to see it.',
  );
  // The Arabic question mark ends a sentence too, so only a space follows it.
  expect(join('کجایی؟', 'Voice message')).toBe('کجایی؟ Voice message');
  expect([join('  ', 'Voice message'), join('Voice message', ' ')]).toEqual([
    'Voice message',
    'Voice message',
  ]);
});

// The Persian text is added under a key that the host gets, so a wrong language would show in
// "Mute".
it('hands the host its words in English, whatever the app speaks', async () => {
  addTexts('fa', { notice: { 'action.mute': 'بی‌صدا' } });
  appLanguageController.next('fa');
  const call = vi.spyOn(hostLink, 'call');
  await NoticeWords.writeForAndroid();
  appLanguageController.next('en');

  const words = readObject(readObject(call.mock.lastCall?.[2])?.words) ?? {};
  // One for each entry of keysForAndroid; a key added there changes this number.
  expect(Object.keys(words)).toHaveLength(19);
  expect(words).toMatchObject({ 'notice.app': 'Corvane', 'notice.action.mute': 'Mute' });
});
