/*
 * Plays the life of shared live places against a faked clock, server and positioning device. A
 * share starts with `begin`, gets its message id through `sent`, and is reported about every ten
 * seconds until the server, the conversation or its owner ends it. The tests read the requests in
 * `chat.asked` and the words shown to the owner. Several kill the page or switch the account and
 * then fetch the keeper again through `LivePlaceKeeper.of`, because the earlier instance no longer
 * counts.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { refusal } from '../account/session/FakeCustomerServer.fixture.ts';
import { fixAt } from '../host/fixAt.fixture.ts';
import { LocationInTest } from '../host/LocationInTest.fixture.ts';
import { OwnPlace } from '../host/OwnPlace.ts';
import { aMessage } from '../messages/ChatMessage.fixture.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { livePlaceFrom } from '../messages/LivePlace.ts';
import '../ui/texts/homeTexts.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { BlockedUsers } from './BlockedUsers.ts';
import { ChatCache } from './ChatCache.ts';
import { LivePlaceKeeper } from './LivePlaceKeeper.ts';

let chat: AccountInTest;
let location: LocationInTest;
let keeper: LivePlaceKeeper;
const team = { scope: 'team' } as const;
const here = { latitude: 54.3, longitude: 10.1 };

beforeEach(async () => {
  vi.useFakeTimers();
  chat = await AccountInTest.start();
  // By default every request is told that the share goes on, so a test has to set another answer
  // to see an end.
  chat.answer = () => answerWith({ sharing: true });
  location = new LocationInTest();
  location.now = here;
  keeper = LivePlaceKeeper.of(chat.visit);
});
afterEach(() => void vi.useRealTimers());

/**
 * Goes through both steps at once. An id of 0 stands for a send whose message is not known, which
 * the keeper then has to find. The random key makes each call a share of its own, while tests
 * about repeated tries pass a fixed key.
 */
const share = (conversation: ConversationId, messageId: number, forSeconds: number) =>
  keeper.sent(keeper.begin(conversation, forSeconds, crypto.randomUUID()), messageId);

/**
 * Lets one round of ten seconds pass and gives the message ids it asked about. Looks into the
 * history are left out, but requests to stop are not. Emptying `asked` keeps rounds apart, and
 * also takes in whatever was asked before the round.
 */
async function reportedNext(): Promise<unknown[]> {
  await vi.advanceTimersByTimeAsync(10_000);
  const reports = chat.asked.splice(0).filter(({ path }) => path !== 'history');
  return reports.map(({ body }) => body.message_id);
}

/**
 * A message of the person's own as the conversation would list it. `seconds_left` matters where
 * the keeper has to match a message to a share without an id.
 */
const listed = (id: number, sharing = true, seconds_left = 900) =>
  aMessage({ id, mine: true, liveLocation: livePlaceFrom({ sharing, seconds_left }) });

it('reports what was shared from this device, until the conversation shows that it has ended', async () => {
  share(team, 1, 900);
  share(team, 2, 900);
  // The third is from another device of the same person.
  keeper.follow(team, [listed(1), listed(2), listed(3)]);
  expect(await reportedNext()).toEqual([1, 2]);
  // The list shows the first as ended and doesn't contain the second at all. Being absent is no
  // end, so the second is still reported.
  keeper.follow(team, [listed(1, false), aMessage({ id: 90 })]);
  expect(await reportedNext()).toEqual([2]);
});

it('finds the one that the server took without naming its message', async () => {
  share(team, 0, 900);
  // 300 seconds left don't fit a share of 900 that has just begun, so this must be another one.
  keeper.follow(team, [listed(1, true, 300)]);
  // The time would fit, but the message is in the wrong conversation.
  keeper.follow({ scope: 'branch' }, [listed(2)]);
  expect(await reportedNext()).toEqual([]);
  // 890 of 900 seconds fits, so 3 is taken. The list comes twice to show that a repeat neither
  // adds a second share nor moves on to message 1.
  for (let lists = 0; lists < 2; lists++) keeper.follow(team, [listed(1, true, 290), listed(3, true, 890)]);
  expect(await reportedNext()).toEqual([3]);
});

