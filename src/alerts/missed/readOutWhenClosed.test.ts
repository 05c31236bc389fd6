// No texts are imported here: a page without screens has only those that its own code brings.
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import type { EmergencyAlertMark } from '../../messages/EmergencyAlertMark.ts';
import { SpeechOutput } from '../../speech/engine/SpeechOutput.ts';
import { SpeakingLease } from '../../speech/queue/SpeakingLease.ts';
import { sharedPrefs } from '../../storage/memoryBackends.fixture.ts';
import { readOutWhenClosed } from './readOutWhenClosed.ts';
import { sayWhatWasLeftBehind } from './sayWhatWasLeftBehind.ts';

// A page has one store and one speech service for all its life.
const store = await sharedPrefs();
let heard: string[];

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  heard = [];
  // The stub sits on the prototype, so it catches the text whichever instance speaks, the app's or
  // the visiting one.
  vi.spyOn(SpeechOutput.prototype, 'sayOne').mockImplementation(async ({ text }) => void heard.push(text));
  await store.setStringValue('active_account_id', 'amara');
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * An emergency alert is heard twice in a row. One reading gives two entries, and a second reading
 * of the same alert would give four.
 */
const withItsRepeat = (text: string) => [text, text];

/**
 * Timers are fake here, so work that waits on one would hang if it were awaited alone. The clock
 * moves five seconds beside it.
 */
async function finish(work: Promise<void>): Promise<void> {
  await Promise.all([work, vi.advanceTimersByTimeAsync(5000)]);
}

function alarm(id: number, body: string, mark: Partial<EmergencyAlertMark> = {}): Promise<void> {
  const emergencyAlert: EmergencyAlertMark = { id, status: 'active', endsAt: null, ...mark };
  const alert = AppAlert.of({ kind: 'broadcast', title: 'Alarm', body, emergencyAlert });
  return finish(readOutWhenClosed(alert, store));
}

it('reads an emergency alert out once though nobody asked for speech, and none that is over', async () => {
  // Both calls carry id 1, and the second must add nothing. Of the other two, one is withdrawn and
  // one ended a millisecond ago, so neither is heard.
  await alarm(1, 'Leave the hall.');
  await alarm(1, 'Leave the hall.');
  await alarm(2, 'Withdrawn.', { status: 'withdrawn' });
  await alarm(3, 'Ended.', { endsAt: new Date(Date.now() - 1) });
  expect(heard).toEqual(withItsRepeat('Emergency alert. Leave the hall.'));
});

it('says once what was left to an app that has gone since, and not before it has', async () => {
  // While the app holds the lease, a visiting page has to keep silent, and the alarm waits in the
  // store.
  const app = new SpeakingLease(store).speakAsTheApp();
  await alarm(4, 'Close the gates.');
  await finish(sayWhatWasLeftBehind(store));
  expect(heard).toEqual([]);

  app.unsubscribe();
  await finish(sayWhatWasLeftBehind(store));
  // The second call finds the item gone, so the expected list holds one reading only.
  await finish(sayWhatWasLeftBehind(store));
  expect(heard).toEqual(withItsRepeat('Emergency alert. Close the gates.'));
});
