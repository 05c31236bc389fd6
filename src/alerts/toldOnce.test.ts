/*
 * Checks that the person hears of each message or alert once, be it by toast, notification or
 * voice, in whatever order things happen. A test writes on the fake server, lets the watch look or
 * the alert come, moves the app on or off the screen, and then asks `told` what is new. Asking
 * empties the record, so every answer covers the time since the one before, and some calls are
 * there just to clear it. The toasts are one instance shared with the app's code, which is why
 * `start` empties them when a test ends.
 */
import { firstValueFrom, NEVER, Subscription, skip } from 'rxjs';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { reads, writes } from '../../server/chat/verbs.fixture.ts';
import { personCalled } from '../../server/organisation/people.ts';
import type { WakeNews } from '../../server/wake/records.ts';
import { wakes, workAlertComes } from '../../server/wake/verbs.fixture.ts';
import { wakeAnswer } from '../../server/wake/wakeEvents.ts';
import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { CallWatchService } from '../calls/CallWatchService.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { noSessionHooks } from '../channel/session/noSessionHooks.fixture.ts';
import { SessionEvents } from '../channel/session/SessionEvents.ts';
import { admit, FakeVoiceService, SilentChannel } from '../channel/session/SessionInTest.fixture.ts';
import { ChatCache } from '../chat/ChatCache.ts';
import { ChatOpenedUpTo } from '../chat/ChatOpenedUpTo.ts';
import { ChatThread } from '../conversation/thread/ChatThread.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { conversationOnScreen } from '../navigation/chatOnScreen.ts';
import { ShownInThisRun } from '../notices/ShownInThisRun.ts';
import { NoticeRoute } from '../notifications/NoticeRoute.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import { SpeechOutput } from '../speech/engine/SpeechOutput.ts';
import { TtsService } from '../speech/TtsService.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { OnTheAir } from '../voice/OnTheAir.ts';
import { alertsInTest } from './AlertsInTest.fixture.ts';
import { AlertCentre } from './centre/AlertCentre.ts';
import { LeftToAToast } from './centre/LeftToAToast.ts';
import { NewMessageWatch } from './live/NewMessageWatch.ts';
import { announceWhatWasMissed } from './missed/announceWhatWasMissed.ts';
import { Reachability } from './reachability/Reachability.ts';
import { alerts } from './start.ts';
import { WakeServiceClient } from './wake/WakeServiceClient.ts';

/**
 * Taken from the server's own verb, so the tables of cases can't drift from what it accepts.
 */
type Where = Parameters<typeof writes>[2];

const toasts = AppNotifications.instance;

