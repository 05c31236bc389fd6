import { createMemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { chatTabOf } from '../inbox/chatTabOf.tsx';
import { conversationOf } from '../inbox/tab/OpenChat.ts';
import { OpenChats } from '../inbox/tab/OpenChats.ts';
import { NoticeRoute } from '../notifications/NoticeRoute.ts';
import '../ui/texts/homeTexts.ts';
import { framePath } from '../ui/pages/PageRoute.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { pushPage } from '../ui/pages/pushPage.ts';
import { followNoticeRoutes } from './followNoticeRoutes.ts';
import { HomeTabs } from './HomeTabs.ts';

const channels = [
  { channel_id: '11', name: 'Valley', permissions: {} },
  { channel_id: '12', name: 'Harbour', permissions: {} },
];

let account: AccountInTest;

beforeEach(async () => {
  account = await AccountInTest.start();
  const { store, running, visit } = account;
  await store.setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
  aQuietChannel(store);
  Pages.follow(createMemoryRouter([{ path: '*' }], { initialEntries: [framePath] }));
  HomeTabs.startOver();
  running.add(followNoticeRoutes(new HomeTabs()));
  running.add(chatTabOf(visit).takeRequests());
});

afterEach(() => {
  ActiveCallGuard.instance.reset();
  vi.restoreAllMocks();
});

it.each([
  ['another channel', '11', false],
  ['none', '', false],
  ['none during a call', '', true],
])("opens a channel's own messages for somebody on %s", async (_where, on, isInACall) => {
  await account.store.setStringValue('room_name', on);
  const opened = vi.spyOn(OpenChats.prototype, 'open').mockResolvedValue(true);
  if (isInACall) {
    ActiveCallGuard.instance.connected('7');
    void pushPage(() => null, { name: 'call' });
  }
  NoticeRoute.pending.next(NoticeRoute.forConversation({ scope: 'channel', channelId: '12' }, { at: 5 }));
  await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce());
  const chat = opened.mock.lastCall?.[0] ?? expect.fail('Nothing opened.');
  expect([conversationOf(chat), chat.openAt]).toEqual([{ scope: 'channel', channelId: '12' }, 5]);
  expect(Pages.top).toBe(isInACall ? 'call' : framePath);
});
