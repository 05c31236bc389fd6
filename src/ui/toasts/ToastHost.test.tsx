// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { AppNotifications } from './AppNotifications.ts';
import { ToastHost } from './ToastHost.tsx';

/**
 * Made anew before each test, so no queue, limit or memory of earlier words passes from one test
 * to the next.
 */
let toasts: AppNotifications;

beforeEach(() => {
  // The clock is replaced before the host is drawn, since the cards set their timers and read
  // Date.now() in effects.
  vi.useFakeTimers();
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  toasts = new AppNotifications();
  render(<ToastHost notifications={toasts} />);
});
afterEach(() => {
  // Unmounting comes first, so that the effects clear their timers on the same fake clock that set
  // them.
  cleanup();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * React draws what the timers changed only when act ends, and the 260 ms of leaving start from
 * there. So a card's time and its leaving take two calls: pass(4260) would leave the card still on
 * the page.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

it('takes a card away after its time, which each repeat starts anew', () => {
  act(() => toasts.info('Saved'));
  pass(3900);
  act(() => toasts.info('Saved'));
  expect(screen.getByRole('img', { name: 'happened 2 times' })).toBeTruthy();
  // The first card would have gone at 4000 ms, so the repeat at 3900 comes just in time. From
  // there the card has 5000 ms: 4900 here and 100 below.
  pass(4900);
  expect(screen.getByRole('status', { name: 'Saved' })).toBeTruthy();
  pass(100);
  pass(260);
  expect(screen.queryByText('Saved')).toBeNull();
  expect(toasts.showing.value).toEqual([]);
});

it('shows quick lines of one person one after the other, a second each, unless somebody else waits', () => {
  toasts.showAtMost(1);
  const write = (from: string, line: string) => act(() => toasts.info(line, { from }));
  // queryByRole throws when several match, so this also proves that only one card is drawn.
  const shown = () => screen.queryByRole('status')?.textContent;
  // It makes way for them, and comes after them all.
  act(() => toasts.info('Mei raised their hand', { priority: 'passing' }));
  for (const line of ['Fog', 'Turn back', 'To the hut']) write('kim', line);
  pass(900);
  expect(shown()).toBe('Fog');
  pass(100);
  pass(260);
  expect(shown()).toBe('Turn back');
  // Up to here a newer line of kim's cut each card to one second. With mei waiting, “Turn back”
  // keeps its whole time instead: 1000 + 2900 + 100 = 4000 ms.
  write('mei', 'On my way');
  pass(1000);
  pass(2900);
  expect(shown()).toBe('Turn back');
  pass(100);
  pass(260);
  expect(shown()).toBe('On my way');
});

it('shows one card at a time on an enlarged page, and a call for help in its place', () => {
  const shown = () => screen.queryAllByRole('status').map(({ textContent }) => textContent);
  for (const table of [1, 2, 3]) act(() => toasts.info(`Table ${table} calls`));
  expect(shown()).toHaveLength(3);
  // 267 is below the host's roomForSeveral of 480, so it asks for one card at a time. The resize
  // event has the height read again.
  vi.stubGlobal('innerHeight', 267);
  act(() => void dispatchEvent(new Event('resize')));
  expect(shown()).toEqual(['Table 1 calls']);
  act(() => toasts.critical('Mei needs help', 'sos'));
  expect(shown()).toEqual(['Mei needs help']);
});

it('makes room for others, however often the same happens', () => {
  toasts.showAtMost(1);
  const raise = () => act(() => toasts.info('Kim raised their hand', { dedupeKey: 'hand:kim' }));
  raise();
  act(() => toasts.info('Mei: Avalanche on the north face', { from: 'mei' }));
  // Each repeat starts the card's time anew, but its words count from when they first came up, and
  // after 15 seconds the card must go. Twenty rounds leave room for that and still end if it never
  // does.
  for (let second = 0; second < 20 && !screen.queryByText(/Avalanche/); second++) {
    pass(1000);
    raise();
  }
  expect(screen.queryByText(/Avalanche/)).not.toBeNull();
});

it('tells of others also while somebody asks for help without end', () => {
  toasts.showAtMost(1);
  let count = 0;
  // Each call has a key of its own, alert:0, alert:1 and so on, so only the equal words show that
  // it is the same cry again.
  const tellAgain = () => act(() => toasts.critical('Kim needs help', `alert:${count++}`));
  tellAgain();
  act(() => toasts.info('Mei: Avalanche on the north face', { from: 'mei' }));
  act(() => toasts.critical('Mei needs help', 'alert:mei'));
  const seconds: Record<string, number> = {};
  for (let second = 0; second < 100; second++) {
    pass(1000);
    tellAgain();
    // Counts, once a second, how long each message is among the shown ones. Over 100 seconds both
    // others must get their share, though Kim's call comes again in each of them.
    for (const { message } of toasts.showing.value) seconds[message] = (seconds[message] ?? 0) + 1;
  }
  expect(seconds['Mei needs help']).toBeGreaterThanOrEqual(9);
  expect(seconds['Mei: Avalanche on the north face']).toBeGreaterThanOrEqual(3);
});

it('has a call for help wait for one other card at most, also where the same was told often before', () => {
  const call = (key: string) => act(() => toasts.critical('Somebody needs help', key));
  const isShown = () => screen.queryByRole('status', { name: 'Somebody needs help' }) !== null;
  for (const key of ['1', '2', '3']) call(key);
  // getByRole finds exactly one button here, so the three calls with different keys share one
  // card.
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss' }));
  pass(260);
  expect(isShown()).toBe(false);
  let seconds = 0;
  // Three people write anew each second, so there is always other news to compete with. If the
  // call never shows, the loop ends with 30 and the check below fails.
  for (call('4'); seconds < 30; seconds++) {
    for (const from of ['ada', 'ben', 'mei']) act(() => toasts.info(`${from}: ${seconds}`, { from }));
    if (seconds > 0 && isShown()) break;
    pass(1000);
  }
  expect(seconds).toBeLessThanOrEqual(5);
});

it('stays for what happens again while it leaves', () => {
  const wasSeen = vi.fn();
  const tell = (words: string) =>
    act(() => toasts.info(words, { dedupeKey: 'Mei', news: { isKnown: () => false, wasSeen } }));
  tell('Where are you?');
  pass(4100);
  // At 4100 ms the first card is already leaving. The same dedupeKey puts another toast object in
  // its place, which the card does not count as dismissed, so the pending removal is cancelled.
  tell('I need help');
  pass(4800);
  // Were the card missing, the optional call would give undefined, which toBeNull refuses, so this
  // proves both that it is there and that it stays.
  expect(screen.queryByRole('status', { name: 'I need help' })?.closest('[data-leaving]')).toBeNull();
  expect(wasSeen).not.toHaveBeenCalled();
  pass(200);
  pass(260);
  expect(wasSeen).toHaveBeenCalledOnce();
});

it('tells a card that was put away from one that has only had its time', () => {
  const said: string[] = [];
  const news = {
    isKnown: () => false,
    wasSeen: () => said.push('seen'),
    wasPutAway: () => said.push('put away'),
  };
  for (const [words, go, expected] of [
    ['Go back to Valley?', () => pass(4000), ['seen']],
    [
      'Go back to Gate?',
      () => fireEvent.click(screen.getByRole('button', { name: 'Dismiss' })),
      ['put away', 'seen'],
    ],
  ] as const) {
    // Emptied in place, because the callbacks in news hold this very array.
    said.length = 0;
    act(() => toasts.info(words, { news }));
    go();
    pass(260);
    // Both ways end in “seen”, when the card is removed. Only the Dismiss button adds “put away”,
    // and it does so before that.
    expect(said).toEqual(expected);
  }
});

it('answers each press, also where the same was said a moment ago, and the answer takes a while', () => {
  const fail = () => act(() => toasts.error('That could not be pinned.'));
  const isSaid = () => screen.queryByRole('status') !== null;
  fail();
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss' }));
  pass(260);
  fail();
  // The press on Dismiss lies within the host and does not count as asking again, so the same
  // words stay unsaid. The press on the body below does count.
  expect(isSaid()).toBe(false);
  fireEvent.click(document.body);
  fail();
  expect(isSaid()).toBe(true);
  pass(5000);
  // This press comes while the card still shows, and the next failure follows 2260 ms later, when
  // the card is gone. It must still be told as the answer to that press.
  fireEvent.click(document.body);
  pass(2000);
  pass(260);
  expect(isSaid()).toBe(false);
  fail();
  expect(isSaid()).toBe(true);
});

it('stays while the focus or a finger is on it', () => {
  act(() => toasts.show('Closed', { actionLabel: 'Rejoin', onAction() {} }));
  const button = screen.getByRole('button', { name: 'Rejoin' });
  for (const [come, go] of [
    [() => button.focus(), () => button.blur()],
    [() => fireEvent.pointerDown(button), () => fireEvent.pointerUp(button)],
  ] as const) {
    // While in use the card has no timer at all, so even a minute changes nothing. Letting go
    // starts its time afresh, which is why it outlasts the 3000 ms after each round and leaves
    // only by 6000.
    act(() => void come());
    pass(60_000);
    expect(button.closest('[data-leaving]')).toBeNull();
    act(() => void go());
    pass(3000);
  }
  pass(3000);
  expect(button.closest('[data-leaving]')).not.toBeNull();
});

it('runs the action once and goes', () => {
  const onAction = vi.fn();
  act(() => toasts.show('Closed', { title: 'Dock 4', actionLabel: 'Rejoin', onAction }));
  expect(screen.getByRole('status', { name: 'Dock 4. Closed' })).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Rejoin' }));
  // The button is still there during the 260 ms of leaving, so a second press reaches it and must
  // do nothing.
  fireEvent.click(screen.getByRole('button', { name: 'Rejoin' }));
  pass(260);
  expect(onAction).toHaveBeenCalledOnce();
  expect(toasts.showing.value).toEqual([]);
});

it('shows on a locked phone only the words for it, and the rest with its button after unlocking', () => {
  const { locked } = ThePhoneIsLocked.instance;
  // The lock state is shared by the whole app, not made anew for each test, so it is opened again
  // even when a check fails.
  onTestFinished(() => locked.next(false));
  const words = () => screen.queryAllByRole('status').map(({ textContent }) => textContent);
  act(() => toasts.info('Copied'));
  act(() => locked.next(true));
  act(() => {
    toasts.show('Jonas: 4711', { whenLocked: 'A message came', actionLabel: 'Open', onAction() {} });
    toasts.info('Offline', { whenLocked: true });
  });
  // “Copied” has no whenLocked and is held back. A text stands in for the message and drops its
  // button, and true lets the toast's own words through.
  expect(words()).toEqual(['A message came', 'Offline']);
  expect(screen.queryByRole('button', { name: 'Open' })).toBeNull();
  act(() => locked.next(false));
  // What was held back is not lost: it returns after unlocking, behind the two that were already
  // showing.
  expect(words()).toEqual(['Jonas: 4711', 'Offline', 'Copied']);
  expect(screen.getByRole('button', { name: 'Open' })).toBeTruthy();
});
