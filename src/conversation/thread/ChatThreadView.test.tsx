// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { BubbleProps } from '../bubbles/BubbleProps.ts';
import type { ThreadInputs } from './ChatThread.ts';
import { ChatThreadView } from './ChatThreadView.tsx';
import { answered, nextPoll, threadsInTest } from './threadsInTest.fixture.ts';

const drawn = vi.hoisted((): number[] => []);

vi.mock('../bubbles/MessageBubble.tsx', () => ({
  MessageBubble({ message }: BubbleProps) {
    // Throws before the push, so a bubble that fails is not counted as drawn.
    if (message.body === 'Broken') throw new Error('Cannot be drawn');
    drawn.push(message.id);
    return <p>{message.body}</p>;
  },
}));

// jsdom has no ResizeObserver. This one never calls back, so whatever waits for a measured size
// gets none in these tests.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
);

// Without the cleanup, the rows of one test would still be in the document for the role lookups of
// the next. The time zone that a test sets goes back here too.
afterEach(() => {
  cleanup();
  vi.unstubAllEnvs();
});

/**
 * Sets the answer before it opens the thread, because opening loads at once, and waits for that
 * load inside act, so that a test starts from a drawn list.
 */
async function showing(messages: ChatMessage[], inputs: Partial<ThreadInputs> = {}) {
  const { server, open, everythingIsOld } = await threadsInTest();
  server.says = messages;
  const thread = open(inputs);
  render(<ChatThreadView thread={thread} />);
  await act(answered);
  drawn.length = 0;
  return { server, thread, everythingIsOld };
}

it('draws no bubble again for a poll with nothing new or a key in the composer, and one for a change', async () => {
  // Each call builds its messages anew, reactions array included, so equal content has to be
  // recognised as such; the same object cannot be relied on. The four cover a group, a lone
  // message and one with a reaction.
  const history = (ago: string, body = 'Gate 4') => [
    aMessage({ id: 1, ago, groupKey: 's1' }),
    aMessage({ id: 2, ago, groupKey: 's1' }),
    aMessage({ id: 3, ago, body }),
    aMessage({ id: 4, ago, reactions: [{ emoji: '👍', count: 1, mine: false, people: [] }] }),
  ];
  const { server } = await showing(history('just now'));
  // Here `ago` alone differs, from 'just now' to 'a minute ago', and that does not count as a
  // change to a bubble.
  server.says = history('a minute ago');
  await act(nextPoll);
  fireEvent.change(screen.getByTestId('chat-composer-field'), { target: { value: 'O' } });
  expect(drawn).toEqual([]);

  // Now `ago` differs in all four and the body in message 3, so 3 is the one id expected.
  server.says = history('2 minutes ago', 'Gate 5');
  await act(nextPoll);
  expect(drawn).toEqual([3]);
});

it('has a screen reader read out what is new, and not all that comes up as it opens or goes further back', async () => {
  const { server } = await showing([aMessage({ id: 5 })]);
  // Lets one poll bring the given ids and tells whether the log is free of aria-busy, which asks a
  // screen reader to hold its announcements.
  const isReadOut = async (...ids: number[]) => {
    server.says = ids.map((id) => aMessage({ id }));
    await act(nextPoll);
    return !screen.getByRole('log').hasAttribute('aria-busy');
  };
  // What comes up at the opening is marked busy: nobody wants a whole history read to them.
  expect(screen.getByRole('log').getAttribute('aria-busy')).toBe('true');
  // 6 comes after 5, at the foot, and so is read out. In the next step 5 drops off the top while 7
  // arrives, and that still counts as new.
  expect(await isReadOut(5, 6)).toBe(true);
  // The service gives only so many.
  expect(await isReadOut(6, 7)).toBe(true);
  // 3 and 4 come in above what was there, as when going further back, so the log is busy for that
  // answer. The same ids once more add nothing, and it is released.
  expect(await isReadOut(3, 4, 5, 6, 7)).toBe(false);
  expect(await isReadOut(3, 4, 5, 6, 7)).toBe(true);
});

it('has a screen reader read out nothing on the way to old messages and back', async () => {
  const { server, thread, everythingIsOld } = await showing([aMessage({ id: 8 }), aMessage({ id: 9 })]);
  const isReadOut = () => !screen.getByRole('log').hasAttribute('aria-busy');
  // The opening itself left the log busy. It takes one more answer to release it, and the same
  // holds after both jumps below.
  await act(nextPoll);
  expect(isReadOut()).toBe(true);
  everythingIsOld();
  server.says = [aMessage({ id: 1 }), aMessage({ id: 2 })];
  // The jump swaps 8 and 9 for 1 and 2, none of which is news.
  await act(() => thread.loading.showAround(2));
  expect(isReadOut()).toBe(false);
  await act(nextPoll);
  expect(isReadOut()).toBe(true);
  server.says = [aMessage({ id: 8 }), aMessage({ id: 9 })];
  await act(() => thread.loading.backToTheLatest());
  // 8 and 9 have higher ids than what was shown a moment ago, and yet coming back to them is not
  // to be read out as if they had just arrived.
  expect(isReadOut()).toBe(false);
  await act(nextPoll);
  expect(isReadOut()).toBe(true);
});

