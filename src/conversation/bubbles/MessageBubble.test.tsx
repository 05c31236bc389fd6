// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { BubbleProps } from './BubbleProps.ts';
import { MessageBubble } from './MessageBubble.tsx';

// Unmounting comes first, so a timer that a component clears on its way out is cleared on the same
// clock it was started on, fake or real.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Draws one bubble with a spy for each action. `change` builds its message afresh from `next`
 * alone, so whatever was given to `show` and isn't repeated there falls back to the fixture's
 * default.
 */
function show(given: Partial<ChatMessage>, props: Partial<BubbleProps> = {}) {
  const actions = {
    showQuoted: vi.fn(),
    openPerson: vi.fn(),
    openMenu: vi.fn(),
    openPlace: vi.fn(),
    stopSharing: vi.fn(),
    openMedia: vi.fn(),
    fetchVideo: vi.fn(),
    stopVideo: vi.fn(),
    choose: vi.fn(),
    refresh: vi.fn(),
    react: vi.fn(),
    showWhoReacted: vi.fn(),
  };
  // `props` is spread last, so a test can override any of the settings above it, the actions
  // included.
  const bubble = (message: Partial<ChatMessage>) => (
    <MessageBubble
      message={aMessage(message)}
      firstOfRun
      lastOfRun
      inSystemThread={false}
      choosing={false}
      marked=""
      isCurrentMatch={false}
      actions={actions}
      {...props}
    />
  );
  const { container, rerender } = render(bubble(given));
  return { actions, container, change: (next: Partial<ChatMessage>) => rerender(bubble(next)) };
}

/**
 * `getByRole` throws unless exactly one button matches, so a bare call of this is already an
 * assertion.
 */
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const reaction = (emoji: string, count: number, mine = false) => ({ emoji, count, mine, people: [] });
const replyTo = { id: 7, sender: 'Mina', body: 'Where?', deleted: false, kind: 'text' as const };

it('keeps markup as text, and runs a Persian message from the right, for a Persian voice', () => {
  const markup = '<img src=x onerror=alert(1)>';
  const { container } = show({
    body: `سلام ${markup}`,
    language: 'fa',
    forwardedFrom: markup,
    replyTo: { ...replyTo, sender: markup, body: markup },
  });

  // The markup stands in four places. Three hold nothing else: the name it was forwarded from, the
  // quoted sender and the quoted words. The body has a greeting before it, so the exact match
  // counts three and finds the body separately.
  expect(container.querySelector('img')).toBeNull();
  expect(screen.getAllByText(markup)).toHaveLength(3);
  const words = screen.getByText(`سلام ${markup}`);
  expect(words.dir).toBe('rtl');
  expect(words.closest<HTMLElement>('[lang]')?.lang).toBe('fa');
});

it('shows that there is a message, though a newer server has sent a kind without words', () => {
  show({ kind: 'poll', body: '' });
  expect(screen.getByText('Message')).toBeTruthy();
});

it('names whom a message was forwarded from as the directory does by now', () => {
  const { container } = show({ forwardedFrom: 'Amara', forwardedFromUserId: 3 });
  // The directory learns the name only after the bubble has been drawn, so this passes only if the
  // bubble draws itself again when the directory changes.
  const names = DirectoryNames.instance;
  // The directory is one instance shared by the tests here. Without clearing it, person 3 would
  // still be a guest in the tests that follow.
  onTestFinished(() => names.clear());
  act(() => names.rememberAll([{ id: 3, name: 'Amara', handle: '', role: 'Guest' }]));
  expect(container.textContent).toContain('Forwarded from Amara (Guest)');
});

it('opens its menu on a tap or a right click, but leaves a link, the quote and the face their own taps', () => {
  // Stands in for the browser's own `open`, so no window is needed and the calls can be compared.
  // The second address is malformed: however it is drawn, clicking all links may open just one
  // window.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const { actions } = show({ body: 'See www.example.org or http://[broken', replyTo });

  for (const link of screen.getAllByRole('link')) fireEvent.click(link);
  fireEvent.click(button(/Where\?/));
  fireEvent.click(button('Ben'));
  expect(open.mock.calls).toEqual([['https://www.example.org/', '_blank', 'noopener,noreferrer']]);
  expect(actions.showQuoted).toHaveBeenCalledWith(7);
  expect(actions.openPerson).toHaveBeenCalledWith(2);
  expect(actions.openMenu).not.toHaveBeenCalled();

  // The words themselves are no control, so here the click and the right click each open the menu,
  // which makes two calls. Up to this point there must have been none.
  fireEvent.click(screen.getByText(/^See/));
  fireEvent.contextMenu(screen.getByText(/^See/));
  expect(actions.openMenu).toHaveBeenCalledTimes(2);
});

