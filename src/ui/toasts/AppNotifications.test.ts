/*
 * Drives the queue of cards through its public calls and checks what is on screen after each step.
 * Each test gets a new instance, a clock at zero and one host, without which every toast would be
 * dropped. Time moves only where a test advances it, so limits of six or thirty seconds can be met
 * to the millisecond. `dismiss` ends a card through `remove`, which also brings up what waits. The
 * lifecycle is shared by all instances, so a test that hides the app sets it back when it
 * finishes.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { AppNotifications, visibleFor } from './AppNotifications.ts';

let toasts: AppNotifications;

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  toasts = new AppNotifications();
  toasts.hostIsPresent();
});
afterEach(() => void vi.useRealTimers());

/** What is on screen, as "text" or "text ×2". */
const seen = () =>
  toasts.showing.value.map(({ message, repeatCount: { value } }) =>
    value > 1 ? `${message} ×${value}` : message,
  );

/**
 * Throws where the card only waits or is gone, so a test can't go on from a wrong idea of the
 * screen.
 */
const dismiss = (message: string) => {
  const toast = toasts.showing.value.find((shown) => shown.message === message);
  if (!toast) throw new Error(`${message} is not on screen.`);
  toasts.remove(toast.id);
};

/**
 * The words are the key too, so the same call twice counts on one card.
 */
const critical = (message: string) => toasts.critical(message, message);

describe('what is shown first', () => {
  it('lets the fourth wait until one goes', () => {
    for (const message of ['a', 'b', 'c', 'd']) toasts.info(message);
    expect(seen()).toEqual(['a', 'b', 'c']);
    dismiss('b');
    expect(seen()).toEqual(['a', 'c', 'd']);
  });

  // In the first case b and c are both of normal priority, so the earlier one, b, goes. In the
  // second all are high, and a card makes way only for a higher rank.
  it.each([
    ['the earliest of the least important makes room', ['warning', 'info', 'success'], ['w', 'c', 'new']],
    ['nothing makes room for its equal', ['warning', 'warning', 'error'], ['w', 'b', 'c']],
  ] as const)('%s', (_what, [first, second, third], expected) => {
    toasts[first]('w');
    toasts[second]('b');
    toasts[third]('c');
    toasts.warning('new');
    expect(seen()).toEqual(expected);
  });

  // Three times is more than two, so dismissing the card marks it as told often, and it ranks
  // below everything for less than 30 seconds. At 0 ms the info d displaces it; at exactly 30,000
  // ms it is critical again.
  it.each([
    ['makes way', 0, ['b', 'c', 'd']],
    ['stays', 30_000, ['Help', 'b', 'c']],
  ])('%s when the same was told over and over %i ms ago', (_what, later, expected) => {
    for (let times = 0; times < 3; times++) critical('Help');
    dismiss('Help');
    vi.advanceTimersByTime(later);
    critical('Help');
    for (const message of ['b', 'c', 'd']) toasts.info(message);
    expect(seen()).toEqual(expected);
  });

  it('brings a displaced one back, and the important ones before it', () => {
    for (const message of ['a', 'b', 'c']) toasts.info(message);
    // The three infos have the same rank, so a, the earliest, makes way and waits.
    toasts.error('e1');
    expect(seen()).toEqual(['b', 'c', 'e1']);
    toasts.error('e2');
    toasts.error('e3');
    // Equal to the three on screen, so it waits, yet it comes up before the infos that were
    // displaced earlier.
    toasts.error('e4');
    expect(seen()).toEqual(['e1', 'e2', 'e3']);
    dismiss('e1');
    dismiss('e2');
    expect(seen()).toEqual(['e3', 'e4', 'a']);
  });

  it('brings a displaced one back before what has happened since', () => {
    for (const message of ['left', 'b', 'c', 'joined']) toasts.info(message);
    // This puts "left" at the end of the queue, behind "joined". Sorting by id is what brings it
    // back first.
    toasts.error('e');
    dismiss('e');
    expect(seen()).toEqual(['b', 'c', 'left']);
  });

  it('shows one at a time over a page that must be read, or none, and the others after it', () => {
    for (const message of ['a', 'b']) toasts.info(message);
    // Ended at once, this limit must leave nothing behind: each end takes away its own entry only.
    toasts.showAtMost(0)();
    const endNone = toasts.showAtMost(0);
    // As where one such page opens over another.
    const end = toasts.showAtMost(1);
    expect(seen()).toEqual([]);
    // The limit of one still holds, so the smallest of 3 and 1 counts now.
    endNone();
    expect(seen()).toEqual(['a']);
    critical('c');
    expect(seen()).toEqual(['c']);
    dismiss('c');
    expect(seen()).toHaveLength(1);
    end();
    expect(seen().toSorted()).toEqual(['a', 'b']);
  });

  it('never displaces, drops or ages what is critical', () => {
    for (let each = 0; each < 30; each++) critical(`c${each}`);
    // 27 critical cards wait already, more than the twenty allowed, and this is the only one that
    // may be dropped. So it goes as soon as it is queued.
    toasts.error('e');
    vi.advanceTimersByTime(60_000);
    for (let each = 0; each < 29; each++) dismiss(`c${each}`);
    expect(seen()).toEqual(['c29']);
  });
});