it('looks for the one whose answer was lost until it is told, for whoever has left the conversation', async () => {
  // Gives `peek` for a history request and the message id for a report. The keeper's looks must be
  // peeks, or they would mark messages as read that nobody has seen.
  const reported = () => chat.asked.splice(0).map(({ path, body }) => [path, body.peek ?? body.message_id]);
  const live_location = { sharing: true, seconds_left: 880 };
  share(team, 0, 900);
  chat.answer = () => noNetwork;
  // The first look fails for want of a network. It has to be repeated, which is why two history
  // requests are expected before the report.
  await vi.advanceTimersByTimeAsync(10_000);
  chat.answer = (path) =>
    answerWith(path === 'history' ? { messages: [{ id: 5, mine: true, live_location }] } : { sharing: true });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(reported()).toEqual([
    ['history', true],
    ['history', true],
    ['live-location/moved', 5],
  ]);
});

it.each([
  ['reports the one that arrived', { id: 5 }, ['history', 'live-location/moved'], []],
  ['says that it never arrived', null, ['history'], [/^Nobody follows/]],
  // It lies further back than the list.
  ['says that it may have arrived', { id: 90, live_location: null }, ['history'], [/^Colleagues may/]],
])('after the page was killed before the answer, %s', async (_what, listed, asked, said) => {
  const warning = vi.spyOn(AppNotifications.instance, 'warning').mockReturnValue();
  // No `sent` follows, so the next page has just what `begin` left behind to go by.
  keeper.begin(team, 900, 'a');
  const live_location = { sharing: true, seconds_left: 880 };
  // Five seconds after the share began, so the listed message can be the one that was being sent.
  const at = new Date(Date.now() + 5000).toISOString();
  // What a case lists overrides the defaults: `{ id: 5 }` keeps the live place, the entry with id
  // 90 replaces it by null, and null gives an empty conversation.
  const messages = listed ? [{ mine: true, at, live_location, ...listed }] : [];
  chat.answer = (path) => answerWith(path === 'history' ? { messages } : { sharing: true });
  const killAndWait = async () => {
    await chat.killThePage();
    keeper = LivePlaceKeeper.of(chat.visit);
    await vi.advanceTimersByTimeAsync(20_000);
  };
  await killAndWait();
  expect(chat.asked.map(({ path }) => path)).toEqual(asked);
  const words = said.map((one) => expect.stringMatching(one));
  const told = () => warning.mock.calls.map(([text]) => text);
  expect(told()).toEqual(words);
  // Before they have read it.
  await killAndWait();
  // The warning comes again after the second start, since nothing has marked it as seen. Hence the
  // words are expected twice.
  expect(told()).toEqual([...words, ...words]);
  // Marks the warning as read. In the case without one there is no last call, and the optional
  // chain skips the step. The third start then adds no words.
  warning.mock.lastCall?.[1]?.news?.wasSeen?.();
  await killAndWait();
  expect(told()).toEqual([...words, ...words]);
});

it('gives up one that never arrived after two looks, a minute apart, and tells nobody that it may go on', async () => {
  // An hour old, so the list reaches back to before the share, and a share that had arrived would
  // have to be in it.
  const at = () => new Date(Date.now() - 3_600_000).toISOString();
  chat.answer = (path) =>
    answerWith(path === 'history' ? { messages: [{ id: 1, at: at() }] } : { sharing: true });
  share(team, 0, 900);
  await vi.advanceTimersByTimeAsync(60_000);
  // A slow server may still take it.
  expect([keeper.isSharing, chat.asked.length]).toEqual([true, 1]);
  await vi.advanceTimersByTimeAsync(20_000);
  // One look within the first minute isn't enough to give up. The second, made by 80 seconds,
  // finds nothing either and ends it.
  expect([keeper.isSharing, chat.asked.length]).toEqual([false, 2]);
  // The share that was given up leaves nothing to ask the server for, so ending succeeds.
  expect(await keeper.end()).toMatchObject({ kind: 'ok' });
});

