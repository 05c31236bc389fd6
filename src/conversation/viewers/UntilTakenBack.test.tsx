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

// With null the thread stays at its latest messages; with 2 they are all made old and the thread
// is loaded around message 2.
it.each([
  ['the latest', null],
  ['old', 2],
])('closes what was taken back, though it covers %s messages, and keeps no copy of it', async (_, anchor) => {
  const { server, open, everythingIsOld } = await threadsInTest();
  if (anchor) everythingIsOld();
  const live = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => live);
  const drop = vi.spyOn(KeptVideos.prototype, 'drop');
  server.says = [aMessage({ id: 1 }), aMessage({ id: 2 })];
  const thread = open();
  await answered();
  if (anchor) await thread.loading.showAround(anchor);
  // The thread is no longer in front, as when a viewer covers it.
  thread.inFront.next(false);
  const close = vi.fn();
  render(<UntilTakenBack thread={thread} messageId={2} close={close} />);
  const takeBack = async (id: number) => {
    // Deletes every message up to `id`. The live event names no message, so the deletion can only
    // be learnt by loading again.
    server.says = [1, 2].map((one) => aMessage({ id: one, deleted: one <= id }));
    live.handle('live:message', { event_id: `e${id}`, sequence: id, data: { scope: 'team' } });
    await act(() => vi.advanceTimersByTimeAsync(500));
  };
  // Message 1 is not the one being shown, so the viewer has to stay open.
  await takeBack(1);
  expect(close).not.toHaveBeenCalled();
  await takeBack(2);
  expect(close).toHaveBeenCalledOnce();
  // One drop for each message, although the second answer shows message 1 as deleted again.
  expect(drop.mock.calls).toEqual([[1], [2]]);
});
