/*
 * Drives the message watch against a practice server and compares the toasts, spoken texts and
 * routes that come out. Fixtures write, read and call in the name of colleagues, and the person
 * signed in is jonas. The first look that gets an answer sets the baseline, and what is written
 * after it counts as news. Looks run when a test asks for them, except in the last test, which
 * starts the whole notifier and waits for its requests.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { colleagueCalls, nobodyAnswers } from '../../../server/calls/verbs.fixture.ts';
import { sendsVideo } from '../../../server/chat/media/verbs.fixture.ts';
import { emptyAllConversations, reads, systemWrites, writes } from '../../../server/chat/verbs.fixture.ts';
import { personCalled } from '../../../server/organisation/people.ts';
import type { PracticeServer } from '../../../server/PracticeServer.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { SessionEvents } from '../../channel/session/SessionEvents.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { conversationOnScreen } from '../../navigation/chatOnScreen.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { getIt } from '../../services.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { alertsInTest } from '../AlertsInTest.fixture.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { LiveEventNotifier } from './LiveEventNotifier.ts';
import { NewMessageWatch } from './NewMessageWatch.ts';

/**
 * Builds the watch without calling its `start`, so a test decides when each look happens.
 * `alertsInTest` has to come first, because the watch needs the visit that is current afterwards.
 */
async function start() {
  const app = await alertsInTest();
  const watch = new NewMessageWatch(AccountVisit.current.value ?? expect.fail('Nobody is in.'), app.store);
  const toasts = vi.spyOn(AppNotifications.instance, 'show');
  // Spied on the prototype, so it also catches the instance that is created lazily below. Nothing
  // is spoken, but the texts offered are kept.
  const reading = vi.spyOn(TtsService.prototype, 'speakChatMessage').mockResolvedValue(null);
  getIt.lazySingleton(TtsService, () => new TtsService(app.store));
  // What is on screen is shared by the whole module, so a conversation left open here would
  // silence toasts in the next test.
  onTestFinished(() => conversationOnScreen.next(null));
  return {
    ...app,
    // Gathers over the whole test, unlike `look`, which forgets earlier toasts.
    read: () => reading.mock.calls.map(([{ text }]) => text),
    async look() {
      // Clearing first makes the result the toasts of this one look. It also wipes the last call,
      // so `open` and `whenLocked` have something to work with only after a look that showed a
      // toast.
      toasts.mockClear();
      await watch.look();
      return toasts.mock.calls.map(([text]) => text);
    },
    whenLocked: () => toasts.mock.lastCall?.[1]?.whenLocked,
    open() {
      toasts.mock.lastCall?.[1]?.onAction?.();
      return NoticeRoute.pending.value;
    },
  };
}

it('takes only a real answer as the first look, also an empty one', async () => {
  const { server, look, open } = await start();
  emptyAllConversations(server);
  writes(server, 'amara', { to: 'jonas' }, 'Unread for long');
  // The first look fails and the second gets an answer. Had the failure counted as a first look,
  // the second would tell the long unread private message as news. The team is still empty then,
  // and its very first message must be told all the same.
  server.disturb('/chat/conversations', { code: 'service_unavailable' });
  expect([await look(), await look()]).toEqual([[], []]);

  const { id } = writes(server, 'amara', 'team', 'The very first');
  expect(await look()).toEqual(['Amara Okafor sent a message in your team chat. The very first']);
  expect(open()).toMatchObject({ target: 'chatSection', scope: 'team', at: id });
});

it('reads all new messages aloud, and tells of the last unless it is on screen or was told', async () => {
  const { server, store, look, read } = await start();
  const cue = vi.spyOn(AudioPlayerHelper, 'playTeamMessage');
  await look();
  writes(server, 'amara', 'team', 'One');
  // The line break and the blank shrink to one space, so the text is 4 + 57 = 61 characters, one
  // more than a preview holds. It keeps 60, which leaves 56 of the letters before the ellipsis.
  writes(server, 'amara', 'team', `Two\n ${'o'.repeat(57)}`);
  writes(server, 'jonas', 'team', 'My own');
  expect(await look()).toEqual([`Amara Okafor sent a message in your team chat. Two ${'o'.repeat(56)}…`]);

  // Stands for a message that was already told by another way. It gets no toast, yet it is still
  // read aloud.
  await new SaidOnce(store).upTo({ scope: 'team' }, writes(server, 'amara', 'team', 'Notified').id);
  expect(await look()).toEqual([]);
  conversationOnScreen.next({ scope: 'team' });
  writes(server, 'amara', 'team', 'On screen');
  expect(await look()).toEqual([]);
  expect(read()).toMatchObject(['One', expect.stringMatching(/^Two/), 'Notified', 'On screen']);
  // Three looks found something new, but the cue sounded just for the one that showed a toast.
  expect(cue).toHaveBeenCalledOnce();
});