/** Jonas looks at the app, which has seen what stood there before. */
async function start() {
  const { server, store, posted, notifications, shade, switchTo } = await alertsInTest();
  const visit = AccountVisit.current.value ?? expect.fail('Nobody is in.');
  const watch = new NewMessageWatch(visit, store);
  const centre = new AlertCentre();
  // Ids that `told` has already reported. A card that still stands at the next question is thereby
  // not counted twice.
  const shown = new Set<number>();
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  // The lifecycle and the centre have to change together. This centre belongs to the test, while
  // the app's start code sets the shared instance.
  const turn = (state: 'resumed' | 'hidden') => {
    appLifecycle.next(state);
    centre.setOnScreen(state === 'resumed');
  };
  onTestFinished(() => turn('resumed'));
  turn('resumed');
  // Without this first look, the first one inside a test would be the one that takes everything
  // listed for old.
  await watch.look();
  return {
    server,
    store,
    visit,
    centre,
    notifications,
    shade,
    switchTo,
    look: () => watch.look(),
    // Stands for opening the app again: a new watch makes its first look, and what is listed by
    // then counts as old.
    lookAtItAnew: () => new NewMessageWatch(visit, store).look(),
    lookAtIt: () => turn('resumed'),
    putAway: () => turn('hidden'),
    /** Gives the message's id, and how its alert comes, which may be late. */
    writes(who: string, where: Where, more = {}) {
      // The message is on the server at once, but its alert is held back until `alertComes` is
      // called. That lets a test have the look first or the alert first.
      const { id } = writes(server, who, where, 'The gate is open', more);
      const alert = server.organisation.wake.events.find(
        ({ personId, news }) => personId === 2 && news.data?.message_id === id,
      );
      // A missing alert fails here and not at the writing, so a test that never calls this may
      // write without one.
      return { id, alertComes: () => centre.raiseUnlessAnswered(wakeAnswer(alert ?? expect.fail('None.'))) };
    },
    // Reads in this app, by opening a real thread and waiting for its messages. The imported
    // `reads` acts on the server alone and stands for the person's other device.
    async reads(conversation: ConversationId) {
      const thread = new ChatThread(visit, { conversation, mayRead: true, openPerson() {} });
      thread.open();
      await vi.waitFor(() => expect(thread.state.value.messages).not.toEqual([]));
      thread.close();
    },
    /** The cards have had their time. */
    cardsGo() {
      for (const { id } of toasts.showing.value) toasts.remove(id);
    },
    /** What has come on screen or into the shade since the last time. */
    async told() {
      // Putting the app away starts work that nobody awaits. One turn of the event loop lets it
      // get on before the result is read.
      await new Promise(setImmediate);
      await SystemNotices.instance.clearNotices([]);
      // A card that waits behind others is not in `showing` yet, so it is reported when it comes
      // up and not when it was made.
      const cards = toasts.showing.value.filter(({ id }) => !shown.has(id));
      for (const { id } of cards) shown.add(id);
      // Toasts are listed before notifications, whichever came first, and splice empties `posted`
      // for the next question.
      return [...cards.map(() => 'toast'), ...posted.splice(0).map(() => 'notification')];
    },
  };
}

/** By which the app hears that something was read elsewhere. */
function liveLine(): LiveStateService {
  const live = new LiveStateService();
  // Reachability.start asks for the live service while it subscribes, so the registration has to
  // come before it.
  getIt.lazySingleton(LiveStateService, () => live);
  getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository, ...new SessionEvents() }));
  const running = Reachability.start();
  onTestFinished(() => running.unsubscribe());
  return live;
}

it.each<[Where, ConversationId]>([
  [{ to: 'jonas' }, { scope: 'private', peer: 1 }],
  ['team', { scope: 'team' }],
  [{ group: 1 }, { scope: 'group', groupId: 1 }],
  [{ channel: '12' }, { scope: 'channel', channelId: '12' }],
])('tells once of a message in %j, where the person is', async (where, conversation) => {
  const { writes, look, lookAtIt, putAway, reads, cardsGo, told } = await start();
  // Its toast can't come any more, or has only just appeared.
  for (const looks of [async () => {}, look]) {
    // In the first round the app is put away without a look, in the second right after one. Both
    // times the card has not had its time, so the notification takes over, and the look on return
    // has to stay silent.
    await writes('amara', where).alertComes();
    await looks();
    // Clears away whatever card the look brought, so that the next answer holds just what putting
    // the app away has caused.
    await told();
    putAway();
    expect(await told()).toEqual(['notification']);
    lookAtIt();
    await look();
    expect(await told()).toEqual([]);
  }

  await writes('amara', where).alertComes();
  await look();
  expect(await told()).toEqual(['toast']);
  // This time the card has stood its full time. The message counts as told, and no notification
  // follows.
  cardsGo();
  putAway();
  expect(await told()).toEqual([]);

  lookAtIt();
  const { alertComes } = writes('amara', where);
  // The thread is read between the writing and the alert, so the alert comes for something already
  // seen here.
  await reads(conversation);
  await look();
  await alertComes();
  expect(await told()).toEqual([]);
  putAway();
  expect(await told()).toEqual([]);
});

