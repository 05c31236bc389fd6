/*
 * Runs `SystemNotices` against a tray kept in memory and checks what is left on the phone's shade
 * after alerts are shown, merged, read or withdrawn. The tray files each notification in `shade`
 * under its id, and `showing` gives back just the id, channel id and payload. The tests read the
 * outcome through `shown` and `titles`. Before each test the shade, channels, store and instance
 * are new; `newRun` within a test puts a new instance over the same shade and store, as after a
 * restart of the app.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { connectedSystemKey } from '../account/servers/ConnectedSystem.ts';
import type { LocalNotification, NotificationChannel } from '../host/notifications/LocalNotification.ts';
import { ShadeOfAPhone } from '../host/notifications/ShadeOfAPhone.fixture.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { callForHelp } from '../messages/alerts/phrasings.ts';
import { pause } from '../network/pause.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { noAudioRouteHooks } from '../voice/noAudioRouteHooks.fixture.ts';
import { NoticeRoute } from './NoticeRoute.ts';
import { SystemNotices } from './SystemNotices.ts';

const shade = new ShadeOfAPhone();
const channels = new Set<string>();
let store: SharedPrefsStorageService;
let notices: SystemNotices;

/**
 * Tests that need a slow or mute phone spy on this object after `notices` was built with it, so
 * `SystemNotices` has to look its methods up at each call and not keep copies of them.
 */
const tray = {
  makeChannel: async ({ id }: NotificationChannel) => Boolean(channels.add(id)),
  deleteChannel: async (id: string) => void channels.delete(id),
  show: async (notification: LocalNotification) => Boolean(shade.set(notification.id, notification)),
  cancel: async (id: number) => void shade.delete(id),
  showing: async () =>
    shown().map(({ id, channel, payload = '' }) => ({ id, channelId: channel.id, payload })),
};
/**
 * The store comes as a function, so an instance can ask for the one in force at the time of use.
 */
const newRun = () => new SystemNotices(tray, () => store);
const shown = () => [...shade.values()];
const titles = () => shown().map(({ title }) => title);
const show = (alert: Partial<AppAlert>) =>
  notices.show(AppAlert.of({ kind: 'message', title: 'Ana', ...alert }));

// This renews the state, not the spies: a test that puts a lasting one on `tray` has to restore it
// itself.
beforeEach(async () => {
  shade.clear();
  channels.clear();
  store = await memoryPrefs();
  notices = newRun();
});

it("shows a colleague's SOS on the full screen, and lets it and the branch's alarm be dismissed", async () => {
  await show({ kind: 'emergency' });
  expect(shown()).toMatchObject([{ channel: { id: 'corvane_emergency' }, fullScreen: true }]);
  // An `ongoing` notification couldn't be swiped away, so the field has to be missing here and for
  // the alarm below.
  expect(shown()[0]?.ongoing).toBeUndefined();
  await show({ kind: 'emergency', emergencyAlert: { id: 1, status: 'active', endsAt: null } });
  // One entry is left, now with the alarm's sound: the second notification took the place of the
  // first.
  expect(shown().map(({ channel, ongoing }) => [channel.sound, ongoing])).toEqual([
    ['corvane_emergency_alert', undefined],
  ]);
});