// Each case names where another share runs and which words are expected. A share in the same
// conversation makes the warning needless, because colleagues there do see a place.
it.each<[string, ConversationId, string[]]>([
  ['nothing where another one runs in that conversation', team, []],
  [
    'no more than that where one runs elsewhere',
    { scope: 'branch' },
    ['You no longer share where you are in one of your conversations.'],
  ],
])('says of a share that was cut off and never arrived %s', async (_, other, words) => {
  // `mockReset` also drops calls counted by earlier tests, which the exact comparison below would
  // otherwise include.
  const warning = vi.spyOn(AppNotifications.instance, 'warning').mockReset();
  keeper.begin(team, 900, 'a');
  // This one has its id and an hour to run, so it outlasts the killed page, unlike the share above
  // that never got an answer.
  share(other, 5, 3600);
  chat.answer = (path) => answerWith(path === 'history' ? { messages: [] } : { sharing: true });
  await chat.killThePage();
  keeper = LivePlaceKeeper.of(chat.visit);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(warning.mock.calls.map(([text]) => text)).toEqual(words);
  expect(await keeper.end()).toMatchObject({ kind: 'ok' });
});

// Both shares have the key 'a' and get the same message. The end between them belongs to the first
// and must not carry over to the second, and message 5 must be reported once, not twice.
it('follows on a share that somebody began again after they had ended it', async () => {
  const first = keeper.begin(team, 900, 'a');
  await keeper.end(team);
  const second = keeper.begin(team, 900, 'a');
  keeper.sent(first, 5);
  keeper.sent(second, 5);
  expect(await reportedNext()).toEqual([5]);
});

it('takes all tries of a share for one, and misses none of them at the next start', async () => {
  const warning = vi.spyOn(AppNotifications.instance, 'warning').mockReturnValue();
  // The fixed key 'a' marks every try as the same share, whatever id its answer brings.
  const sharesAgain = (messageId: number) => keeper.sent(keeper.begin(team, 900, 'a'), messageId);
  chat.answer = () => noNetwork;
  sharesAgain(0);
  sharesAgain(0);
  sharesAgain(5);
  // Its answer never comes.
  keeper.begin(team, 900, 'a');
  chat.answer = (path) => answerWith(path === 'history' ? { messages: [] } : { sharing: true });
  await chat.killThePage();
  keeper = LivePlaceKeeper.of(chat.visit);
  // After the restart the try that was answered with 5 is still known and goes on.
  expect(await reportedNext()).toContain(5);
  await vi.advanceTimersByTimeAsync(10_000);
  // The last try never got an answer and the history is empty, yet there is nothing to warn of, as
  // the same share arrived under 5.
  expect(warning).not.toHaveBeenCalled();
  expect(await keeper.end()).toMatchObject({ kind: 'ok' });
});

it('looks for it once a minute where it may not read, and finds it when the right is back', async () => {
  share(team, 0, 900);
  chat.answer = () => refusal(403, 'customer_chat_not_allowed');
  // Three minutes give three looks, one each minute. A refusal doesn't count as a look that found
  // nothing, or the share would have been given up after the second.
  await vi.advanceTimersByTimeAsync(180_000);
  expect(chat.asked.splice(0).map(({ path }) => path)).toEqual(['history', 'history', 'history']);
  // 900 seconds less the 180 that have passed, so the message fits the share.
  const live_location = { sharing: true, seconds_left: 720 };
  chat.answer = (path) =>
    answerWith(path === 'history' ? { messages: [{ id: 5, mine: true, live_location }] } : { sharing: true });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await reportedNext()).toContain(5);
});

it('goes on once a right or a team is back, and tells its owner when it is over', async () => {
  const said = vi.spyOn(AppNotifications.instance, 'info');
  share(team, 1, 900);
  share({ scope: 'branch' }, 2, 900);
  // Neither status ends a share: the right to chat or the team may come back, so the reports go on
  // all the while.
  for (const status of [403, 404]) {
    chat.answer = () => ({ status });
    expect(await reportedNext()).toEqual([1, 2]);
  }
  chat.answer = () => answerWith({ sharing: true });
  expect(await reportedNext()).toEqual([1, 2]);
  expect(said).not.toHaveBeenCalled();

  chat.answer = () => answerWith({ sharing: false });
  expect(await reportedNext()).toEqual([1, 2]);
  // The first to end leaves another one running, so its words speak of one conversation. With the
  // second gone, none is left and the words are general.
  expect(said.mock.calls.map(([words]) => words)).toEqual([
    'You no longer share where you are in one of your conversations.',
    'You no longer share where you are.',
  ]);
});

