/*
 * Stands a one-place cache in for the browser's and checks that a press left in it reaches the
 * subscriber, first on subscribing and later on the return to the app.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../appLifecycle.ts';
import { LocalNotifications } from './LocalNotifications.ts';

it('gives a press that was kept to whoever listens, but takes none for a page that is being left', async () => {
  let kept: Response | null = null;
  const press = (payload: string) => {
    kept = Response.json({ payload, actionId: null, at: Date.now() });
  };
  // True only while something was kept, as with a real cache: `takeKeptPress` relies on that to
  // give a press to one caller.
  const take = async () => {
    const wasKept = kept !== null;
    kept = null;
    return wasKept;
  };
  vi.stubGlobal('caches', { open: async () => ({ match: async () => kept, delete: take }) });

  const given: string[] = [];
  press('opened the app');
  const listening = LocalNotifications.presses.subscribe(({ payload }) => given.push(payload));
  onTestFinished(() => listening.unsubscribe());
  await vi.waitFor(() => expect(given).toEqual(['opened the app']));

  press('came late');
  // Waits 20 ms, so that a forbidden read would have emptied `kept` by then.
  appLifecycle.next('detached');
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([given.length, kept]).toEqual([1, expect.any(Response)]);
  appLifecycle.next('resumed');
  await vi.waitFor(() => expect(given).toEqual(['opened the app', 'came late']));
});