it('offers neither menu nor reactions in the conversation of the system', () => {
  // The reaction is given on purpose: it has to stay hidden because of the thread, not because
  // there is nothing to show.
  const { actions } = show({ reactions: [reaction('👍', 1)] }, { inSystemThread: true });

  fireEvent.click(screen.getByText('Hello'));
  fireEvent.contextMenu(screen.getByText('Hello'));

  expect(actions.openMenu).not.toHaveBeenCalled();
  expect(screen.queryByText('👍')).toBeNull();
});

it('draws one character of a reaction, which neither speaks in the message nor covers it', () => {
  const family = '👩‍👩‍👧‍👦';
  // One letter with 31 combining accents counts as a single character to a reader, but is 32 code
  // units long and would tower over the lines around it. Five units of it are expected to stay,
  // the letter and four accents. The family is eleven units long and must stay whole, so cutting
  // by length alone would fail here.
  const tower = `a${'\u0301'.repeat(31)}`;
  show({ reactions: ['Mei needs help', tower, family, '❤️'].map((emoji) => reaction(emoji, 9)) });
  for (const shown of ['M', tower.slice(0, 5), family, '❤️']) button(`${shown}, 9`);
});

it('puts a reaction on or takes it off by its pill, and shows who reacted when that is held', () => {
  vi.useFakeTimers();
  const { actions, change } = show({ reactions: [reaction('👍', 99_999), reaction('🎉', 2_500_000, true)] });
  // The label keeps the exact number, while the pill shows a short one: 99999 is rounded up to
  // 100.0K, and 2500000 becomes 2.5M.
  const thumb = button('👍, 99999');
  expect(thumb.textContent).toContain('👍100.0K');
  expect(button(/^Remove 🎉/).textContent).toContain('🎉2.5M');

  fireEvent.click(thumb);
  fireEvent.click(button(/^Remove 🎉/));
  // Holding for 500 ms counts as a long press. The click that follows belongs to letting go and
  // must not mark anything, so `react` stays at the two calls made before: the emoji to put one
  // on, an empty string to take one's own off.
  fireEvent.pointerDown(thumb, { button: 0 });
  vi.advanceTimersByTime(500);
  fireEvent.click(thumb, { detail: 1 });
  expect(actions.react.mock.calls.map(([, mark]) => mark)).toEqual(['👍', '']);
  expect(actions.showWhoReacted).toHaveBeenCalledOnce();

  // A reaction that has gone leaves its pill in an inert part, where it can't be tapped or
  // focused. If the same emoji comes back, its pill has to be live again.
  change({ reactions: [reaction('🎉', 1)] });
  expect(thumb.closest('[inert]')).not.toBeNull();
  change({ reactions: [reaction('🎉', 1), reaction('👍', 1)] });
  expect(screen.getByText('👍').closest('[inert]')).toBeNull();
});

// Each text is read from the front: whose message it is, the marks, the author, then the content.
// A system has no hidden name before its mark, and a system name that is only a word for a system
// is dropped. With an emergency alert the critical priority isn't named as well. A card without a
// usable name says "A colleague", hence the initial A before it.
it.each<[Partial<ChatMessage>, string]>([
  [{ deleted: true }, ''],
  [{ priority: 'high' }, 'BenHigh priorityHello'],
  [{ origin: 'system', systemName: 'system   MESSAGES', author: 'Lena' }, 'SYSTEMWritten by LenaHello'],
  [
    {
      origin: 'system',
      systemName: 'Dispatch',
      priority: 'critical',
      emergencyAlert: { id: 1, status: 'active', endsAt: null },
    },
    'SYSTEMDispatchEmergency alertHello',
  ],
  [{ body: 'CORVANE-CONTACT 42\n Mina ' }, 'BenMMinaOpen their profile'],
  [{ contact: { userId: 42, name: ' ' } }, 'BenAA colleagueOpen their profile'],
  [{ call: { outcome: 'missed', seconds: 0 }, mine: true }, 'YouNo answer'],
  [{ isTimed: true }, 'BenPhoto expired'],
  [{ body: 'Good [e:1f44d]', edited: true }, 'BenGood 👍edited'],
])('%j reads "%s"', (given, text) => {
  // Without a time there is no clock in the text, and outside the end of a run the hidden name
  // stands in place of the face. What is left doesn't depend on when or where the test runs.
  expect(show({ ...given, at: null }, { lastOfRun: false }).container.textContent).toBe(text);
});