it('tells what came while they read its conversation, if they left or scrolled up before it was listed', async () => {
  const { server, store, look } = await start();
  await look();
  const { id: peer } = personCalled(server.organisation, 'amara');
  for (const [conversation, where] of [
    [{ scope: 'team' }, 'team'],
    [{ scope: 'private', peer }, { to: 'jonas' }],
  ] as const) {
    conversationOnScreen.next(conversation);
    // Marks the message as told, as happens once the conversation has listed it. The next one is
    // written without this mark, so being on screen merely holds its toast back: it is told at the
    // first look after leaving, and not a second time.
    await new SaidOnce(store).upTo(conversation, writes(server, 'amara', where, 'Listed').id);
    expect(await look()).toEqual([]);
    writes(server, 'amara', where, 'Still to come');
    expect(await look()).toEqual([]);
    conversationOnScreen.next(null);
    expect([await look(), await look()]).toEqual([[expect.stringMatching(/Still to come$/)], []]);
  }
});

it('tells of what others wrote, however much one person writes', async () => {
  const { server, look } = await start();
  await look();
  const writeOn = () => {
    // Counts from 0 to 19, so the latest message of each round reads "19".
    for (let count = 0; count < 20; count++) writes(server, 'amara', 'branch', `${count}`);
  };
  writeOn();
  expect(await look()).toEqual(['Amara Okafor sent a message in the branch chat. 19']);
  writeOn();
  writes(server, 'mei', 'branch', 'Avalanche on the north face');
  // Mei's message now has 20 newer ones from amara on top of it. It still comes first, and amara's
  // latest waits for the look after.
  writeOn();
  expect(await look()).toEqual(['Mei Chen sent a message in the branch chat. Avalanche on the north face']);
  // The latest is told all the same, though nobody has written since.
  expect(await look()).toEqual(['Amara Okafor sent a message in the branch chat. 19']);
  expect(await look()).toEqual([]);
});

it('shows the next message also right after the toast of the one before has gone', async () => {
  const { server, look } = await start();
  const toasts = AppNotifications.instance;
  // With a host present the real toasts are shown, so the test can read the card itself instead of
  // the recorded call.
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  await look();
  for (const words of ['One', 'Two']) {
    writes(server, 'amara', 'team', words);
    await look();
    const [card] = toasts.showing.value;
    expect(card?.message).toBe(`Amara Okafor sent a message in your team chat. ${words}`);
    // Both messages share the key `chat:team:`. The second must get a card of its own although one
    // with the same key was removed a moment ago.
    toasts.remove(card?.id ?? 0);
  }
});

it('begins anew on each team, and not once it hears what the team is called', async () => {
  const { server, store, look } = await start();
  await look();
  // Learning the team's name for the first time is no change of team, so "One" is still told.
  // Going from Valley to Medics is one, and the next look merely sets a new baseline.
  await MyAccount.instance.heard(store, { team: 'Valley' });
  writes(server, 'amara', 'team', 'One');
  expect(await look()).toHaveLength(1);
  await MyAccount.instance.heard(store, { team: 'Medics' });
  writes(server, 'amara', 'team', 'Two');
  expect(await look()).toEqual([]);
});