it('names each colleague who calls for help once, the newest first, also in a later run, and without a sound for those who stay', async () => {
  // The user id, 4 or 5, tells the callers apart. The wake id differs with each call, even for the
  // same person.
  const calls = (caller: string, actorUserId: number, wakeId: string) =>
    AppAlert.of({ ...callForHelp(caller, 'Please respond.'), kind: 'emergency', actorUserId, wakeId });
  const mei = calls('Mei', 4, 'channel-sos:m');
  await notices.show(calls('Mei', 4, '11'));
  await notices.show(mei);
  expect(titles()).toEqual(['Mei needs help']);
  notices = newRun();
  // The new instance never saw Mei's call. It can name her only from what the notification on the
  // shade carries in its payload.
  await notices.show(calls('Kofi', 5, '12'));
  expect(shown()).toMatchObject([
    { title: 'Kofi, Mei needs help', body: 'Please respond.', fullScreen: true },
  ]);
  // A further call from Mei moves her to the front without naming her twice.
  await notices.show(calls('Mei', 4, 'channel-sos:her-tablet'));
  expect(titles()).toEqual(['Mei, Kofi needs help']);
  // Only the tablet's call matches, but `mei` is handed in as a call that still stands, so her
  // name stays.
  expect(await notices.clearCalls((id) => id === 'channel-sos:her-tablet', [mei])).toHaveLength(1);
  // The shorter list is posted again under the remaining names, and must neither ring nor fill the
  // screen a second time.
  expect(shown()).toMatchObject([{ title: 'Mei, Kofi needs help', alertsOnlyOnce: true, fullScreen: false }]);
  // Everything but call '12' goes, which leaves Kofi alone.
  await notices.clearCalls((id) => id !== '12');
  expect(titles()).toEqual(['Kofi needs help']);
});

it('names whoever calls for help on a channel and in the branch chat once', async () => {
  const mei = { ...callForHelp('Mei', 'Please respond.'), kind: 'emergency', actorUserId: 4 } as const;
  await show({ ...mei, channelId: '11', wakeId: 'channel-sos:m' });
  const body = 'Asked for help in a chat.';
  await show({ ...mei, body, scope: 'branch', messageId: 7, wakeId: '12' });
  // The two calls share user id 4, so they make one title, and their texts are joined with the
  // newer one first.
  expect(shown()).toMatchObject([{ title: 'Mei needs help', body: `${body}\nPlease respond.` }]);
});

// `now` is shown first and `other` second; `leadsTo` is the wake id in the merged notification's
// route while both stand. In the second case the later arrival has the lower id, 11 against 12,
// and the route keeps to 12.
it.each<[what: string, now: Partial<AppAlert>, other: Partial<AppAlert>, leadsTo: string]>([
  ['asks in a private chat, too', { wakeId: '11' }, { wakeId: '12', scope: 'private', messageId: 7 }, '12'],
  ['has an old SOS that is listed later', { wakeId: '12' }, { wakeId: '11', channelId: '14' }, '12'],
  [
    'has one on another channel than theirs',
    { wakeId: 'channel-sos:m' },
    { wakeId: '11', channelId: '14' },
    'channel-sos:m',
  ],
])('still stands for a colleague who %s, once that is over', async (_what, now, other, leadsTo) => {
  const mei = { ...callForHelp('Mei', 'Please respond.'), kind: 'emergency', actorUserId: 4 } as const;
  await show({ ...mei, channelId: '12', ...now });
  await show({ ...mei, ...other });
  expect([titles(), NoticeRoute.decode(shown()[0]?.payload ?? '')?.alert]).toEqual([
    ['Mei needs help'],
    leadsTo,
  ]);
  // With `other` withdrawn, the wake id of `now` must still be known. Had the merge kept only one
  // call for each person, Mei's standing call could vanish with the one that is over.
  await notices.clearCalls((id) => id === other.wakeId);
  expect((await notices.shownCalls()).map(({ alert }) => alert)).toEqual([now.wakeId]);
});

it('names a colleague who asked in a private chat in the place of "Somebody", once the server is back', async () => {
  const asked = { kind: 'emergency', actorUserId: 4 } as const;
  await show({ ...asked, ...callForHelp('', '') });
  // The name is learned later than the call: user id 4 ties this one to the nameless call before
  // it.
  await show({ ...asked, ...callForHelp('Mei', ''), wakeId: '12', scope: 'private', messageId: 7 });
  expect(titles()).toEqual(['Mei needs help']);
});

it("takes the branch's alarm for nobody who calls for help", async () => {
  // The alarm has kind 'emergency' like an SOS, but carries `emergencyAlert` and no user id, so
  // its title mustn't turn up among the callers' names.
  await show({ kind: 'emergency', title: 'Fire', emergencyAlert: { id: 1, status: 'active', endsAt: null } });
  await notices.show(AppAlert.of({ ...callForHelp('Mei', ''), kind: 'emergency', actorUserId: 4 }));
  expect(titles()).toEqual(['Mei needs help']);
});