describe('the queue', () => {
  // Three critical cards fill the screen and make way for nothing the tests below raise, so all of
  // that has to queue.
  beforeEach(() => {
    for (const message of ['x', 'y', 'z']) critical(message);
  });

  it('gives up the earliest of the least important beyond twenty, even the newest', () => {
    toasts.info('first');
    toasts.info('second');
    // With the two infos that makes 21 waiting, and "first" goes. "last" then pushes out "second",
    // and "too late" is the least important itself among twenty errors.
    for (let each = 0; each < 19; each++) toasts.error(`e${each}`);
    toasts.error('last');
    toasts.info('too late');
    const shown = new Set<string>();
    while (toasts.showing.value.length > 0) {
      for (const message of seen()) shown.add(message);
      dismiss(seen()[0] ?? '');
    }
    expect(shown).toContain('e0');
    expect(shown).toContain('last');
    for (const dropped of ['first', 'second', 'too late']) expect(shown).not.toContain(dropped);
  });

  it('does not show what is older than half a minute', () => {
    toasts.info('old');
    vi.advanceTimersByTime(1);
    toasts.info('younger');
    // "old" is now 30,001 ms old and is dropped, while "younger" is exactly 30,000 ms old, which
    // is still allowed.
    vi.advanceTimersByTime(30_000);
    dismiss('x');
    expect(seen()).toEqual(['y', 'z', 'younger']);
  });
});

describe('messages', () => {
  const write = (from: string, message: string) => toasts.info(`${from}: ${message}`, { from });
  // Gives what is first on screen after the first card has gone, or undefined once nothing is
  // left.
  const next = () => {
    dismiss(seen()[0] ?? '');
    return seen()[0];
  };

  it('take turns by sender, and the queue drops those of whoever writes most', () => {
    toasts.showAtMost(1);
    for (let each = 0; each < 5; each++) write('Kim', `${each}`);
    expect(next()).toBe('Kim: 1');
    write('Mei', 'Avalanche on the north face');
    write('Jonas', 'Where?');
    // The queue overflows here. All have the same rank, so the earliest of the sender with the
    // most waiting goes, which is Kim each time.
    for (let each = 5; each < 40; each++) write('Kim', `${each}`);
    write('Mei', 'Stay in the hut');
    // Whoever has had no turn goes first, then whoever had theirs longest ago: Mei, Jonas, Kim,
    // Mei, Kim.
    const told = [next(), next(), next(), next(), next()];
    expect(told.filter((words) => !words?.startsWith('Kim'))).toEqual([
      'Mei: Avalanche on the north face',
      'Jonas: Where?',
      'Mei: Stay in the hut',
    ]);
  });

  it('keep their place in the queue, however often their sender has called for help', () => {
    for (let place = 0; place < 10; place++)
      toasts.critical(`Kim needs help at ${place}`, `${place}`, { from: 'kim' });
    write('ada', 'Where?');
    write('kim', 'My leg is broken');
    // Seven calls and 14 messages make 21 waiting. Calls are not counted against their sender, so
    // Kim has one message like the others, and Ada's goes as the earliest. Were they counted,
    // Kim's would be lost.
    for (let n = 0; n < 12; n++) write(`other ${n}`, 'On my way');
    const shown = [];
    while (toasts.showing.value.length > 0) shown.push(next());
    expect(shown).toContain('kim: My leg is broken');
  });

  it('and calls for help of a namesake are not taken for a colleague’s', () => {
    toasts.showAtMost(1);
    const calls = (from: string) => toasts.critical('Mei needs help', from, { from });
    for (let count = 0; count < 5; count++) calls('jonas');
    // Same words, but another key and another sender, so this is a card of its own and waits
    // behind the first.
    calls('mei');
    expect(seen()).toEqual(['Mei needs help ×5']);
    critical('The hut is on fire');
    // Five repeats put these words of jonas last for a while. The sender is compared as well, or
    // mei's call would fall behind the fire.
    dismiss('Mei needs help');
    expect(toasts.showing.value).toMatchObject([{ key: 'mei' }]);
  });

  it('each have a card of their own, also in the same words', () => {
    // Without a key, what has a sender is keyed by its own id, so equal words neither merge nor
    // are kept quiet after a dismissal.
    for (let count = 0; count < 3; count++) write('Kim', 'Help');
    expect([seen()[0], next(), next(), next()]).toEqual([...Array(3).fill('Kim: Help'), undefined]);
  });

  it('go before who comes and goes', () => {
    toasts.showAtMost(1);
    for (let count = 0; count < 3; count++)
      toasts.info(`${count} joined the channel`, { priority: 'passing' });
    // Low is still above passing, so this takes the only place from the first who joined.
    toasts.info('Kim: Ambulance in five minutes, gate 3', { from: 'Kim', priority: 'low' });
    expect(seen()).toEqual(['Kim: Ambulance in five minutes, gate 3']);
  });

  it('cover no page, however many one person writes, and leave room for those of others', () => {
    for (let each = 0; each < 3; each++) write('Kim', `${each}`);
    write('Mei', 'Where?');
    // There is room for a third card, but one from Kim is up already and neither of the two waits
    // for the person. So this takes the place of Kim's card and not of Mei's.
    toasts.error('No connection', { from: 'Kim', waitsForThem: false });
    expect(seen()).toEqual(['Mei: Where?', 'No connection']);
    dismiss('No connection');
    expect(seen()).toEqual(['Mei: Where?', 'Kim: 0']);
  });
});