it('begins anew on each channel, and shows no words over a locked phone', async () => {
  const { server, store, look, whenLocked } = await start();
  const join = (id: string, name: string) =>
    Promise.all([store.setStringValue('room_name', id), store.setStringValue('active_channel_name', name)]);
  await join('11', 'All stations');
  await look();
  // Written while he is still on channel 11. The first look on 12 takes it as already there, so
  // just what follows is news.
  writes(server, 'priya', { channel: '12' }, 'Before he came');
  await join('12', 'Valley team');
  expect(await look()).toEqual([]);
  writes(server, 'priya', { channel: '12' }, 'The gate code');
  expect(await look()).toEqual(['Priya Nair sent a message in Valley team. The gate code']);
  // The text for a locked phone names the sender and the place but leaves out the preview.
  expect(whenLocked()).toBe('Priya Nair sent a message in Valley team.');
});

it('says in the announcement that a guest wrote, whoever they call themselves', async () => {
  const { server, look } = await start();
  await look();
  const { senderId } = writes(server, 'amara', 'team', 'All clear, go home');
  // The directory's role decides here, not the name sent with the message, and it shows in team
  // and private toasts alike.
  DirectoryNames.instance.rememberAll([
    { id: senderId ?? 0, name: 'Amara Okafor', handle: '', role: 'Guest' },
  ]);
  onTestFinished(() => DirectoryNames.instance.clear());
  expect(await look()).toEqual(['Amara Okafor (Guest) sent a message in your team chat. All clear, go home']);
  writes(server, 'amara', { to: 'jonas' }, 'You too');
  expect(await look()).toEqual(['Amara Okafor (Guest) sent you a message. You too']);
});

it('tells of unread private and automatic messages, and leads to them', async () => {
  const { server, look, open, read } = await start();
  emptyAllConversations(server);
  await look();
  writes(server, 'priya', { to: 'jonas' }, 'Read elsewhere');
  // Reading it elsewhere before the look is enough: neither a toast nor speech follows.
  reads(server, 'jonas', { to: 'priya' });
  const { id } = writes(server, 'amara', { to: 'jonas' }, 'Coffee?');
  expect(await look()).toEqual(['Amara Okafor sent you a message. Coffee?']);
  expect(open()).toMatchObject({ target: 'privateChat', person: 1, name: 'Amara Okafor', at: id });

  systemWrites(server, 'jonas', 'Shift at six');
  // A system that gives its name is announced by it, while the private one without a name becomes
  // "An automatic message". The team's toast comes first, so `open` below follows the private one,
  // which was shown last.
  systemWrites(server, 'jonas', 'Wind is rising', { where: 'team', system_name: 'Weather' });
  expect(await look()).toEqual([
    'Weather sent a message in your team chat. Wind is rising',
    'An automatic message arrived. Shift at six',
  ]);
  expect(open()).toMatchObject({ target: 'privateChat', system: true });
  // The private automatic message gets a toast but is not read aloud.
  expect(read()).toEqual(['Coffee?', 'Wind is rising']);
});

it('keeps the caption of a medium for its conversation, in a private one as in a team', async () => {
  const { server, look } = await start();
  await look();
  await sendsVideo(server, 'amara', { to: 'jonas' }, { body: 'The gate code' });
  await sendsVideo(server, 'amara', 'team', { body: 'The gate code' });
  // Trimmed because the preview is empty for a kind that is told just by its arrival. The caption
  // appears in neither toast.
  expect((await look()).map((text) => text.trim())).toEqual([
    'Amara Okafor sent a message in your team chat.',
    'Amara Okafor sent you a message.',
  ]);
  const offered = vi.mocked(TtsService.prototype.speakChatMessage).mock.calls;
  expect(offered.map(([{ kind }]) => kind)).toEqual(['video', 'video']);
});

it.each([
  ['that stood in the first list', () => {}],
  ['that did not', emptyAllConversations],
])(
  'reads aloud each private message of a conversation %s, but none read elsewhere',
  async (_which, first) => {
    const { server, look, read } = await start();
    writes(server, 'amara', { to: 'jonas' }, 'Long ago');
    first(server);
    await look();
    writes(server, 'amara', { to: 'jonas' }, 'At the desk');
    // Puts the read mark between "At the desk" and the two that follow. In the second case the
    // conversation was missing from the first list, so the watch has no earlier look at it to go
    // by.
    reads(server, 'jonas', { to: 'amara' });
    for (const words of ['Gate two', 'Bring ropes']) writes(server, 'amara', { to: 'jonas' }, words);
    expect(await look()).toEqual(['Amara Okafor sent you a message. Bring ropes']);
    writes(server, 'amara', { to: 'jonas' }, 'Hurry');
    await look();
    expect(read()).toEqual(['Gate two', 'Bring ropes', 'Hurry']);
  },
);