it('tells of other channels by one card at a look, and of what it passed over once the app is put away', async () => {
  const { store, writes, look, putAway, cardsGo, shade } = await start();
  const channels = [
    { channel_id: '11', name: 'Harbour', permissions: {} },
    { channel_id: '12', name: 'Valley', permissions: {} },
  ];
  // The titles expected below, Harbour and Valley, are the names given here for channels 11 and
  // 12.
  await store.setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
  const cue = vi.spyOn(AudioPlayerHelper, 'playChannelMessage');
  // Gives the cards of a single look and then removes them, so that the next call starts with an
  // empty screen.
  const next = async () => {
    await look();
    const cards = toasts.showing.value.map(({ title, message, duration }) => [title, message, duration]);
    cardsGo();
    return cards;
  };
  const from = (name: string) => expect.stringContaining(name);
  // Nobody on a channel looks at any, and in a call they are on none.
  await writes('amara', { channel: '11' }).alertComes();
  expect(await next()).toEqual([['Harbour', from('Amara'), 4000]]);

  // From here the person is on channel 11, which makes 12 one of the other channels.
  await store.setStringValue('room_name', '11');
  await look();
  // Priya's one message lies between two runs of three by Amara. Seven messages thus give one card
  // for each writer, at two looks, and the third look brings nothing.
  for (let count = 0; count < 3; count++) await writes('amara', { channel: '12' }).alertComes();
  await writes('priya', { channel: '12' }).alertComes();
  for (let count = 0; count < 3; count++) await writes('amara', { channel: '12' }).alertComes();
  expect(await next()).toEqual([['Valley', from('Priya'), 4000]]);
  expect(await next()).toEqual([['Valley', from('Amara'), 4000]]);
  expect(await next()).toEqual([]);
  // One sound for each card so far: Harbour's, Priya's and Amara's. The messages that were passed
  // over make none.
  expect(cue).toHaveBeenCalledTimes(3);

  const { id, alertComes } = writes('priya', { channel: '12' });
  await alertComes();
  await look();
  // Pressing the card has to lead to this very message, not merely to the channel.
  toasts.showing.value[0]?.action?.run();
  expect(NoticeRoute.pending.value).toMatchObject({ target: 'chatSection', channel: '12', at: id });
  cardsGo();
  putAway();
  // Eight messages went to Valley and three had a card, two of Priya's and one of Amara's. The
  // other five come as notifications.
  await vi.waitFor(() => expect(shade.size).toBe(5));
});

it.each<Where>([{ group: 1 }, { channel: '12' }])(
  'tells of a message in %j on their return where no notification could, nor its card in time',
  async (where) => {
    const { store, centre, notifications, writes, look, lookAtIt, putAway, cardsGo, told } = await start();
    const client = new WakeServiceClient(store);
    // The first catch-up takes what is listed for old, so it has to run before the message is
    // written.
    await client.catchUp(centre);
    notifications.areAllowed = false;
    const comeBack = async () => {
      // Noting what could not be shown goes on in the background. Coming back before it is stored
      // would find nothing to offer.
      await vi.waitFor(() => expect(client.answered.yetToSee).toHaveLength(1));
      lookAtIt();
      await client.catchUp(centre);
      await look();
      return told();
    };
    putAway();
    await writes('amara', where).alertComes();
    expect(await comeBack()).toEqual(['toast']);
    // It has only just come up.
    putAway();
    // The card from the first return was cut short by putting the app away, so the message is
    // still owed and comes a second time.
    expect(await comeBack()).toEqual(['toast']);
    cardsGo();
    // Now its time is over, and a further look must not bring it back.
    await look();
    expect(await told()).toEqual([]);
  },
);

it('tells of a message no second time when its alert comes after its toast', async () => {
  const { writes, look, putAway, cardsGo, told } = await start();
  const { alertComes } = writes('amara', 'team');
  await look();
  expect(await told()).toEqual(['toast']);
  cardsGo();
  putAway();
  // The alert arrives with the app away, where a message not yet told would be posted as a
  // notification.
  await alertComes();
  expect(await told()).toEqual([]);
});