it("shows a colleague's SOS on a phone that never says what it shows", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // This promise never settles. The SOS has to appear within the second that passes below, so its
  // showing can't hang on the answer; awaiting `show` here could hang the test as well.
  vi.spyOn(tray, 'showing').mockReturnValueOnce(new Promise(() => {}));
  void show({ kind: 'emergency' });
  await vi.advanceTimersByTimeAsync(1_000);
  expect(titles()).toEqual(['Ana']);
});

it('vibrates for the SOS of a colleague where the person wants no sound for it', async () => {
  // This silences nobody's call for help.
  await store.setBoolValue('sounds', false);
  await show({ kind: 'emergency' });
  // The general switch for sounds is off, yet the SOS keeps its sound; only `sound_sos_alert`
  // below takes it away.
  expect(shown()).toMatchObject([{ channel: { sound: 'default', vibration: true } }]);
  await store.setBoolValue('sound_sos_alert', false);
  await show({ kind: 'emergency' });
  expect(shown()).toMatchObject([
    { channel: { sound: null, vibration: expect.any(Array), importance: 'max' }, fullScreen: true },
  ]);
  // The quiet comes from the channel, which has no sound but a vibration pattern. The notification
  // itself isn't marked silent.
  expect(shown()[0]?.silent).toBeUndefined();
});

it('makes no sound while somebody has silenced notifications, but for emergencies and invitations', async () => {
  // The controller isn't handed to `notices`; what this test gives to both is the store.
  const sound = new AudioRouteController();
  sound.start(store, noAudioRouteHooks);
  sound.setNotificationsSilenced(true);
  await notices.askForANewProof();
  await show({ kind: 'update' });
  await show({ kind: 'broadcast', noticeId: '7' });
  await show({ messageId: 5 });
  expect(shown().map(({ silent }) => silent)).toEqual([true, true, true, true]);
  // Emptied so that the second half counts only its own four notifications.
  shade.clear();
  await show({ kind: 'emergency' });
  // Its kind is 'message' by default; `emergencyAlert` alone is enough to let it sound.
  await show({ emergencyAlert: { id: 1, status: 'active', endsAt: null } });
  await show({ kind: 'channel', isInvite: true });
  sound.setNotificationsSilenced(false);
  await show({ messageId: 5 });
  // A missing `silent` counts as false here. The last entry is an ordinary message, which sounds
  // again once the silence is lifted.
  expect(shown().map(({ silent = false }) => silent)).toEqual([false, false, false, false]);
});

it('has an emergency alone read on a phone whose owner hides what its lock screen says', async () => {
  await show({ kind: 'emergency' });
  await show({ emergencyAlert: { id: 1, status: 'active', endsAt: null } });
  await show({ kind: 'broadcast' });
  await show({ body: 'The gate code is 4711', messageId: 5 });
  // In the order shown: the SOS and the alarm are public, while the announcement and the message
  // with the gate code are not.
  expect(shown().map(({ isPublic }) => isPublic)).toEqual([true, true, false, false]);
});

it('has room for an SOS and an evacuation, however much came before', async () => {
  // Each round asks for 70 notifications, 40 messages and 30 files. The sender's id runs from 0 to
  // 8, so some lines come without a valid sender.
  const everybodyWrites = async () => {
    for (let messageId = 1; messageId <= 40; messageId++)
      await show({ title: `Line ${messageId}`, scope: 'team', actorUserId: messageId % 9, messageId });
    for (let file = 0; file < 30; file++) await notices.sending(`${file}.jpg`, `${file}`);
  };
  await everybodyWrites();
  for (let messageId = 50; messageId < 60; messageId++) {
    const emergencyAlert = { id: messageId, status: 'active', endsAt: null } as const;
    await show({ title: `Alarm ${messageId}`, scope: 'branch', messageId, emergencyAlert });
  }
  // The second flood comes after the ten alarms, which must not be pushed out as the oldest
  // entries.
  await everybodyWrites();
  await show({ kind: 'broadcast', title: 'Evacuate', noticeId: '7' });
  await show({ kind: 'emergency', title: 'Mei needs help' });
  await notices.sayACallWasMissed('Kofi');
  expect(titles()).toEqual(expect.arrayContaining(['Evacuate', 'Mei needs help', 'Missed call from Kofi']));
  expect(titles().filter((title) => title.startsWith('Alarm'))).toHaveLength(10);

  // The next file has the place of one that has arrived.
  await notices.sent('0');
  // `sent('0')` freed a single place: 'a.jpg' gets it, and 'b.jpg' is turned down with false.
  expect([await notices.sending('a.jpg', 'a'), await notices.sending('b.jpg', 'b')]).toEqual([true, false]);
});

