import { Subscription } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { keys } from './start.ts';

it("ends a talk by the phone's notice with the shell, and lets it begin no other", async () => {
  const store = await memoryPrefs();
  const channel = aQuietChannel(store);
  const [begins, ends] = [vi.spyOn(channel, 'startRecord'), vi.spyOn(channel, 'stopRecord')];
  const bridge = vi.spyOn(PttSessionServiceController.instance, 'initializeActionBridge').mockResolvedValue();
  const running = new Subscription();
  await keys.atStart?.pttService?.({ store, running, attempt: vi.fn() });
  const press = () => bridge.mock.lastCall?.[0]?.('pttBegin');

  await press();
  running.unsubscribe();
  await press();
  expect(begins).toHaveBeenCalledOnce();
  expect(ends).toHaveBeenCalledOnce();
});