it.each<[WakeNews['data'], ConversationId]>([
  [{}, { scope: 'branch' }],
  [{ scope: 'private' }, { scope: 'private', peer: 'system' }],
  [{ scope: 'channel' }, { scope: 'channel', channelId: '12' }],
])(
  'tells whoever has the app open of a work alert that is in no chat, whatever they read: %j',
  async (data, leadsTo) => {
    const { server, visit, centre, look, putAway, told } = await start();
    // Both chats are read to the end on the server and the matching conversation is on screen,
    // which would silence a chat message. This alert stands in neither, so it is still told.
    for (const where of ['branch', 'system'] as const) reads(server, 'jonas', where);
    conversationOnScreen.next(leadsTo);
    onTestFinished(() => conversationOnScreen.next(null));
    const event = wakeAnswer(workAlertComes(server, 'jonas', 'Kitchen: Table 5 calls'));
    // The data is replaced by that of the case, which holds no message id, while channel_id stays
    // set. The alert must not be taken for a message in channel 12.
    await centre.raiseUnlessAnswered({ ...event, channel_id: '12', data });
    expect(await told()).toEqual(['toast']);
    conversationOnScreen.next(null);
    await look();
    await LeftToAToast.of(visit).somethingWasRead();
    // Neither the look nor the news of reading may take the card away or raise it again: one card
    // stands, with its count still at 1.
    expect(toasts.showing.value).toMatchObject([{ repeatCount: { value: 1 } }]);

    putAway();
    expect(await told()).toEqual(['notification']);
  },
);

describe('reads a work alert aloud once', () => {
  async function startToListen() {
    const here = await start();
    const { server, store, centre } = here;
    const allowed = { allowed: true, reason: '' };
    vi.spyOn(CustomerFeaturePolicySnapshot.prototype, 'decision').mockReturnValue(allowed);
    // Speech ends at once and without sound. What would have been said is read from the calls of
    // this mock.
    const saying = vi.spyOn(SpeechOutput.prototype, 'sayOne').mockResolvedValue();
    const tts = new TtsService(store);
    // The app's code has to get this same instance, because autoplay is switched on in it and its
    // method is spied on below.
    getIt.lazySingleton(TtsService, () => tts);
    await tts.settings.setAutoplay('private', true);
    const news = { kind: 'message', title: 'Kitchen', data: { speak_requested: true } } as const;
    return {
      ...here,
      reading: vi.spyOn(tts, 'speakChatMessage'),
      said: () => saying.mock.calls.map(([{ text }]) => text),
      // Each table makes a new event on the server with a text of its own, so two alerts are not
      // one repeated.
      calls: (table: number) =>
        centre.raiseUnlessAnswered(
          wakeAnswer(wakes(server, 'jonas', { ...news, body: `Table ${table} calls` })),
        ),
    };
  }

  it('though the app is put away before its card had its time', async () => {
    const { calls, reading, said, putAway, told } = await startToListen();
    await calls(5);
    putAway();
    expect(await told()).toContain('notification');
    // The reading is asked for twice, and the second request settles with null. Waiting for both
    // matters, since a check after the first would pass too early.
    await vi.waitFor(() => expect(reading.mock.settledResults).toMatchObject([{}, { value: null }]));
    expect(said()).toEqual(['Kitchen: Table 5 calls']);
  });

  it('and lists it once where the device has no voice for it', async () => {
    const { calls, reading, putAway } = await startToListen();
    // Replaces the silent success set up by startToListen, so that each attempt to speak fails.
    vi.spyOn(SpeechOutput.prototype, 'sayOne').mockRejectedValue(new Error('There is no voice.'));
    const { notReadAloud } = getIt.get(TtsService);
    await calls(5);
    // Both waits may take up to ten seconds, hence the twenty allowed for the whole test.
    await vi.waitFor(() => expect(notReadAloud.entries).toHaveLength(1), 10_000);
    putAway();
    await vi.waitFor(
      () => expect(reading.mock.settledResults).toMatchObject([{}, { type: 'fulfilled' }]),
      10_000,
    );
    // The second request has been fulfilled by now, and it has added no second entry to the list.
    expect(notReadAloud.entries).toHaveLength(1);
  }, 20_000);

  it('though its card has to wait, with many others, until somebody looks', async () => {
    const { store, centre, notifications, calls, said, putAway, lookAtIt } = await startToListen();
    const client = new WakeServiceClient(store);
    await client.catchUp(centre);
    notifications.areAllowed = false;
    putAway();
    for (let table = 1; table <= 50; table++) {
      await calls(table);
      // Each alert is heard before the next one comes, so the count rises by one each time.
      await vi.waitFor(() => expect(said()).toHaveLength(table));
    }
    lookAtIt();
    await client.catchUp(centre);
    // A repeated reading would show itself only by coming, so there is nothing to wait for but a
    // short while.
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(said()).toHaveLength(50);
  });
});