it('lets no SOS wait behind messages for a phone that never says what it shows', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Unlike a mock for one call, this leaves every question unanswered, so it has to be restored
  // for the tests that follow.
  const asked = vi.spyOn(tray, 'showing').mockReturnValue(new Promise(() => {}));
  onTestFinished(() => asked.mockRestore());
  for (let messageId = 1; messageId <= 10; messageId++) void show({ messageId });
  void show({ kind: 'emergency', title: 'Mei needs help' });
  // The SOS was asked for behind ten messages and gets two seconds in all, not a wait for each
  // message before it.
  await vi.advanceTimersByTimeAsync(2_000);
  expect(titles()).toContain('Mei needs help');
});

it("shows an SOS and the branch's alarm at once, however many messages are being shown", async () => {
  vi.useFakeTimers();
  // Whatever still waits in a `pause` is run to its end first, because switching to the real clock
  // would leave it hanging.
  onTestFinished(() => vi.runAllTimersAsync().then(() => void vi.useRealTimers()));
  // At 25 ms each, 200 messages shown in turn take 5 seconds. After the 150 ms below at most 6 of
  // them would be done, so the SOS and the alarm can be there only if they don't queue behind the
  // rest.
  vi.spyOn(tray, 'show').mockImplementation(async (notification) => {
    await pause(25);
    return Boolean(shade.set(notification.id, notification));
  });
  onTestFinished(() => void vi.restoreAllMocks());
  const alarm = { emergencyAlert: { id: 1, status: 'active', endsAt: null }, messageId: 300 } as const;
  for (let messageId = 1; messageId <= 200; messageId++) void show({ title: `Line ${messageId}`, messageId });
  // Message 200 is withdrawn while it is still waiting its turn, and must not turn up afterwards.
  void notices.clearMessage(200);
  // This plain notice has the message id of the alarm below. Though asked for earlier it may be
  // handled later, and mustn't cover 'Evacuate' then.
  void notices.show(AppAlert.of({ kind: 'message', title: 'You have a new message', messageId: 300 }), {
    isPlain: true,
  });
  void show({ kind: 'emergency', title: 'Mei needs help' });
  void show({ title: 'Evacuate', ...alarm });
  await vi.advanceTimersByTimeAsync(150);
  expect(titles()).toEqual(expect.arrayContaining(['Mei needs help', 'Evacuate']));

  // Ten seconds outlast the 5 that the queue needs, so this looks at the final state.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(titles()).toEqual(expect.arrayContaining(['Mei needs help', 'Evacuate', 'Line 199']));
  expect(titles()).not.toContain('Line 200');
});

it('makes room also on a phone that was late with its first answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The answer, an empty list, comes after 2 seconds, and only the first question is slow.
  const late = new Promise<never[]>((resolve) => setTimeout(resolve, 2_000, []));
  vi.spyOn(tray, 'showing').mockReturnValueOnce(late);
  void notices.shownNotices();
  await vi.advanceTimersByTimeAsync(3_000);
  // The clock stands still while these are awaited, so once the phone answers again, showing can't
  // depend on a timer running out.
  for (let messageId = 1; messageId <= 20; messageId++) await show({ messageId });
  // Of 20 messages 12 stay, so eight had to give way.
  expect(shade.size).toBe(12);
});

