/*
 * Feeds WaitingNews the raw texts that a voice service sends and checks which of them a busy page
 * still gets, and in what order. Small builders write the events of one connection, and a helper
 * adds a whole series before it takes anything, as if the page had been busy all along. The first
 * tests are about what newer news makes needless, the later ones about floods: who has to wait,
 * how much is kept and how many come at once. Expected lists are built from the same texts, so a
 * changed character would fail as well.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { WaitingNews } from './WaitingNews.ts';

/**
 * Socket.IO puts 42 before an event and 43 before an answer, with the answer's number following.
 * WaitingNews tells them apart by that.
 */
const event = (name: string, payload: object) => `42${JSON.stringify([name, payload])}`;
const of = (socket_id: string) => ({
  push: (n = 0) => event('user-pushed-ptt-button', { socket_id, floor_generation: n }),
  release: (n = 0) => event('user-released-ptt-button', { socket_id, floor_generation: n }),
  // Without a place, JSON.stringify drops the location field altogether, so the call counts as one
  // that has none.
  calls: (request_id: string, place?: object) =>
    event('ptt-start-sos', { socket_id, request_id, location: place }),
  isSafe: (request_id: string) => event('ptt-end-sos', { socket_id, request_id }),
  comes: (name = '') => event('new-participant-joined', { socket_id, name }),
  goes: () => event('peer-disconnected', { socket_id }),
  opens: (producerId: string) => event('ptt-new-producer', { socket_id, producerId }),
  // Spelt unlike the field of the opening on purpose of the check: both spellings lead to the same
  // subject, such as "stream 1", so the closing replaces the opening.
  closes: (producer_id: string) => event('producer-closed', { socket_id, producer_id }),
  writes: (message: string) => event('ptt-message', { socket_id, message }),
  reacts: (reaction: string) => event('ptt-reaction', { socket_id, reaction }),
});
const [jonas, mei, unnamed] = [of('j'), of('m'), of('')];
const place = { latitude: 54, longitude: 10 };

/** What a page gets that was busy while all of these came. */
function heard(...texts: string[]): string[] {
  const news = new WaitingNews();
  for (const text of texts) news.add(text);
  // One take for each text is enough, since adding a text puts at most one in the queue. Takes
  // from an empty queue give undefined, which the empty list makes vanish.
  return texts.flatMap(() => news.take() ?? []);
}

// Each row has what came and what is left. In the first, push 2 removes push 1 and its release,
// and push 3 removes Mei's talk, as the floor is one subject whoever has it. In the fourth, coming
// B leaves A alone because A is the first, while C removes B and the leaving after it.
it.each<[string, string[], string[]]>([
  [
    'a talk that was over',
    [jonas.push(1), jonas.release(1), mei.push(2), mei.release(2), jonas.push(3)],
    [jonas.push(3)],
  ],
  [
    'a reaction after another',
    [jonas.reacts('a'), mei.reacts('a'), jonas.reacts('b')],
    [mei.reacts('a'), jonas.reacts('b')],
  ],
  [
    'a call for help that was over, but never another’s',
    [jonas.calls('1'), mei.calls('1'), jonas.isSafe('1'), jonas.calls('2')],
    [mei.calls('1'), jonas.calls('2')],
  ],
  [
    'who came and left between their first coming and their last',
    [jonas.comes('A'), jonas.calls('1'), jonas.goes(), jonas.comes('B'), jonas.goes(), jonas.comes('C')],
    [jonas.comes('A'), jonas.calls('1'), jonas.goes(), jonas.comes('C')],
  ],
  [
    'a voice that has gone, but no other of theirs',
    [jonas.opens('1'), jonas.opens('2'), jonas.closes('1')],
    [jonas.opens('2'), jonas.closes('1')],
  ],
])('leaves out %s', (_what, came, left) => {
  expect(heard(...came)).toEqual(left);
});