it('tells of what colleagues wrote between many work alerts', async () => {
  const { server, store, centre, writes, look, lookAtIt, putAway, cardsGo } = await start();
  const client = new WakeServiceClient(store);
  await client.catchUp(centre);
  putAway();
  const aNightOfAlerts = () => {
    // These are put on the server without being raised. The app learns of them by the catch-up on
    // return, as after a night without a connection.
    for (let table = 1; table <= 25; table++) workAlertComes(server, 'jonas', `Table ${table} calls`);
  };
  aNightOfAlerts();
  writes('amara', { group: 1 });
  writes('priya', { channel: '12' });
  // The two messages are now the 26th and 27th of 52 events, with 25 work alerts on either side.
  aNightOfAlerts();
  lookAtIt();
  await client.catchUp(centre);
  const told: string[] = [];
  // Each round removes the cards that stand and looks again, until none is left. Cards that waited
  // behind others are gathered too.
  do {
    cardsGo();
    await look();
    told.push(...toasts.showing.value.map(({ message }) => message));
  } while (toasts.showing.value.length > 0);
  const from = (name: string) => expect.stringContaining(name);
  // The order and the number of work alerts are left open; what counts is that neither colleague
  // is lost among them.
  expect(told).toEqual(expect.arrayContaining([from('Amara'), from('Priya')]));
});

it('tells of what colleagues wrote after many work alerts, also where no notification could', async () => {
  const { server, store, centre, notifications, writes, look, lookAtIt, putAway } = await start();
  const client = new WakeServiceClient(store);
  await client.catchUp(centre);
  notifications.areAllowed = false;
  putAway();
  for (let table = 1; table <= 101; table++)
    await centre.raiseUnlessAnswered(wakeAnswer(workAlertComes(server, 'jonas', `Table ${table} calls`)));
  await writes('amara', { channel: '12' }).alertComes();
  // Of 102 events 51 are kept for the return. Amara's message came last and has to be one of them.
  await vi.waitFor(() => expect(client.answered.yetToSee).toHaveLength(51));
  lookAtIt();
  await client.catchUp(centre);
  await look();
  expect(toasts.cards.map(({ message }) => message)).toContainEqual(expect.stringContaining('Amara'));
});

it('tells of a flood of messages by no more notifications than a phone has room for', async () => {
  const { writes, putAway, told, shade } = await start();
  await writes('diego', { to: 'jonas' }).alertComes();
  for (let count = 0; count < 30; count++) await writes('amara', 'team').alertComes();
  putAway();
  // Thirty-one messages end in twelve notifications. Diego's is the oldest, and Amara's thirty
  // must not push it out.
  expect(await told()).toHaveLength(12);
  expect([...shade.values()][0]?.title).toBe('Diego Fuentes');
});

it('tells of no notice outside the app that has come up there', async () => {
  const { server, visit, centre, putAway, lookAtIt, told } = await start();
  // The alert is built by hand around the id of a real event on the server, so that it carries the
  // notice's id at the top level.
  const raise = (notice: string) => {
    const { id } = wakes(server, 'jonas', {
      kind: 'broadcast',
      title: notice,
      body: '',
      data: { notice_id: notice },
    });
    return centre.raiseUnlessAnswered({
      kind: 'broadcast',
      title: notice,
      wake_id: id,
      notice_id: notice,
    });
  };
  await raise('51');
  expect(await told()).toEqual(['toast']);
  // Marks the notice as shown by the app itself, under its id with a prefix. Its toast had not had
  // its time, so without this mark a notification would follow, as it does for 52.
  ShownInThisRun.remember(visit.scopeId, ['notice-51']);
  putAway();
  expect(await told()).toEqual([]);
  lookAtIt();
  await raise('52');
  putAway();
  expect(await told()).toEqual(['notification']);
});

