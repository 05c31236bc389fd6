import { afterEach, expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { UpdateRepository } from '../reporting/updates/UpdateRepository.ts';
import { getIt } from '../services.ts';
import { EntryFlow } from './EntryFlow.ts';
import { theServersWord } from './theServersWord.ts';

afterEach(() => void vi.useRealTimers());

it('on a line that answers nothing, opens 3 s after the first question went out', async () => {
  const { store } = await AccountInTest.start();
  await store.setStringValue('api_session_expires_at', new Date(0).toISOString());
  const silence = () => new Promise<never>(() => {});
  getIt.lazySingleton(UpdateRepository, () =>
    Object.assign(Object.create(UpdateRepository.prototype), { checkMaintenance: silence }),
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  theServersWord.askEarly();
  await vi.advanceTimersByTimeAsync(1_000);
  const flow = new EntryFlow({ store, renew: silence, renewTrust: silence });
  void flow.look();
  await vi.advanceTimersByTimeAsync(1_900);
  expect(flow.state.value).toEqual({ kind: 'looking' });
  await vi.advanceTimersByTimeAsync(200);
  expect(flow.state.value.kind).toBe('done');
});