it('draws every bubble anew after a change of time zone, so that none shows the time of the last one', async () => {
  const history = [aMessage({ id: 1 }), aMessage({ id: 2 })];
  const { server } = await showing(history);
  vi.stubEnv('TZ', 'Asia/Kathmandu');
  // Messages 1 and 2 are handed over unchanged, so in the same time zone 3 alone would be drawn.
  server.says = [...history, aMessage({ id: 3 })];
  await act(nextPoll);
  expect(drawn).toEqual([1, 2, 3]);
});

it('loses only the bubble that cannot be drawn, until its message changes', async () => {
  // React reports an error thrown while drawing to the console, also where a boundary catches it.
  // This keeps the expected one out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { server } = await showing([aMessage({ id: 1, body: 'Broken' }), aMessage({ id: 2, body: 'Whole' })]);
  const words = () => screen.getAllByRole('article').map((row) => row.textContent);
  expect(words()).toEqual(['This message could not be shown.', 'Whole']);
  // The id stays 1, so it is the new body that brings the bubble back, not a row with another id.
  server.says = [aMessage({ id: 1, body: 'Mended' })];
  await act(nextPoll);
  expect(words()).toEqual(['Mended']);
});

it.each<[string, Partial<ThreadInputs>, number]>([
  ['a tap opens the menu and a long press chooses, but a drag does neither', {}, 1],
  ["the system's messages take neither", { conversation: { scope: 'private', peer: 'system' } }, 0],
])('%s', async (_, inputs, times) => {
  const { thread } = await showing([aMessage()], inputs);
  // The menu is replaced, but `start` is merely watched and really runs. So the long press has to
  // come last in the loop: from then on the thread is choosing.
  const menu = vi.spyOn(thread.actions, 'openMenu').mockImplementation(async () => {});
  const choose = vi.spyOn(thread.choosing, 'start');
  const row = screen.getByRole('article');
  // How long the pointer stays down, and how far it moves first: a tap of 100 ms, a drag of 30
  // pixels held for 600 ms, and a long press of 600 ms without moving.
  for (const [ms, clientY] of [
    [100, 0],
    [600, 30],
    [600, 0],
  ] as const) {
    fireEvent.pointerDown(row, { button: 0, clientX: 0, clientY: 0 });
    fireEvent.pointerMove(row, { buttons: 1, clientX: 0, clientY });
    await act(() => vi.advanceTimersByTimeAsync(ms));
    fireEvent.pointerUp(row);
    // A click follows the release in all three, as it does in a browser. The counts hold only if
    // the clicks after the drag and the long press open no menu.
    fireEvent.click(row, { detail: 1 });
  }
  expect([menu.mock.calls.length, choose.mock.calls.length]).toEqual([times, times]);
});

it('shows what was sent before a slow line has brought any message', async () => {
  const { history, open } = await threadsInTest();
  // Neither promise ever settles: no message has been loaded and nothing has been confirmed, so
  // the one row on screen is what was just sent.
  history.mockReturnValue(new Promise(() => {}));
  vi.spyOn(CustomerChatService.prototype, 'send').mockReturnValue(new Promise(() => {}));
  const thread = open();
  render(<ChatThreadView thread={thread} />);
  act(() => thread.writing.text.set('Down in the cellar'));
  // `void` keeps act from waiting for the sending, which never ends here and would hang the test.
  await act(async () => void thread.writing.send());
  expect(screen.getByRole('article').textContent).toBe('Down in the cellar');
});

it('goes on saying that there are no messages when the line is lost', async () => {
  const { server } = await showing([]);
  // getByText throws when it finds nothing, so the bare call is the check.
  screen.getByText('No messages yet. Say hello.');
  // The first load succeeded with an empty list, and that answer outlives the failure: an
  // unreachable server takes its place only where nothing has loaded yet.
  server.says = { kind: 'offline' };
  await act(nextPoll);
  screen.getByText('No messages yet. Say hello.');
});

it('says that a conversation is closed, takes the field away, and gives both back with what was being written', async () => {
  const { server, thread } = await showing([aMessage({ id: 1, body: 'At the hut' })]);
  act(() => thread.writing.text.set('On my'));
  server.says = { kind: 'refused', why: 'forbidden' };
  await act(nextPoll);
  screen.getByText(/This conversation is closed/);
  // Being offline says nothing about whether the conversation is open again, so the earlier
  // refusal stays on screen.
  server.says = { kind: 'offline' };
  await act(nextPoll);
  screen.getByText(/This conversation is closed/);
  expect([screen.queryByRole('textbox'), screen.queryByText(/Say hello/)]).toEqual([null, null]);
  server.says = [aMessage({ id: 1, body: 'At the hut' })];
  await act(nextPoll);
  // The words live in `thread.writing`, not in the field, so they outlast the field being taken
  // out of the document and put back.
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('On my');
  screen.getByText('At the hut');
});