describe('repeats', () => {
  it('counts on the first card, by its key or else by its words, and says there what is true now', () => {
    toasts.info('Joined');
    toasts.warning('Weak connection', { dedupeKey: 'net' });
    toasts.info('Left');
    // The key is trimmed and matches, so the card takes over these words, title and type but keeps
    // its id, place and count.
    toasts.error('No connection', { dedupeKey: ' net ', title: 'Net' });
    // Matches by words only, under another key: the count goes up, and the title and type stay as
    // they were.
    toasts.info(' No connection ', { dedupeKey: 'other' });
    toasts.info('No connection');
    expect(seen()).toEqual(['Joined', 'No connection ×4', 'Left']);
    expect(toasts.showing.value[1]).toMatchObject({ title: 'Net', type: 'error' });
  });

  // News with a `wasSeen` is never matched by its words, only by its key. So the second night
  // shift counts on its card, and the plain toast at the end gets its own.
  it('gives each message a card of its own, also in the same words', () => {
    const news = { isKnown: () => false, wasSeen() {} };
    for (const dedupeKey of ['day shift', 'night shift', 'night shift']) {
      toasts.info('Mei Chen: OK', { dedupeKey, news });
    }
    toasts.info('Mei Chen: OK');
    expect(seen()).toEqual(['Mei Chen: OK', 'Mei Chen: OK ×2', 'Mei Chen: OK']);
  });

  it('counts while the card waits', () => {
    for (const message of ['a', 'b', 'c', 'd', 'd']) toasts.info(message);
    dismiss('a');
    expect(seen()).toEqual(['b', 'c', 'd ×2']);
  });

  // The two kept quiet are counted and added to the one that is shown at last, hence ×3. At
  // exactly 6000 ms the quiet is over.
  it('keeps a dismissed event quiet for six seconds and then tells what was missed', () => {
    const flap = () => toasts.info('Flap', { dedupeKey: 'flap' });
    flap();
    dismiss('Flap');
    flap();
    vi.advanceTimersByTime(5999);
    flap();
    expect(seen()).toEqual([]);
    vi.advanceTimersByTime(1);
    flap();
    expect(seen()).toEqual(['Flap ×3']);
  });

  it('is not quiet about what is critical or was resolved', () => {
    critical('Signed out');
    dismiss('Signed out');
    critical('Signed out');
    toasts.warning('Offline', { dedupeKey: 'network-state' });
    dismiss('Offline');
    toasts.warning('Offline', { dedupeKey: 'network-state' });
    // Also forgets the one that was suppressed, so the next card starts without a count.
    toasts.resolve('network-state');
    toasts.warning('Offline', { dedupeKey: 'network-state' });
    expect(seen()).toEqual(['Signed out', 'Offline']);
  });

  it('still knows a quiet event after many others', () => {
    // One goes every 70 ms, so some 86 keys are quiet at the same time, more than the 64 from
    // which expired ones are swept out. At 7000 ms n0 is past its six seconds; n50, gone for 3500
    // ms, is not.
    for (let each = 0; each < 100; each++) {
      toasts.info(`n${each}`);
      dismiss(`n${each}`);
      vi.advanceTimersByTime(70);
    }
    toasts.info('n99');
    toasts.info('n0');
    toasts.info('n50');
    expect(seen()).toEqual(['n0']);
  });
});

