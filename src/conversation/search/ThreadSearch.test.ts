/*
 * Tests the search of a conversation through a real ChatThread, with its server request and its
 * scrolling replaced by spies. The thread is never opened: searching() puts messages in and starts
 * the search alone, so nothing is loaded. Each test types through lookFor, settles requests with
 * answer, and reads the published matches, mark and older hits.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { prefs, SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ChatThread } from '../thread/ChatThread.ts';

// The thread needs its preferences at hand, so they are built anew in memory. A permission stored
// by one test does not reach the next.
beforeEach(async () => {
  getIt.clear();
  await getIt.builtNow(SharedPrefsStorageService, memoryPrefs);
});

/**
 * For "hello", 11 matches by its body and 12 by its sender, Othello. 13 has the word too but is
 * deleted, so it must not count.
 */
const shown = [
  aMessage({ id: 11, body: 'Hello there' }),
  aMessage({ id: 12, body: 'Gate two', sender: 'Othello' }),
  aMessage({ id: 13, body: 'hello', deleted: true }),
  aMessage({ id: 14, body: 'Lunch?' }),
];

function searching() {
  const thread = new ChatThread(new AccountVisit({ scopeId: 's', accountId: 'a', serverId: 'h' }), {
    conversation: { scope: 'team' },
    mayRead: true,
    openPerson: () => {},
  });
  const asked: string[] = [];
  // Replaced at each request, so it always settles the latest one. Before the first request it
  // does nothing.
  let answerWith = (_ids: number[]) => {};
  vi.spyOn(thread.chat, 'searchMessages').mockImplementation((_, text) => {
    asked.push(text);
    return new Promise((resolve) => {
      answerWith = (ids) => resolve({ kind: 'ok', value: ids.map((id) => aMessage({ id })) });
    });
  });
  const scrolled = vi.spyOn(thread.scrolling, 'bringIntoView').mockResolvedValue();
  thread.update({ messages: shown });
  thread.search.start();
  /** Answers the request that is out, and gives what is offered then. */
  async function answer(...ids: number[]) {
    answerWith(ids);
    // A timer runs after the pending promise callbacks, so the search has taken in the answer by
    // then.
    await new Promise((resolve) => setTimeout(resolve));
    return thread.search.furtherBack.found.value?.map(({ id }) => id);
  }
  return { thread, search: thread.search, asked, answer, scrolled };
}

it('begins at the newest match, steps within the matches, and keeps its place while messages come and go', () => {
  const { thread, search, scrolled } = searching();

  search.lookFor(' HELLO ');
  expect(search.matches.value).toEqual([11, 12]);
  // The search begins at 12. The first step finds nothing newer, the second goes to 11, the third
  // finds nothing older, and the last returns to 12, which makes three scrolls.
  for (const by of [1, -1, -1, 1] as const) search.step(by);
  expect(scrolled.mock.calls.flat()).toEqual([12, 11, 12]);

  // 11 goes and 15 comes, which the expectation below counts as a match. The hit stays at 12
  // although its place in the list moves from second to first.
  thread.update({ messages: [...shown.slice(1), aMessage({ id: 15 })] });
  expect(search.matches.value).toEqual([12, 15]);
  expect(search.marked.value).toEqual({ text: 'HELLO', at: 12 });
  // Now 12 goes too. It stood first among the matches, so 15, which is first now, takes over,
  // without a scroll.
  thread.update({ messages: [aMessage({ id: 15 })] });
  expect(search.marked.value.at).toBe(15);
  expect(scrolled).toHaveBeenCalledTimes(3);
});

it('offers older hits only for the present text, and none once the search is closed', async () => {
  const { search, asked, answer } = searching();

  // "h" is too short to ask for. "he" goes out, "hel" and "hello" wait behind it, and "hello " is
  // the same text once trimmed. The answer to "he" is therefore dropped, and "hello" is asked
  // next.
  for (const typed of ['h', 'he', 'hel', 'hello', 'hello ']) search.lookFor(typed);
  expect(await answer(1, 2)).toEqual([]);
  expect(asked).toEqual(['he', 'hello']);
  // 11 is among the shown messages, so only 2 is offered as further back.
  expect(await answer(11, 2)).toEqual([2]);

  search.lookFor('gate');
  expect(search.furtherBack.found.value).toEqual([]);
  // The request for "gate" is still out. Its answer is dropped, and the empty text asks for
  // nothing more.
  search.lookFor('');
  expect(await answer(3)).toEqual([]);
  expect(asked).toEqual(['he', 'hello', 'gate']);
});

it('tells a server that could not search from one that found nothing, and asks it again', async () => {
  const { thread, search, answer } = searching();
  const { found } = search.furtherBack;
  const cannot = { kind: 'unavailable', cooldownSeconds: 0 } as const;
  // Only the first two requests fail; the third falls through to the spy of searching(), which
  // answer can settle.
  vi.mocked(thread.chat.searchMessages).mockResolvedValueOnce(cannot).mockResolvedValueOnce(cannot);
  search.lookFor('rope');
  await vi.waitFor(() => expect(found.value).toBeNull());
  // As after each load.
  thread.loading.failure.next(null);
  // Lets the second request fail before the next signal, since tryAgain does nothing while one is
  // out.
  await new Promise((resolve) => setTimeout(resolve));
  expect(found.value).toBeNull();
  thread.loading.failure.next(null);
  expect(await answer(2)).toEqual([2]);
  search.lookFor('');
  expect(search.furtherBack.found.value).toEqual([]);
});

it('searches only what is shown for an account that may not ask the server', async () => {
  // Must be stored before the search, which looks the permission up each time it is about to ask.
  await AppPermissions.store(prefs(), { chat_search: false });
  const { search, asked } = searching();

  search.lookFor('lunch');

  expect(search.matches.value).toEqual([14]);
  expect(asked).toEqual([]);
});