// The mask 0x7ffff keeps 19 bits, at most 524,287, so ids of the two kinds can't meet, as their
// bases lie 10,000,000 apart. Here the hash leaves 272,684, which makes 910,272,684 and
// 920,272,684.
it('gives a message the same id in every run', async () => {
  await show({ wakeId: '' });
  await show({ kind: 'broadcast', wakeId: '' });
  // The published FNV-1a hash of "a".
  expect([...shade.keys()]).toEqual([910_000_000, 920_000_000].map((base) => base + (0xe40c292c & 0x7ffff)));
  await show({ messageId: 5, wakeId: '1' });
  await show({ messageId: 5, wakeId: '2' });
  // Both notifications for message 5 share one id although their wake ids differ, so they add one
  // entry to the two above.
  expect(shade.size).toBe(3);
});

it('has work alerts only while a connected system sends them', async () => {
  // Stands for a channel left over from a time when a system was connected; the first notification
  // shown has to remove it.
  channels.add('corvane_work_alerts');
  await show({ messageId: 1 });
  expect([channels.size, channels.has('corvane_work_alerts')]).toEqual([7, false]);
  await store.setStringValue(
    connectedSystemKey,
    JSON.stringify({ connected: true, features: ['operator_alerts'] }),
  );
  await show({ messageId: 2 });
  await show({ messageId: 3, actorUserId: 2 });
  // The first message has no sender either, but came before the system was connected. After that,
  // only the one without a sender is a work alert.
  expect(shown().map(({ channel }) => channel.name)).toEqual(['Messages', 'Work alerts', 'Messages']);
});

it('withdraws what was read, also from an earlier run, and all of an account that goes', async () => {
  const account = vi.spyOn(CustomerAccountScope, 'activeAccountId').mockReturnValue('other:1');
  onTestFinished(() => account.mockRestore());
  // Its sender is 2, as Ana's is, but under another account: clearing the conversation with 2 must
  // leave it alone.
  await show({ title: 'Elsewhere', actorUserId: 2, messageId: 1 });
  account.mockReturnValue('here:1');
  await show({ title: 'Ana', actorUserId: 2, messageId: 2, wakeId: '2' });
  await show({ title: 'Ben', actorUserId: 3, messageId: 3, wakeId: '3' });
  await show({ title: 'SOS', kind: 'emergency' });

  notices = newRun();
  await notices.clearConversation({ scope: 'private', peer: 2 });
  expect(titles()).toEqual(['Elsewhere', 'Ben', 'SOS']);
  // Clears the messages of the account in force; an SOS isn't unread mail and stays until its
  // account is forgotten.
  await notices.clear();
  expect(titles()).toEqual(['Elsewhere', 'SOS']);
  await notices.forgetAccount('here:1');
  expect(titles()).toEqual(['Elsewhere']);
});

it('leaves a work alert that is in no chat, whatever is read, as long as they may chat', async () => {
  // A wake id without a message id marks an alert that no chat holds, so no reading of a chat can
  // settle it.
  const isInNoChat = { wakeId: '8', messageId: 0 };
  await show({ title: 'Kitchen: Table 5 calls', ...isInNoChat });
  await show({ title: 'Kitchen: Table 6 calls', ...isInNoChat, wakeId: '9', scope: 'private' });
  await show({ title: 'In the branch chat', scope: 'branch', messageId: 3, wakeId: '10' });
  await show({ title: 'In a chat that its server leaves out', messageId: 4, wakeId: '12' });
  // Its message may stand in any chat.
  const push = AppAlert.of({ kind: 'message', title: 'You have a new message', ...isInNoChat, wakeId: '11' });
  await notices.show(push, { isPlain: true });
  // Reading the branch chat also settles message 4, which names no scope: its route falls back to
  // the branch.
  for (const conversation of [{ scope: 'branch' }, { scope: 'private', peer: 'system' }] as const)
    await notices.clearConversation(conversation);
  await notices.show(push, { isPlain: true });
  // The plain push goes here, as everything counts as read, but the two kitchen alerts still stay.
  await notices.clearRead(await notices.showing(), () => true);
  expect(titles()).toEqual(['Kitchen: Table 5 calls', 'Kitchen: Table 6 calls']);
  // Unlike reading, `clear` takes the work alerts along, too.
  await notices.clear();
  expect(titles()).toEqual([]);
});

