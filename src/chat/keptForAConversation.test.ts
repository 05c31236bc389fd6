/*
 * Checks what a conversation keeps on the device through a change of account and the passing of
 * time, and where the line above new messages goes. A fresh account and a fake clock are set up
 * before each test, so saves and expiry run without real waiting. The account test writes during
 * one visit, then switches away and back, reading through whichever visit is current.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { account as subject } from '../account/start.ts';
import type { WhyAnAccountLeaves } from '../account/visit/AccountLeaving.ts';
import { readChatMessages } from '../messages/ChatMessage.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { ChatCache } from './ChatCache.ts';
import { ChatDrafts } from './ChatDrafts.ts';
import { ChatOpenedUpTo } from './ChatOpenedUpTo.ts';
import { NewMessageDivider } from './NewMessageDivider.ts';

let chat: AccountInTest;
const harbour = { scope: 'channel', channelId: '11' } as const;

beforeEach(async () => {
  vi.useFakeTimers();
  chat = await AccountInTest.start();
});
afterEach(() => void vi.useRealTimers());

const keptFor = (conversation: ConversationId) => [
  ChatCache.of(chat.visit).read(conversation)?.length,
  ChatDrafts.of(chat.visit).read(conversation),
  ChatOpenedUpTo.read(chat.visit, conversation),
];

it.each<[WhyAnAccountLeaves, string]>([
  ['switched', 'On my'],
  ['signedOut', ''],
  ['endedByServer', 'On my'],
])(
  'shows on no other channel and to no other account, and after "%s" the draft is "%s"',
  async (why, draft) => {
    const { visit } = chat;
    ChatCache.of(visit).write(harbour, readChatMessages([{ id: 7 }]));
    ChatDrafts.of(visit).write(harbour, 'On my');
    // The ids fall from 7 to 0, yet 7 is read back: a lower id must not move the mark back.
    for (const id of [7, 6, 0]) await ChatOpenedUpTo.write(visit, harbour, id);
    expect(keptFor(harbour)).toEqual([1, 'On my', 7]);
    expect(keptFor({ scope: 'channel', channelId: '12' })).toEqual([undefined, '', 0]);

    await chat.switchTo('ben');
    await subject.forget?.({ ...visit, why, wasInForce: true }, chat.store);
    // The old visit is over by now, so this late write must reach neither ben nor ada's draft
    // after her return; running the timers lets any delayed save show itself.
    ChatDrafts.of(visit).write(harbour, 'Too late');
    vi.runAllTimers();
    expect(keptFor(harbour)).toEqual([undefined, '', 0]);

    await chat.switchTo('ada');
    expect(keptFor(harbour)).toEqual([undefined, draft, 7]);
  },
);

it('caches the last eighty messages for six hours, and knows so long which were taken back', () => {
  const cache = ChatCache.of(chat.visit);
  cache.write(
    harbour,
    readChatMessages(
      Array.from({ length: 100 }, (_, n) => ({
        id: n + 1,
        deleted: n === 99,
        origin: 'system',
        emergency_alert: n > 96 && { id: n, status: n === 97 ? 'withdrawn' : 'active' },
      })),
    ),
  );
  vi.advanceTimersByTime(6 * 3_600_000);
  expect(cache.read(harbour)?.[0]?.id).toBe(21);
  // Id 98 comes from n = 97, whose alert is withdrawn, and 100 is deleted; 97 has no alert, and 99
  // has an active one.
  expect([97, 98, 99, 100].map((id) => cache.knowsTakenBack(id))).toEqual([false, true, false, true]);
  // Exactly six hours still counts as fresh; one millisecond more ends both.
  vi.advanceTimersByTime(1);
  expect([cache.knowsTakenBack(100), cache.read(harbour)]).toEqual([false, null]);
});

it.each([
  { current: null, mark: 4, line: 6 },
  { current: null, mark: 0, line: null },
  { current: 7, mark: 4, line: 7 },
  { current: 3, mark: 6, line: 7 },
])('puts the line of new messages above none of one’s own: %j', ({ current, mark, line }) => {
  // With mark 4, 5 is their own, so the line goes above 6. A current line at 7 is past the mark
  // and stays; one at 3 is behind mark 6 and moves to 7.
  expect(NewMessageDivider.settle(current, mark, [4, 5, 6, 7], new Set([5]))).toBe(line);
});