it('ends with its message, deleted on another device or by whoever runs the group, and tells its owner', async () => {
  const said = vi.spyOn(AppNotifications.instance, 'info').mockClear();
  for (const id of [1, 2, 3]) share(team, id, 900);
  // With every report refused, no answer can end a share. What ends below is due to the deletions
  // alone.
  chat.answer = () => ({ status: 403 });
  // News of the deletion reaches the keeper through the cache, without a list to follow.
  ChatCache.of(chat.visit).wasDeleted(1);
  expect(await reportedNext()).toEqual([2, 3]);
  // The news of it was missed.
  keeper.follow(team, [aMessage({ id: 2, mine: true, deleted: true }), listed(3)]);
  expect(await reportedNext()).toEqual([3]);
  // One notice for message 1 and one for message 2. The third share is still running.
  expect(said).toHaveBeenCalledTimes(2);
});

it('rests while another account is in force, and goes on at once with what was left', async () => {
  share(team, 1, 900);
  share({ scope: 'branch' }, 2, 900);
  await chat.switchTo('ben');
  expect(LivePlaceKeeper.of(chat.visit)).not.toBe(keeper);
  // `keeper` is still the one of the account that was left. It must neither send this share now
  // nor bring it back later, so 3 is missing from the last line.
  share(team, 3, 900);
  expect(await reportedNext()).toEqual([]);
  await chat.switchTo('ada');
  expect(LivePlaceKeeper.of(chat.visit)).not.toBe(keeper);
  // A tenth of a second is far less than a round, so these reports come from the start of the new
  // keeper.
  await vi.advanceTimersByTimeAsync(100);
  expect(chat.asked.splice(0).map(({ body }) => body.message_id)).toEqual([1, 2]);
});

it('stops those of one conversation or all, also beside one that the server does not know any more', async () => {
  for (const [id, scope] of [
    [1, 'team'],
    [2, 'team'],
    [3, 'branch'],
    [4, 'branch'],
  ] as const)
    share({ scope }, id, 900);
  chat.answer = () => noNetwork;
  // Without a network the caller learns that stopping failed, and the shares are not forgotten.
  expect(await keeper.stopAll(team)).toEqual({ kind: 'offline' });
  chat.answer = () => answerWith({ sharing: true });
  // 1 and 2 come first from the failed stop, since `reportedNext` counts those requests too. The
  // round that follows asks about all four.
  expect(await reportedNext()).toEqual([1, 2, 1, 2, 3, 4]);
  expect(await keeper.stopAll(team)).toMatchObject({ kind: 'ok' });
  // Again 1 and 2 are from the stop, successful this time. In the round after it just 3 and 4 are
  // left.
  expect(await reportedNext()).toEqual([1, 2, 3, 4]);

  // Holds the answer for 3 back, so that it alone can be a 404 while 4 gets the usual one.
  const firstAnswer = chat.holdNextAnswer();
  const stopping = keeper.stopAll();
  (await firstAnswer)({ status: 404, data: {} });
  expect(await stopping).toMatchObject({ kind: 'refused' });
  // The 404 didn't keep 4 from being stopped. 3 comes up again in the next round because its stop
  // was refused, and 4 is gone.
  expect(await reportedNext()).toEqual([3, 4, 3]);
});

it('sends no place any more once it was to stop, and asks the server to end it until it does', async () => {
  share(team, 1, 900);
  share({ scope: 'branch' }, 2, 900);
  // Stops fail while reports get through, which shows that a share ends for its owner even if the
  // server hasn't heard of it.
  chat.answer = (path) => (path === 'live-location/stop' ? noNetwork : answerWith({ sharing: true }));
  const asked = async () => {
    await vi.advanceTimersByTimeAsync(10_000);
    return chat.asked.splice(0).map(({ path, body }) => `${path} ${body.message_id}`);
  };
  expect(await keeper.stop([1])).toEqual({ kind: 'offline' });
  // Drops the first request to stop, so the rounds below start from an empty list.
  chat.asked.length = 0;
  const [end, place] = ['live-location/stop 1', 'live-location/moved 2'];
  // Each round repeats the stop for 1 and sends a place for 2, but never again a place for 1.
  expect([await asked(), await asked()]).toEqual([
    [end, place],
    [end, place],
  ]);
  // Colleagues still see where they were.
  await keeper.end({ scope: 'branch' });
  // `running` leaves out shares that are to stop, while `isSharing` stays true until the server
  // has taken the end.
  expect([keeper.running, keeper.isSharing]).toEqual([[], true]);
  chat.answer = () => answerWith({});
  // In this round the server accepts both ends, and the next one has nothing left to ask.
  await asked();
  expect([await asked(), keeper.isSharing]).toEqual([[], false]);
});