it('drops blank messages, and everything while nobody draws it', () => {
  const withoutHost = new AppNotifications();
  const leave = withoutHost.hostIsPresent();
  leave();
  withoutHost.info('Nobody sees this');
  withoutHost.hostIsPresent();
  expect(withoutHost.showing.value).toEqual([]);
  toasts.error('  ');
  expect(seen()).toEqual([]);
});

it('holds no book: to draw one would stop the page until the service takes its person off the channel', () => {
  // Some 900,000 characters are cut to 1000, of which at most 973 follow the words matched here.
  toasts.info(`Avalanche ${'on the north face '.repeat(50_000)}`);
  expect(seen()).toEqual([expect.stringMatching(/^Avalanche on the north face.{0,1000}$/)]);
});

it('waits while nobody can see it, and drops what is old news by then', () => {
  toasts.info('Saved');
  appLifecycle.next('hidden');
  onTestFinished(() => appLifecycle.next('resumed'));
  toasts.info('Rejoin?', { waitsForThem: true });
  toasts.info('Offline');
  critical('Fire');
  vi.advanceTimersByTime(20_000);
  toasts.info('Sent');
  // Counts on the waiting card and renews its time, so at 40 seconds it is 20 seconds old and
  // stays, while "Saved" is dropped.
  toasts.info('Offline');
  expect(seen()).toEqual([]);
  vi.advanceTimersByTime(20_000);
  appLifecycle.next('resumed');
  expect(seen()).toEqual(['Fire', 'Rejoin?', 'Offline ×2']);
  dismiss('Fire');
  expect(seen()).toContain('Sent');
});

describe('what went wrong', () => {
  /** The phone is in a pocket for two hours, after they have looked at it for that long. */
  const putAway = (lookedFor = 0) => {
    vi.advanceTimersByTime(lookedFor);
    appLifecycle.next('hidden');
    onTestFinished(() => appLifecycle.next('resumed'));
  };
  const lookAgain = () => {
    vi.advanceTimersByTime(2 * 3_600_000);
    appLifecycle.next('resumed');
  };

  // Errors and warnings wait by default, since their priority is high. A success does not, and is
  // stale after two hours.
  it('waits until they look again, unless it was true for the moment only', () => {
    putAway();
    toasts.error('Not sent');
    toasts.warning('Kim took over the channel', { waitsForThem: false });
    toasts.success('Sent');
    lookAgain();
    expect(seen()).toEqual(['Not sent']);
  });

  it.each([
    ['comes back when they had no time to read it', 1900, ['Still on', 'Not sent']],
    ['is not told again hours after they have read it', 2100, ['Still on']],
  ])('%s', (_what, lookedFor, expected) => {
    // A short look brings a card up without its being read.
    putAway();
    toasts.error('Not sent');
    // With `news` it does not count as a failure. So it comes before the old one, and having been
    // read does not make it go stale.
    toasts.error('Still on', { news: { isKnown: () => false } });
    lookAgain();
    putAway(lookedFor);
    lookAgain();
    expect(seen()).toEqual(expected);
  });

  it('is told also where the same was read of something else', () => {
    toasts.error('Not sent', { dedupeKey: 'picture' });
    putAway(3000);
    // The first was up for 3 seconds and counts as read, so it would go stale. This repeat,
    // matched by its words, makes the shared card wait again.
    toasts.error('Not sent', { dedupeKey: 'text' });
    lookAgain();
    expect(seen()).toEqual(['Not sent ×2']);
  });

  it('is told in an SOS too, where the same went wrong before it', () => {
    toasts.error('Not sent');
    // Only what happened before the distress began is held back, so the first must be at least a
    // millisecond older. The repeat carries the new time and may be seen.
    vi.advanceTimersByTime(1);
    toasts.inDistressSince = Date.now();
    toasts.lookAgain();
    expect(seen()).toEqual([]);
    toasts.error('Not sent');
    expect(seen()).toEqual(['Not sent ×2']);
  });

  it('holds back nothing new once it is old, but for a call that still rings', () => {
    toasts.showAtMost(1);
    putAway();
    for (const message of ['a', 'b']) toasts.error(message);
    toasts.show('Kim calls', { priority: 'high', news: { isKnown: () => false } });
    lookAgain();
    toasts.info('Mei: Where?', { from: 'mei', priority: 'low' });
    toasts.error('Not saved');
    const told = [];
    // One card is up at a time, so the last one told is the one to dismiss.
    for (; toasts.showing.value.length > 0; dismiss(`${told.at(-1)}`)) told.push(...seen());
    expect(told).toEqual(['Kim calls', 'Not saved', 'Mei: Where?', 'a', 'b']);
  });
});