it('keeps a toast that waits behind others until it was seen, or its message told in another way', async () => {
  const { notifications, writes, look, lookAtIt, putAway, cardsGo, told } = await start();
  const othersStand = () => {
    // Three cards that insist on being seen fill the screen, so the message's card has to queue.
    // Asking `told` clears the three from the record.
    for (const other of ['a', 'b', 'c']) toasts.warning(other, { waitsForThem: true });
    return told();
  };
  // Only the date is faked. `told` awaits setImmediate, which would hang if the timers were faked
  // as well.
  vi.useFakeTimers({ toFake: ['Date'] });
  await othersStand();
  await writes('amara', 'team').alertComes();
  await look();
  // A minute in the queue neither drops the card nor brings it up; it comes once the three are
  // gone.
  vi.setSystemTime(Date.now() + 60_000);
  expect(await told()).toEqual([]);
  cardsGo();
  expect(await told()).toEqual(['toast']);
  cardsGo();

  await othersStand();
  await writes('amara', 'team').alertComes();
  await look();
  // The card is still waiting when the app is put away. The notification tells of the message
  // instead, so no toast may follow on return.
  putAway();
  expect(await told()).toEqual(['notification']);
  lookAtIt();
  cardsGo();
  expect(await told()).toEqual([]);

  notifications.areAllowed = false;
  await writes('amara', 'team').alertComes();
  await look();
  putAway();
  // With notifications off, putting the app away has told nobody. The card is therefore still owed
  // after a minute, and comes on return.
  expect(await told()).toEqual([]);
  vi.setSystemTime(Date.now() + 60_000);
  lookAtIt();
  expect(await told()).toEqual(['toast']);
});

it('tells of what was written before a call for help in the same conversation', async () => {
  const { writes, look, putAway, cardsGo, told } = await start();
  const before = writes('amara', 'team');
  const help = writes('amara', 'team', { kind: 'sos' });
  // The later call for help is told first. That must not count as having told of everything before
  // it in the conversation.
  await help.alertComes();
  await told();
  cardsGo();
  await look();
  expect(await told()).toEqual(['toast']);
  await before.alertComes();
  putAway();
  // The earlier message had its toast just now, but not its full time, so it still becomes a
  // notification.
  expect(await told()).toEqual(['notification']);
});

it('leaves what no toast has told to the page in the background when the app is killed', async () => {
  const { store, writes, look, cardsGo, told } = await start();
  const client = new WakeServiceClient(store);
  // A first run before anything is written, so that the later ones have just this test's messages
  // to tell of.
  await announceWhatWasMissed(client);
  await writes('amara', 'team').alertComes();
  await look();
  expect(await told()).toEqual(['toast']);
  cardsGo();
  await writes('amara', { to: 'jonas' }).alertComes();
  await writes('amara', { group: 1 }).alertComes();
  expect(await told()).toEqual(['toast']);

  // No toast can come any more.
  for (const expected of [['notification', 'notification'], []]) {
    // The first run posts the private and the group message, whose cards had no time to be seen.
    // The team message was told by its toast, and the second run finds nothing left.
    await announceWhatWasMissed(client);
    expect(await told()).toEqual(expected);
  }

  // With the call watch set to the foreground, the page in the background stays silent although a
  // message has come.
  await CallWatchService.setForeground(true);
  await writes('amara', { to: 'jonas' }).alertComes();
  await announceWhatWasMissed(client);
  expect(await told()).toEqual([]);
});

