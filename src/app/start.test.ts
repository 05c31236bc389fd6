/*
 * Checks how the app's start steps and the startup hooks treat an SOS and a failed load. The first
 * test calls the steps directly, without a shell, and reads their effect from the shared
 * LivingWindow and startupHooks. The last one needs only what is stored for the account.
 */
import { Subscription } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import type { OwnSos } from '../channel/sos/OwnSos.ts';
import { SosCountdownStore } from '../channel/sos/SosCountdownStore.ts';
import { UnfinishedSos } from '../channel/sos/UnfinishedSos.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { openPages } from '../ui/pages/openPages.ts';
import { app } from './start.ts';
import { startupHooks } from './startupHooks.ts';
import { theApp } from './theApp.ts';

it('takes an SOS that has failed along to another window, and is not stopped under it for a newer version', async () => {
  const { ownSos } = aQuietChannel(await memoryPrefs());
  const running = new Subscription();
  // The cast is enough because both steps read nothing but running.
  app.atStart?.livingWindow?.({ running } as never);
  app.atStart?.pageThatAsks?.({ running } as never);
  openPages.next([{ kind: 'addressed', key: 'sos', path: '/sos_speak', slides: false, opensByItself: true }]);
  const holds = () => [LivingWindow.instance.runs(), startupHooks.somethingMustGoOn()];
  ownSos.next({ kind: 'live' });
  expect(holds()).toEqual(['sos', true]);
  ownSos.next({ kind: 'stopped' });
  // The stopped SOS no longer claims the window, yet a newer version still has to wait.
  expect(holds()).toEqual([null, true]);
  running.unsubscribe();
  // Ending running puts back both functions that the steps had replaced.
  expect(holds()).toEqual([null, false]);
});

it('leaves a trace of an error in the main part of the app', async () => {
  const error = new TypeError('Cannot read properties of undefined');
  vi.spyOn(theApp, 'load').mockRejectedValue(error);
  const printed = vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  // work itself catches the failed load and reports it, so the test waits for the printing and
  // ignores how work ends.
  void startupHooks.work(() => {}).catch(() => {});
  await vi.waitFor(() => expect(printed).toHaveBeenCalledWith(error));
});

it('opens for an SOS that the page before has left, whatever newer version there is', async () => {
  const { store, visit } = await AccountInTest.start();
  const left = async (stands: OwnSos | null) => {
    await UnfinishedSos.keep(store, visit.scopeId, { stands, request: null, over: [] });
    return startupHooks.somethingMustGoOn();
  };
  // The calls run from left to right, so the null of the second takes the place of the SOS kept by
  // the first.
  expect([await left({ kind: 'unconfirmed' }), await left(null)]).toEqual([true, false]);
  await SosCountdownStore.ensureActive(store, visit.scopeId, 5);
  // A countdown alone is enough, with no SOS left in the store.
  expect(startupHooks.somethingMustGoOn()).toBe(true);
});