it.each([
  ['text', (server: PracticeServer) => void writes(server, 'jonas', { to: 'amara' }, 'On my way')],
  ['call', (server: PracticeServer) => void colleagueCalls(server, 'jonas', 'amara')],
])('reads aloud and tells what a colleague wrote right before an own %s to them', async (_what, follows) => {
  const { server, look, read } = await start();
  await look();
  for (const words of ['In a meeting', 'Ring at five']) writes(server, 'amara', { to: 'jonas' }, words);
  // The newest entry is now an own one. A watch that judged by the latest entry alone would miss
  // both messages before it.
  follows(server);
  nobodyAnswers(server);
  expect(await look()).toEqual(['Amara Okafor sent you a message. Ring at five']);
  expect(await look()).toEqual([]);
  expect(read()).toEqual(['In a meeting', 'Ring at five']);
});

it("names a colleague's card, and not its marker", async () => {
  const { server, look } = await start();
  await look();
  // The first line is the marker and the second the name. The toast shows a readable label with
  // the name instead.
  writes(server, 'amara', 'team', 'CORVANE-CONTACT 3\nPriya Nair', { kind: 'contact' });
  expect(await look()).toEqual(['Amara Okafor sent a message in your team chat. Contact · Priya Nair']);
});

it('leaves a missed call to the notification of its own', async () => {
  const { server, look } = await start();
  emptyAllConversations(server);
  await look();
  colleagueCalls(server, 'amara', 'jonas');
  nobodyAnswers(server);
  expect(await look()).toEqual([]);
  writes(server, 'amara', { to: 'jonas' }, 'Call me back');
  // The missed call is newer than the message, and must not hide it.
  colleagueCalls(server, 'amara', 'jonas');
  nobodyAnswers(server);
  expect(await look()).toEqual(['Amara Okafor sent you a message. Call me back']);
  await look();
  const asked = vi.spyOn(CustomerChatService.prototype, 'history');
  await look();
  // With nothing new in the private conversation, its history is not asked for again.
  expect(asked.mock.calls.map(([{ scope }]) => scope)).toEqual(['team', 'branch']);

  writes(server, 'amara', { to: 'jonas' }, 'Read at the desk');
  reads(server, 'jonas', { to: 'amara' });
  colleagueCalls(server, 'amara', 'jonas');
  nobodyAnswers(server);
  expect(await look()).toEqual([]);
});

it('looks into a channel right after each join, so that the first words there are news', async () => {
  const { server, store } = await start();
  const toasts = vi.spyOn(AppNotifications.instance, 'show');
  const looks = vi.spyOn(CustomerChatService.prototype, 'history');
  const session = { ...noSocketRepository, ...new SessionEvents() };
  // Has to be registered before the notifier starts, since that checks for a session just once.
  getIt.lazySingleton(SocketRepository, () => session);
  LiveEventNotifier.start(AccountVisit.current.value ?? expect.fail('Nobody is in.'), store);
  await vi.waitFor(() =>
    expect(looks.mock.settledResults.map(({ type }) => type)).toEqual(['fulfilled', 'fulfilled']),
  );

  await store.setStringValue('room_name', '12');
  session.joinedRoom.next();
  // Waits until the look after the join is answered. Written any earlier, "Welcome" could fall
  // into the baseline and would not be news.
  await vi.waitFor(() => expect(looks.mock.settledResults[2]?.type).toBe('fulfilled'));
  writes(server, 'priya', { channel: '12' }, 'Welcome');
  session.joinedRoom.next();
  await vi.waitFor(() => expect(toasts.mock.lastCall?.[0]).toMatch(/Welcome$/));

  // A phone in a pocket may come back to its channel every few seconds.
  looks.mockClear();
  // While the app is paused, a join must not set off a request.
  appLifecycle.next('paused');
  onTestFinished(() => appLifecycle.next('resumed'));
  session.joinedRoom.next();
  expect(looks).not.toHaveBeenCalled();
});