it('withdraws the announcement that was read, and nothing else where the server gave it no id', async () => {
  await show({ kind: 'emergency', title: 'Mei needs help' });
  await show({ kind: 'broadcast', title: 'Road closed', noticeId: 'notice-7', wakeId: '1' });
  await show({ kind: 'broadcast', title: 'Road open', noticeId: '8', wakeId: '2' });
  // An empty id must match nothing, or it would take every announcement that came without one.
  await notices.clearNotices(['']);
  expect(titles()).toEqual(['Mei needs help', 'Road closed', 'Road open']);
  // The id '7' finds 'notice-7': the prefix doesn't count in the comparison.
  await notices.clearNotices(['', '7']);
  expect(titles()).toEqual(['Mei needs help', 'Road open']);
  // Without a list all announcements go, but not the SOS.
  await notices.clearNotices();
  expect(titles()).toEqual(['Mei needs help']);
});

it('withdraws what told of a message that was deleted, also as one to everybody', async () => {
  await show({ title: 'Ana', scope: 'private', actorUserId: 2, messageId: 1 });
  await show({ kind: 'broadcast', title: 'To all', scope: 'branch', messageId: 2 });
  await show({ title: 'Ben', scope: 'private', actorUserId: 3, messageId: 3 });
  // Message 2 came as a broadcast, so the search by message id can't be limited to notifications
  // of kind 'message'.
  for (const id of [1, 2]) await notices.clearMessage(id);
  expect(titles()).toEqual(['Ben']);
});

it('leaves a missed call and what the app asks for when no message is unread any more', async () => {
  await show({ title: 'Ana', messageId: 1, wakeId: '7' });
  await show({ title: 'Till', scope: 'branch', messageId: 2 });
  await notices.sayACallWasMissed('Mei');
  await notices.askForANewProof();
  await notices.clear();
  // These two have fixed ids and don't stand for a message, so `clear` passes them over.
  expect(shown().map(({ id }) => id)).toEqual([908185, 908187]);
});

it('withdraws at a start what an earlier run said of files on their way', async () => {
  await show({ title: 'Ana', messageId: 2 });
  await notices.sending('report.pdf', 'send-1', { stopWith: 'send-stop:send-1' });
  notices = newRun();
  // Both start together: the clearing may take only 'report.pdf' of the earlier run, not the
  // transfer that begins at the same moment.
  await Promise.all([notices.clearTransfers(), notices.sending('map.pdf', 'send-2')]);
  expect(titles()).toEqual(['Ana', 'Sending map.pdf']);
});

it('leaves nothing behind of an SOS that is cancelled while it is being shown', async () => {
  // The withdrawal begins before the showing has finished. If it didn't take that into account,
  // the notification could appear after it and stay.
  await Promise.all([notices.showOwnSos('Tap to cancel.', 'SOS'), notices.clearOwnSos()]);
  expect(titles()).toEqual([]);
});

// With neither share nor size the bar is indeterminate; 0.5 gives 50. In the last case 5120 of
// 4096 bytes would be 125%, which is capped at 100, and `saying` replaces the text with the sizes.
it.each([
  [{}, 'Getting ready…', 'indeterminate'],
  [{ howFar: 0.5 }, 'Getting ready…', 50],
  [{ total: 4096 }, '0 B of 4 KB · 0%', 0],
  [{ sent: 5120, total: 4096, saying: 'Almost there' }, 'Almost there', 100],
])('shows how far a file has come: %j', async (transfer, body, progress) => {
  await notices.sending('map.pdf', 'key', transfer);
  expect(shown()).toMatchObject([{ title: 'Sending map.pdf', body, progress }]);
  await notices.sent('key');
  expect(shown()).toEqual([]);
});