it("tells nothing of what was read on the person's other device", async () => {
  const { server, shade, writes, look, putAway, told } = await start();
  const live = liveLine();
  for (const where of [{ to: 'jonas' }, 'team', { group: 1 }, 'branch'] as const)
    await writes('amara', where).alertComes();
  await look();
  // Four messages have come, but three toasts stand at once; the fourth has to wait.
  expect(await told()).toEqual(['toast', 'toast', 'toast']);

  for (const where of [{ to: 'amara' }, 'team', { group: 1 }] as const) reads(server, 'jonas', where);
  // The event carries no data on what was read, so the app has to find that out for itself.
  live.handle('live:message-read', { event_id: '1', data: {} });
  const cards = () => toasts.showing.value.map(({ message }) => message);
  const isGone = () => expect(cards()).toEqual([expect.stringContaining('branch chat')]);
  // Reachability acts a second after the news of reading, which the default wait of one second
  // could miss.
  await vi.waitFor(isGone, { timeout: 5_000 });
  await told();
  putAway();
  // Of the four, just the one in the branch chat is unread, and it alone moves to the shade.
  expect(await told()).toEqual(['notification']);

  for (const who of ['amara', 'diego']) await writes(who, { to: 'jonas' }).alertComes();
  reads(server, 'jonas', { to: 'amara' });
  live.handle('live:message-read', { event_id: '2', data: {} });
  const titles = () => [...shade.values()].map(({ title }) => title);
  // The same holds for notifications already posted: Amara's private one is withdrawn, while
  // Diego's and the one from the branch chat stay.
  const arePutAway = () => expect(titles()).toEqual(['Amara Okafor in the branch chat', 'Diego Fuentes']);
  await vi.waitFor(arePutAway, { timeout: 5_000 });
});

it('reads aloud no private message that was read on another device while it waited for its turn', async () => {
  const { server, store, visit, writes, lookAtIt, putAway } = await start();
  const live = liveLine();
  vi.spyOn(CustomerFeaturePolicySnapshot.prototype, 'decision').mockReturnValue({
    allowed: true,
    reason: '',
  });
  const tts = new TtsService(store);
  getIt.lazySingleton(TtsService, () => tts);
  await tts.settings.setAutoplay('private', true);
  // A colleague's voice holds the air, so the messages queue up to be read aloud and can be
  // inspected before they are spoken.
  OnTheAir.instance.hold('a colleague', 'voiceArriving');
  onTestFinished(() => OnTheAir.instance.hold('a colleague', null));
  const from = (who: string) => personCalled(server.organisation, who).id;
  // It stays open in the pocket, and offers what has come meanwhile on their return.
  const conversation = { scope: 'private', peer: from('amara') } as const;
  const thread = new ChatThread(visit, { conversation, mayRead: true, openPerson() {} });
  onTestFinished(() => thread.close());
  thread.open();
  const newest = () => thread.state.value.messages.at(-1)?.body;
  await vi.waitFor(() => expect(newest()).toBeDefined());
  putAway();
  for (const who of ['amara', 'diego', 'mei']) await writes(who, { to: 'jonas' }).alertComes();
  const unsaid = () => tts.unsaidPrivateOnes.map((item) => Number(item.from));
  await vi.waitFor(() => expect(unsaid()).toEqual(['amara', 'diego', 'mei'].map(from)));

  // The second stands in the chat that is open here.
  await ChatOpenedUpTo.write(visit, { scope: 'private', peer: from('diego') }, 10 ** 6);
  for (const who of ['amara', 'diego']) reads(server, 'jonas', { to: who });
  live.handle('live:message-read', { event_id: '1', data: {} });
  await vi.waitFor(() => expect(unsaid()).toEqual(['diego', 'mei'].map(from)), { timeout: 5_000 });
  lookAtIt();
  await vi.waitFor(() => expect(newest()).toBe('The gate is open'));
  // On return the open thread loads Amara's message and offers it as new. It was read elsewhere,
  // so it must not join the queue again.
  expect(unsaid()).toEqual(['diego', 'mei'].map(from));
});

it('tells nothing of what stood there when the app was opened, however late its alert comes', async () => {
  const { writes, lookAtItAnew, putAway, told } = await start();
  // Both are on the server before the new watch looks, while their alerts come after it.
  const late = [writes('amara', 'team'), writes('amara', { to: 'jonas' })];
  await lookAtItAnew();
  for (const { alertComes } of late) await alertComes();
  putAway();
  expect(await told()).toEqual([]);
});