it('has stopped also where the first try fails after a later one', async () => {
  share(team, 1, 900);
  const first = chat.holdNextAnswer();
  const stopping = keeper.stop([1]);
  const fail = await first;
  // The next round sends the stop again and succeeds while the first request is still open. When
  // that fails afterwards, the caller must still hear that the share has stopped.
  await vi.advanceTimersByTimeAsync(10_000);
  fail(noNetwork);
  expect(await stopping).toMatchObject({ kind: 'ok' });
});

it('goes on without a position or a network, until the server says that the share has ended', async () => {
  share(team, 1, 900);
  location.now = 'nowhere';
  expect(await reportedNext()).toEqual([]);
  location.now = here;
  // A lost network and an answer that doesn't mention sharing both leave the share running. Just
  // the third answer ends it, and since it answers a report, that round still shows 1.
  for (const answer of [noNetwork, { data: { ok: true } }, answerWith({ sharing: false })]) {
    chat.answer = () => answer;
    expect(await reportedNext()).toEqual([1]);
  }
  expect(await reportedNext()).toEqual([]);
});

it('leaves the end to the server, and searches for no position past it where there is no network', async () => {
  share(team, 1, 15);
  // The share was for 15 seconds, yet it is reported at 30, because the server still says that it
  // goes on. The device's own count doesn't overrule that.
  for (let reports = 0; reports < 3; reports++) expect(await reportedNext()).toEqual([1]);
  // Past the time and without an answer, one more report goes out at 40 seconds and none at 50.
  chat.answer = () => noNetwork;
  expect(await reportedNext()).toEqual([1]);
  expect(await reportedNext()).toEqual([]);
});

it('says where they are only while the device finds them, and takes no rough place for a better one', async () => {
  share(team, 1, 3600);
  const places: unknown[] = [];
  const next = async (seconds: number, now: LocationInTest['now']) => {
    location.now = now;
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    // Notes the latitude of the latest request, or null if the wait brought none.
    places.push(chat.asked.splice(0).at(-1)?.body.latitude ?? null);
  };
  await next(10, here);
  location.before = here;
  // An earlier position of the device is at hand, but while it is searching nothing is sent.
  await next(30, 'searching');
  // Known to 5000 metres, forty seconds after an exact place: worse than what colleagues have, so
  // it is held back. The one known to 700 metres, a minute later, is sent.
  await next(30, { ...here, latitude: 54.34, accuracy: 5000 });
  await next(60, { ...here, latitude: 54.31, accuracy: 700 });
  await next(10, { ...here, latitude: 54.32, accuracy: 30 });
  // The map found them as they walked on. Then the phone was in a pocket, and in a hall only a mast answers.
  OwnPlace.after(fixAt({ ...here, latitude: 54.325 }));
  await next(480, 'searching');
  // Over eight minutes have passed since the map's exact fix, and still a place known to 2000
  // metres doesn't replace it.
  await next(10, { ...here, latitude: 54.33, accuracy: 2000 });
  expect(places).toEqual([54.3, null, null, 54.31, 54.32, null, null]);
  // The device's clock was ahead until now.
  vi.setSystemTime(Date.now() - 86_400_000);
  await next(10, { ...here, latitude: 54.33, accuracy: 700 });
  expect(places.at(-1)).toBe(54.33);
});

