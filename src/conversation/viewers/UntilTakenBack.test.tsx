// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { KeptVideos } from '../../media/videos/KeptVideos.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { getIt } from '../../services.ts';
import { answered, threadsInTest } from '../thread/threadsInTest.fixture.ts';
import { UntilTakenBack } from './UntilTakenBack.tsx';

afterEach(cleanup);

it('closes what its sender has taken back, though it covers the conversation, and keeps no copy of it', async () => {
  const { server, open } = await threadsInTest();
  const live = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => live);
  const drop = vi.spyOn(KeptVideos.prototype, 'drop');
  server.says = [aMessage({ id: 1 }), aMessage({ id: 2 })];
  const thread = open();
  await answered();
  thread.inFront.next(false);
  const close = vi.fn();
  render(<UntilTakenBack thread={thread} messageId={2} close={close} />);
  const takeBack = async (id: number) => {
    server.says = [1, 2].map((one) => aMessage({ id: one, deleted: one <= id }));
    live.handle('live:message', { event_id: `e${id}`, sequence: id, data: { scope: 'team' } });
    await act(() => vi.advanceTimersByTimeAsync(500));
  };
  await takeBack(1);
  expect(close).not.toHaveBeenCalled();
  await takeBack(2);
  expect(close).toHaveBeenCalledOnce();
  expect(drop.mock.calls).toEqual([[1], [2]]);
});