it('raises nothing again that was deleted, or was for the account before', async () => {
  const { server, visit, writes, look, lookAtIt, putAway, switchTo, told } = await start();
  const { id, alertComes } = writes('amara', 'team');
  await alertComes();
  // The deletion comes after the alert, so a toast or notification for it may already be prepared.
  // Putting the app away must drop it.
  ChatCache.of(visit).wasDeleted(id);
  putAway();
  expect(await told()).toEqual([]);

  lookAtIt();
  await writes('amara', 'team').alertComes();
  await writes('amara', { channel: '12' }).alertComes();
  // The current visit is delivered on subscribing, so skip(1) makes this wait for the next
  // account.
  const hasChanged = firstValueFrom(AccountVisit.current.pipe(skip(1)));
  // The history is held back until the account has changed. The look begins for Jonas and gets its
  // answer when Mei is in.
  server.disturb('/chat/history', { after: hasChanged });
  // Deliberately not awaited here, since it can't end before the switch on the next line.
  const looking = look();
  await switchTo('mei');
  await looking;
  expect(await told()).toEqual([]);
  putAway();
  expect(await told()).toEqual([]);
});

it("sounds the alarm of a colleague's SOS once for each call, also while the app is stopped for a newer version", async () => {
  await start();
  const store = await memoryPrefs();
  await store.setStringValue('active_server_id', 'local_mock');
  const service = new FakeVoiceService();
  const remote = { requestRtcAdmission: vi.fn(), reportConnectAction: async () => {} };
  const { openSocket } = service;
  const session = new SilentChannel(store, remote, {
    hooks: noSessionHooks,
    openSocket,
    connectivity: NEVER,
  });
  vi.spyOn(session, 'requestRtcAdmission').mockImplementation((channel) => admit(store, channel));
  // The start step below fetches both services while it runs, so they have to be registered first.
  getIt.lazySingleton(LiveStateService, () => new LiveStateService());
  getIt.lazySingleton(SocketRepository, () => session);
  const bloc = new SocketBloc(session, store);
  getIt.lazySingleton(SocketBloc, () => bloc);
  const alarm = vi.spyOn(AudioPlayerHelper, 'playAlert').mockReturnValue();
  // Counts the alarms since the last question and empties the record, so each check stands for its
  // own step.
  const alarms = () => alarm.mock.calls.splice(0).length;
  const running = new Subscription();
  const beginTheShell = () => alerts.atStart?.reachability?.({ store, running, attempt: async () => {} });
  onTestFinished(() => {
    running.unsubscribe();
    bloc.leave();
    bloc.close();
  });
  beginTheShell();

  const mei = { room: 'harbour', name: 'Mei', socket_id: 'mei-1', request_id: 'sos-1' };
  const ada = { room: 'harbour', name: 'Ada', socket_id: 'ada', request_id: 'sos-2' };
  // It runs already when they come.
  service.answers['ptt-join-request'] = ({ room }) => {
    // The join is answered first; being let in and hearing of the running call follow in a
    // microtask.
    queueMicrotask(() => {
      service.letIn(room);
      service.tell('ptt-start-sos', mei);
    });
    return { ok: true };
  };
  bloc.goTo('harbour', 'Jonas');
  await vi.waitFor(() => expect(bloc.sosCalls.value).toHaveLength(1));
  expect(alarms()).toBe(1);
  service.tell('ptt-end-sos', mei);
  // The same request id comes back over another socket. It is the same call, so the alarm stays
  // silent.
  service.tell('ptt-start-sos', { ...mei, socket_id: 'mei-2' });
  expect(alarms()).toBe(0);

  running.unsubscribe();
  // The shell's subscriptions have ended, but the alarm's was never added to `running`, so it
  // still hears Ada's call.
  service.tell('ptt-start-sos', ada);
  expect(alarms()).toBe(1);
  // `running` is closed by now, and RxJS ends at once whatever is added to it. The alarm is not
  // set up a second time either, and goes on with the calls it knows.
  beginTheShell();
  service.tell('ptt-end-sos', { ...mei, socket_id: 'mei-2' });
  service.tell('ptt-start-sos', { ...mei, socket_id: 'mei-3' });
  // Mei's third socket brings no alarm, because her request was told before the restart. Her call
  // and Ada's both stand.
  expect([alarms(), bloc.sosCalls.value.length]).toEqual([0, 2]);
});
