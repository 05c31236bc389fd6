import { Subscription } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { keys } from './start.ts';

it("ends a talk by the phone's notice with the shell, and lets it begin no other", async () => {
  const channel = { startRecord: vi.fn(), stopRecord: vi.fn() };
  vi.spyOn(getIt, 'get').mockReturnValue(channel as never);
  const bridge = vi.spyOn(PttSessionServiceController.instance, 'initializeActionBridge').mockResolvedValue();
  const running = new Subscription();
  await keys.atStart?.pttService?.({ store: await memoryPrefs(), running, attempt: vi.fn() });
  const press = () => bridge.mock.lastCall?.[0]?.('pttBegin');

  await press();
  running.unsubscribe();
  await press();
  expect(channel.startRecord).toHaveBeenCalledOnce();
  expect(channel.stopRecord).toHaveBeenCalledOnce();
});