it('names the colleague whom a card leads to, whatever name was typed on it', () => {
  const { actions } = show({ body: 'CORVANE-CONTACT 3\nAmara Okafor' });
  const names = DirectoryNames.instance;
  // The card was typed with another name for person 3. Once the directory knows that id, its name
  // is the one on the button, and the tap leads to the same id.
  act(() => names.rememberAll([{ id: 3, name: 'Mei Tan', handle: 'mei', role: 'Doctor' }]));
  onTestFinished(() => names.clear());
  fireEvent.click(button(/^Mei Tan/));
  expect(actions.openPerson).toHaveBeenCalledWith(3);
});

it("says over a message that it comes from a guest, who may have a member's name", () => {
  const people = [
    { id: 3, name: 'Amara', handle: '', role: 'Guest' },
    { id: 4, name: 'Amara', handle: '', role: 'Rescue lead' },
    { id: 5, name: 'Amara (Guest)', handle: '', role: 'Guest' },
  ];
  // Two people share a name and only the role tells them apart. The third already carries the word
  // in the name itself, and it must not be added twice.
  DirectoryNames.instance.rememberAll(people);
  onTestFinished(() => DirectoryNames.instance.clear());
  // The three bubbles stand in the document together, but each `show` has its own container, so
  // their texts don't mix.
  const words = people.map(
    ({ id, name }) =>
      show({ senderId: id, sender: name, at: null }, { lastOfRun: false }).container.textContent,
  );
  expect(words).toEqual(['AmaraAmara (Guest)Hello', 'AmaraHello', 'Amara (Guest)Amara (Guest)Hello']);
});

it.each([
  ['opens it', false, 'openMedia', 'choose'],
  ['chooses it while messages are being chosen', true, 'choose', 'openMedia'],
] as const)('a tap on one picture of an album %s', (_what, choosing, done, notDone) => {
  const second = aMessage({ id: 2, hasImage: true });
  const together = [aMessage({ hasImage: true }), second] as const;
  // Message 1 is marked as chosen in both cases. Its picture may appear pressed only while
  // choosing, so one pressed button is expected in the second case and none in the first.
  const { actions } = show({ hasImage: true }, { together, choosing, chosen: new Set([1]) });

  fireEvent.click(button('Open this, 2 of 2'));
  // The tapped picture's own message is handed over, not the first one, which stands for the album
  // as a whole.
  expect(actions[done].mock.calls).toEqual([[second]]);
  expect(actions[notDone]).not.toHaveBeenCalled();
  expect(screen.queryAllByRole('button', { pressed: true })).toHaveLength(choosing ? 1 : 0);
});

it('tells after a sleep that a call for help is from yesterday, and records nothing any more', () => {
  // Months count from 0, so this is the evening of 5 March, in local time.
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 22, 10) });
  const at = new Date();
  const sos = { askedAt: at, latitude: 1, longitude: 1, accuracyM: null, live: false, positionAt: at };
  // Without the right `seeSos` the card wouldn't say that a recording may still come, and the
  // check below would have nothing to lose.
  const { container } = show({ kind: 'sos', sos, rights: { ...aMessage().rights, seeSos: true } });
  expect(container.textContent).toMatch(/Last here at 22:10\..*Recording…/);
  appLifecycle.next('paused');
  // Moving the clock fires no timers, much as a sleeping device runs none. The words can only
  // change through the `resumed` that follows, by which time it is the next day and far beyond the
  // two minutes allowed for the voice note.
  vi.setSystemTime(new Date(2026, 2, 6, 6, 30));
  act(() => appLifecycle.next('resumed'));
  expect(container.textContent).toContain('Last here at 22:10 on 5/03.');
  expect(container.textContent).not.toContain('Recording');
});
