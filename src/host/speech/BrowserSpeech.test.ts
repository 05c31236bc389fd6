/*
 * Drives BrowserSpeech against a fake engine that stands in for the browser's speech globals. The
 * fake is one EventTarget that the tests share: voicesCome replaces its list and fires the event
 * BrowserSpeech listens for, and its speak ends an utterance at once unless a test overrides that
 * for a single call. The timers are fake too, so a test in which no voice comes has to run them
 * before it awaits an answer.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../appLifecycle.ts';
import { BrowserSpeech } from './BrowserSpeech.ts';

let voices: object[];
const synthesis = Object.assign(new EventTarget(), {
  getVoices: () => voices,
  speak: vi.fn((utterance: EventTarget) => utterance.dispatchEvent(new Event('end'))),
  cancel: vi.fn(),
});

const onTheDevice = (lang: string) => ({ lang, localService: true });

function voicesCome(...list: object[]): void {
  voices = list;
  synthesis.dispatchEvent(new Event('voiceschanged'));
}

beforeEach(() => {
  voices = [];
  synthesis.speak.mockClear();
  vi.useFakeTimers();
  vi.stubGlobal('speechSynthesis', synthesis);
  vi.stubGlobal('SpeechSynthesisUtterance', class extends EventTarget {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('waits for the voices, and takes one of the language that is on the device', async () => {
  const speech = new BrowserSpeech();
  // This call notes a stop count of 0 and then waits for the voices. The stop below raises the
  // count to 1, so it ends as cancelled once they come and never reaches the engine.
  const stopped = speech.speak('Too late');
  await speech.stop();
  await speech.setLanguage('fa-IR');
  const spoken = speech.speak('سلام');
  const wanted = onTheDevice('fa');
  // The default voice for fa is skipped because it is not marked as local. Neither tag left equals
  // fa-IR, so the first in sorted order wins: fa before fa-LATN.
  voicesCome(onTheDevice('fa-LATN'), { lang: 'fa', default: true }, wanted, onTheDevice('en'));
  expect([await stopped, await spoken]).toEqual(['cancelled', 'completed']);
  expect(synthesis.speak.mock.calls).toMatchObject([[{ voice: wanted, lang: 'fa' }]]);
  expect(await speech.areLanguagesInstalled(['en-GB', 'de'])).toEqual({ 'en-GB': true, de: false });
});

it('does not count as said what had no voice, was blocked or was cut off', async () => {
  const speech = new BrowserSpeech();
  const withoutVoices = speech.speak('Hello');
  await vi.runAllTimersAsync();
  expect(await withoutVoices).toBe('refused');

  voicesCome(onTheDevice('en-US'));
  // The two errors are queued and used up in this order: the first call to speak fails with the
  // engine's word, the second counts as cancelled.
  for (const error of ['not-allowed', 'interrupted']) {
    synthesis.speak.mockImplementationOnce((one) =>
      one.dispatchEvent(Object.assign(new Event('error'), { error })),
    );
  }
  await expect(speech.speak('Hello')).rejects.toThrow('not-allowed');
  expect(await speech.speak('Hello')).toBe('cancelled');
});

it('sends no text to a voice elsewhere, also where the device speaks neither the language nor English', async () => {
  const elsewhere = { lang: 'en-GB', localService: false, default: true };
  const speech = new BrowserSpeech();
  const withoutOneHere = speech.speak('Hello');
  voicesCome(elsewhere);
  await vi.runAllTimersAsync();
  expect([await withoutOneHere, await speech.getLanguages()]).toEqual(['refused', []]);

  const here = onTheDevice('de-DE');
  // The first wait is over, but the listener stays and takes the new list. Nothing local speaks
  // English, so the first tag there is, de-DE, reads the text.
  voicesCome(elsewhere, here);
  await speech.setLanguage('en-GB');
  expect(await speech.speak('Hello')).toBe('completed');
  expect(synthesis.speak.mock.calls).toMatchObject([[{ voice: here, lang: 'de-DE' }]]);
});

it('stops when the page is left, which is loaded again and begins anew', async () => {
  const speech = new BrowserSpeech();
  voicesCome(onTheDevice('en-US'));
  // The engine takes this utterance without ever firing its end, so it stays under way.
  synthesis.speak.mockReturnValueOnce(true);
  void speech.speak('A long message');
  // Lets speak get past its wait for the voices. Before that nothing is under way, and leaving the
  // page would cancel nothing.
  await vi.runAllTimersAsync();
  expect(synthesis.cancel).not.toHaveBeenCalled();
  appLifecycle.next('detached');
  onTestFinished(() => appLifecycle.next('resumed'));
  // Instances from the tests above still follow appLifecycle, but they have nothing under way, so
  // the count stays at one.
  expect(synthesis.cancel).toHaveBeenCalledOnce();
});