// In the first row no beginning is waiting when call 2 comes, so the end of call 1 stays: the page
// may still be showing that call.
it.each<[string, string[]]>([
  ['the end of what the page knows of', [jonas.isSafe('1'), jonas.calls('2'), jonas.isSafe('2')]],
  ['the place of a call that is told again without it', [jonas.calls('1', place), jonas.calls('1')]],
  ['what people write', [jonas.writes('Wait'), jonas.writes('Wait')]],
  ['whose it doesn’t know', [unnamed.calls('1'), unnamed.calls('2')]],
  [
    'answers, pings and what can’t be read',
    ['431[{"ok":true}]', '2', '2', '42["ptt-start-sos",', '42[]', ''],
  ],
])('keeps %s, in its order', (_what, came) => {
  expect(heard(...came)).toEqual(came);
});

// Of 18,002 texts ten are left: the two at the edges, the last push, release, call and its end,
// and four about Jonas's membership, namely his first coming, the leavings on either side of it
// and his last coming.
it('has no more waiting after thousands of talks and calls than after a few', () => {
  const flood = Array.from({ length: 3000 }, (_, n) => [
    jonas.push(n),
    jonas.calls(`${n}`, place),
    jonas.release(n),
    jonas.isSafe(`${n}`),
    jonas.goes(),
    jonas.comes(`${n}`),
  ]);
  expect(heard(jonas.writes('First'), ...flood.flat(), mei.calls('a')).length).toBeLessThan(12);
});

// Five come at a time while news is fresh, and up to fifty once nothing has come for more than 200
// milliseconds. Mei's call makes the news fresh again, so it comes with just four lines. It goes
// first because Jonas has 65 waiting, more than the 20 that keep a turn.
it('hands over a few at a time during a flood, and what is left of it together, but a call for help first', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const news = new WaitingNews();
  const flood = Array.from({ length: 120 }, (_, n) => jonas.writes(`${n}`));
  for (const text of flood) news.add(text);
  expect(news.takeTogether()).toEqual(flood.slice(0, 5));
  vi.advanceTimersByTime(300);
  expect(news.takeTogether()).toEqual(flood.slice(5, 55));
  news.add(mei.calls('1'));
  expect(news.takeTogether()).toEqual([mei.calls('1'), ...flood.slice(55, 59)]);
  vi.advanceTimersByTime(300);
  expect(news.takeTogether()).toEqual(flood.slice(59, 109));
  expect(news.takeTogether()).toEqual(flood.slice(109));
  expect(news.takeTogether()).toEqual([]);
});

it('hands over nothing together with an answer that came before it', () => {
  const news = new WaitingNews();
  const answer = '431[{"ok":true}]';
  for (const text of [jonas.reacts('a'), answer, mei.push()]) news.add(text);
  // Two are fewer than the five allowed, so it is the answer that ends the batch.
  expect(news.takeTogether()).toEqual([jonas.reacts('a'), answer]);
  expect(news.takeTogether()).toEqual([mei.push()]);
});

// Up to 20 waiting texts of one person keep their turn, so the few come as they were sent. With
// 100, Jonas waits behind the others, and of 3000 lines his latest 1000 remain. Mei's line is
// counted apart and is not pushed out by his.
it('has the lines of whoever writes without end wait for everything else, in their order', () => {
  const few = [mei.writes('One'), jonas.writes('Two'), mei.writes('Three')];
  const flood = Array.from({ length: 100 }, (_, n) => jonas.writes(`${n}`));
  const others = [mei.writes('Help'), mei.calls('1'), '2'];
  expect(heard(...few)).toEqual(few);
  expect(heard(...flood, ...others)).toEqual([...others, ...flood]);
  const endless = Array.from({ length: 3000 }, (_, n) => jonas.writes(`${n}`));
  expect(heard(mei.writes('One'), ...endless)).toEqual([mei.writes('One'), ...endless.slice(-1000)]);
});

