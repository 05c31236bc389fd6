import { Subscription } from 'rxjs';
import { expect, it } from 'vitest';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { openPages } from '../ui/pages/openPages.ts';
import { app } from './start.ts';
import { startupHooks } from './startupHooks.ts';

it('takes an SOS that has failed along to another window, and is not stopped under it for a newer version', async () => {
  const { ownSos } = aQuietChannel(await memoryPrefs());
  const running = new Subscription();
  app.atStart?.livingWindow?.({ running } as never);
  app.atStart?.pageThatAsks?.({ running } as never);
  openPages.next([{ kind: 'addressed', key: 'sos', path: '/sos_speak', slides: false, opensByItself: true }]);
  const holds = () => [LivingWindow.instance.runs(), startupHooks.somethingMustGoOn()];
  ownSos.next({ kind: 'live' });
  expect(holds()).toEqual(['sos', true]);
  ownSos.next({ kind: 'stopped' });
  expect(holds()).toEqual([null, true]);
  running.unsubscribe();
  expect(holds()).toEqual([null, false]);
});