it('keeps a card until its news was seen, unless the person hears of it in another way', () => {
  const known = new Set<string>();
  const tell = (what: string) =>
    toasts.info(what, { news: { isKnown: () => known.has(what), wasSeen: () => known.add(what) } });
  for (const what of ['a', 'b', 'c', 'd', 'e']) tell(what);
  dismiss('a');
  // Takes the card away without a call of `wasSeen`, so b does not become known.
  toasts.takeBack('b');
  expect([...known]).toEqual(['a']);
  known.add('c');
  toasts.lookAgain();
  expect(seen()).toEqual(['d', 'e']);
  appLifecycle.next('hidden');
  onTestFinished(() => appLifecycle.next('resumed'));
  known.add('d');
  // Twice the time after which other cards are stale: e is kept because a card with news waits,
  // and d goes because it is known.
  vi.advanceTimersByTime(60_000);
  appLifecycle.next('resumed');
  expect(seen()).toEqual(['e']);
});

it('does not bring back a card that was fading out when another one took its place', () => {
  const wasSeen = vi.fn();
  toasts.showAtMost(1);
  toasts.info('Drill', { news: { isKnown: () => false, wasSeen } });
  // Marks the card as fading out, though it is still among those showing. The next card must
  // remove it for good; displaced like any other, it would wait and return.
  toasts.leaves(toasts.showing.value[0] ?? expect.fail('Nothing is on screen.'));
  critical('Fire');
  expect(seen()).toEqual(['Fire']);
  dismiss('Fire');
  expect([seen(), wasSeen.mock.calls.length]).toEqual([[], 1]);
});

it('forgets everything when the account changes', () => {
  for (const message of ['a', 'b', 'c', 'd']) toasts.info(message);
  dismiss('a');
  toasts.clear();
  // The dismissal would have kept this quiet for six seconds, had the clearing not forgotten that
  // too.
  toasts.info('a');
  expect(seen()).toEqual(['a']);
});

// The default of 4000 ms is multiplied by the priority's factor, and doubled where slower. A
// repeat adds a flat 1000 ms after that: 4000 × 2.5 × 2 + 1000 = 21,000, for three times as for
// two.
it.each([
  ['normal', 1, false, 4000],
  ['normal', 2, false, 5000],
  ['high', 1, false, 6000],
  ['critical', 1, false, 10_000],
  ['critical', 3, true, 21_000],
] as const)(
  'what is %s and happened %i times, slower %s, stays %i ms',
  (priority, times, slower, expected) => {
    for (let each = 0; each < times; each++) toasts.show('Text', { priority });
    const [toast] = toasts.showing.value;
    expect(toast && visibleFor(toast, slower)).toBe(expected);
  },
);

it('keeps through a change of account only what was said of that change', () => {
  const toasts = new AppNotifications();
  toasts.hostIsPresent();
  for (const who of ['Mei', 'Jonas', 'Priya']) toasts.critical(`${who} needs help.`, who);
  // The three calls fill the screen, so this one waits. Clearing has to spare it in the queue and
  // then bring it up.
  toasts.critical('Your voice could not be sent.', 'voice', { outlastsTheAccount: true });
  toasts.clear();
  expect(toasts.showing.value.map(({ key }) => key)).toEqual(['voice']);
});

it('tells once that a card was seen, also where that brings up another one on a small phone', () => {
  toasts.showAtMost(1);
  // Raises a card from within `remove`. The old one must be off the screen by then, or the new one
  // would find no room, remove the fading card again and tell of it twice.
  const wasSeen = vi.fn(() => toasts.warning('You go back to Valley.'));
  toasts.info('Go back to Valley?', { news: { isKnown: () => false, wasSeen } });
  const [offer] = toasts.showing.value;
  if (!offer) return expect.fail('Nothing is shown.');
  toasts.leaves(offer);
  toasts.remove(offer.id);
  expect([wasSeen.mock.calls.length, seen()]).toEqual([1, ['You go back to Valley.']]);
});