// Each connection causes only four of the texts, too few to wait by itself. They are counted
// together because the joined-room answer and the coming of j0 tie all hundred to account 2. That
// coming is of the same person, so it waits too.
it('has whatever one person causes without end wait for everything else, over however many connections', () => {
  const connections = Array.from({ length: 100 }, (_, n) => `j${n}`);
  const peers = connections.map((socket_id) => ({ socket_id, account_id: 2 }));
  const answer = event('joined-room', { existingPeers: peers.slice(1) });
  const comes = event('new-participant-joined', peers[0] ?? {});
  // Some services tell everybody what becomes of anybody's floor.
  const floorOf = (socket_id: string) =>
    ['ptt-floor-granted', 'ptt-floor-released'].map((name) => event(name, { socket_id }));
  const flood = connections.flatMap((id) => [
    of(id).writes('Psst'),
    of(id).isSafe(`${id}-1`),
    ...floorOf(id),
  ]);
  const others = [mei.calls('1'), mei.writes('Help'), '2', '431[{"ok":true}]'];
  expect(heard(answer, comes, ...flood, ...others)).toEqual([answer, ...others, comes, ...flood]);
});

// Ten keep their turn and 3000 do not. None of them is dropped beyond the limit of 1000, since
// numbered news must arrive without a gap.
it('has what is told of chats wait for the channel, in its order and to the last, where it is more than a few', () => {
  const told = (count: number) =>
    Array.from({ length: count }, (_, n) =>
      event(n % 2 ? 'live:alert' : 'live:message', { sequence: n, data: { message_id: n } }),
    );
  const channel = [mei.calls('1'), mei.writes('Help')];
  expect(heard(...told(10), ...channel)).toEqual([...told(10), ...channel]);
  expect(heard(...told(3000), ...channel)).toEqual([...channel, ...told(3000)]);
});

// The first end of a call has no other before it and must stay. Each junk end follows one that is
// already waiting, so it may go when Jonas has more than 1000.
it('keeps the end of what the page knows of, however much its sender causes afterwards', () => {
  const flood = Array.from({ length: 3000 }, (_, n) => [
    jonas.writes(`${n}`),
    jonas.isSafe(`junk ${n}`),
  ]).flat();
  const ends = [jonas.release(), jonas.isSafe('1'), jonas.goes()];
  const left = heard(...ends, ...flood);
  expect(left.slice(0, 3)).toEqual(ends);
  expect(left.length).toBeLessThanOrEqual(1000);
});

// Only joined-room and new-participant-joined are believed about who is who. The account in the
// messages is Mei's, yet they count for connection j, and her call passes them. The word on the
// floor names j but counts for nobody, and the second replaces the first.
it('holds up neither the word on this device’s own press nor a colleague in whose name somebody writes', () => {
  const here = event('joined-room', { existingPeers: [{ socket_id: 'm', account_id: 3 }] });
  const flood = Array.from({ length: 100 }, (_, n) =>
    event('ptt-message', {
      socket_id: 'j',
      message: `${n}`,
      account_id: 3,
      existingPeers: [{ socket_id: 'm', account_id: 2 }],
    }),
  );
  const taken = (n: number) => event('ptt-floor-taken', { socket_id: 'j', floor_generation: n });
  expect(heard(here, ...flood, taken(1), mei.calls('1'), taken(2))).toEqual([
    here,
    mei.calls('1'),
    taken(2),
    ...flood,
  ]);
});

// The book has 900,000 characters and is cut to 10,000. As an id it is cut alike in a call and in
// its end, so the two still match. What can't be read stays whole, and what nests 9000 deep is
// dropped without stopping what follows.
it('takes no more of any text than somebody reads, and cuts all of one alike', () => {
  const book = 'Help '.repeat(180_000);
  const start = book.slice(0, 10_000);
  const answer = (speaker_name: string) => `4312[${JSON.stringify({ status: 'busy', speaker_name })}]`;
  const long = [jonas.writes(book), mei.calls(book), mei.isSafe(book), answer(book)];
  expect(heard(...long)).toEqual([jonas.writes(start), mei.calls(start), mei.isSafe(start), answer(start)]);
  const unreadable = `42["ptt-message",${book}`;
  expect(heard(unreadable)).toEqual([unreadable]);
  const deep = `42["ptt-message",{"socket_id":"j","message":${'['.repeat(9000)}${']'.repeat(9000)}}]`;
  expect(heard(deep, jonas.writes('Help'))).toEqual([jonas.writes('Help')]);
});