it('tells those who missed it in a short break of the last exact place, and nobody of one that is older than a minute', async () => {
  share(team, 1, 3600);
  share({ scope: 'branch' }, 2, 3600);
  // The request being answered is the last in `asked`, which lets the answer depend on the message
  // it is about.
  const isReportOf = (messageId: number) => chat.asked.at(-1)?.body.message_id === messageId;
  chat.answer = () => (isReportOf(1) ? noNetwork : answerWith({ sharing: true }));
  expect(await reportedNext()).toEqual([1, 2]);
  // In the car park only a mast answers.
  location.now = { ...here, latitude: 54.34, accuracy: 5000 };
  // The place is too rough to send, but 1 missed the last exact one and is tried again. 2 has it
  // already and is left alone.
  expect(await reportedNext()).toEqual([1]);
  chat.answer = () => answerWith({ sharing: true });
  await vi.advanceTimersByTimeAsync(10_000);
  // What is made up for is the exact 54.3, not the rough 54.34 that the device gives now.
  expect(chat.asked.splice(0).map(({ body }) => [body.message_id, body.latitude])).toEqual([[1, 54.3]]);
  expect(await reportedNext()).toEqual([]);

  location.now = here;
  // Now both miss the exact place. After a minute without a position it is too old to be made up
  // for, and the rough place that follows isn't sent in its stead.
  chat.answer = () => noNetwork;
  expect(await reportedNext()).toEqual([1, 2]);
  location.now = 'nowhere';
  await vi.advanceTimersByTimeAsync(60_000);
  chat.asked.splice(0);
  location.now = { ...here, latitude: 54.34, accuracy: 5000 };
  expect(await reportedNext()).toEqual([]);
});

// The counterpart to holding rough places back: with no better fix to compare with, 2000 metres is
// good enough, and each new place is sent.
it('follows them through a valley where every place is known to two kilometres', async () => {
  share(team, 1, 900);
  for (const latitude of [54.32, 54.34, 54.36]) {
    location.now = { ...here, latitude, accuracy: 2000 };
    await vi.advanceTimersByTimeAsync(10_000);
    expect(chat.asked.splice(0).map(({ body }) => body.latitude)).toEqual([latitude]);
  }
});

it('asks nobody for a permission that was taken back, and says that nothing is sent', async () => {
  share(team, 1, 900);
  // The permission would have to be asked for again. A keeper at work in the background must not
  // do so, hence the 0 questions, and `isRefused` tells screens instead.
  location.permission = 'prompt';
  expect(await reportedNext()).toEqual([]);
  expect([location.questions, keeper.isRefused.value]).toEqual([0, true]);
  location.permission = 'granted';
  expect(await reportedNext()).toEqual([1]);
  expect(keeper.isRefused.value).toBe(false);

  location.permission = 'denied';
  await reportedNext();
  await keeper.end();
  // Whoever shares anew has just been found.
  location.permission = 'granted';
  // Granting alone doesn't clear the flag when nothing is shared, as no round looks at the
  // position. A new share clears it at once, before its first report.
  expect(keeper.isRefused.value).toBe(true);
  share(team, 2, 900);
  expect(keeper.isRefused.value).toBe(false);
});

it('lets nobody who was blocked go on following, whatever the server answers, and tells it until it has taken that', async () => {
  const jonas = { scope: 'private', peer: 12 } as const;
  share(jonas, 1, 900);
  share(team, 2, 900);
  // A share whose message isn't known yet, so it can't be stopped at the moment of the block.
  share(jonas, 0, 300);
  // Still being sent when the block comes. Its id arrives later through `sent`.
  const beingSent = keeper.begin(jonas, 3600, 'a');
  const asked = () => chat.asked.splice(0).map(({ path, body }) => `${path} ${body.message_id ?? ''}`);
  chat.answer = () => ({ status: 503 });
  void BlockedUsers.of(chat.visit).block(12);
  await vi.advanceTimersByTimeAsync(100);
  // The block goes out first, then the stop for the one share in that conversation with a known
  // message. Both get a 503, which changes nothing about the end here.
  expect(asked()).toEqual(['block ', 'live-location/stop 1']);
  // The shares without an id are gone from `running` too, and the team's goes on.
  expect(keeper.running.map(({ messageId }) => messageId)).toEqual([2]);

  // Its answer was lost, and the conversation lists it only now.
  keeper.follow(jonas, [listed(3, true, 300)]);
  keeper.sent(beingSent, 4);
  await vi.advanceTimersByTimeAsync(10_000);
  const ends = [1, 3, 4].map((messageId) => `live-location/stop ${messageId}`);
  // Both late ids lead to a stop instead of a report, and the stop for 1 is repeated. The round
  // also reports 2, which is why the comparison allows for more.
  expect(asked()).toEqual(expect.arrayContaining(ends));
  chat.answer = () => answerWith({ sharing: true });
  await vi.advanceTimersByTimeAsync(10_000);
  // Throws away the round in which the server takes the ends, so that the last line sees just what
  // remains.
  asked();
  expect(await reportedNext()).toEqual([2]);
});
