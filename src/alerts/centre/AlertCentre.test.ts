/*
 * Checks what comes of an alert, as card, cue, speech or notification, from a push, the server's
 * list of wakes or an SOS on the channel. Most of it goes through start(), which replaces these
 * four ways by recorders, and outcome(), which waits, then empties the record and returns it as
 * sorted words. Tests about the text or the replacing of cards restore the real toasts and read
 * those showing. Time is moved by hand, with faked timers or a shifted clock, while requests to
 * the practice server take real time. The account, the app's lifecycle, the toasts and the
 * directory are shared between tests, so changes to them are undone at the end.
 */
import { Subject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { writes } from '../../../server/chat/verbs.fixture.ts';
import type { WakeNews } from '../../../server/wake/records.ts';
import { wakes } from '../../../server/wake/verbs.fixture.ts';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { Participant } from '../../channel/records/Participant.ts';
import type { SosModel } from '../../channel/records/SosModel.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { appVersion } from '../../host/appVersion.ts';
import { LocalNotifications } from '../../host/notifications/LocalNotifications.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { callForHelp } from '../../messages/alerts/phrasings.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { clockTime } from '../../messages/whenItWasSent.ts';
import { conversationOnScreen } from '../../navigation/chatOnScreen.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import { alertsInTest } from '../AlertsInTest.fixture.ts';
import { announceWhatWasMissed } from '../missed/announceWhatWasMissed.ts';
import { readOutWhenClosed } from '../missed/readOutWhenClosed.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { WakeServiceClient } from '../wake/WakeServiceClient.ts';
import { AlertCentre } from './AlertCentre.ts';
import { alertOfSosOnTheChannel } from './alertOfSosOnTheChannel.ts';
import { EmergenciesToSee } from './EmergenciesToSee.ts';

// Moved above the imports by vitest, so the centre gets the mocked function too. By itself the
// mock does nothing; start() makes it record a speech.
vi.mock('../missed/readOutWhenClosed.ts');

async function start() {
  const app = await alertsInTest();
  aQuietChannel(app.store);
  const got: string[] = [];
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation((_text, { news } = {}) => {
    got.push('card');
    // A card counts as seen the moment it is shown. Tests in which a card has to wait for a person
    // restore the real show instead.
    news?.wasSeen?.();
  });
  vi.mocked(readOutWhenClosed).mockImplementation(async () => void got.push('speech'));
  // The four sounds are recorded as the same word: the tests tell whether something was heard, not
  // which sound it was.
  for (const cue of ['playAlert', 'playBranchMessage', 'playBroadcast', 'playHandRaised'] as const) {
    vi.spyOn(AudioPlayerHelper, cue).mockImplementation(async () => void got.push('cue'));
  }
  /** What came of it since the last time, once the notifications have had their turn. */
  async function outcome(): Promise<string> {
    // Clears no notice, but is awaited so that notifications asked for earlier are through before
    // the record is read.
    await SystemNotices.instance.clearNotices([]);
    // Lets promise callbacks that are already due run. It works under the faked timers below as
    // well, since their toFake lists leave setImmediate out.
    await new Promise(setImmediate);
    // Both records are emptied, so a second call tells only of what is new. Sorting makes the
    // order of arrival irrelevant, while repeats stay: two broadcasts in front of a person give
    // 'card card cue cue'.
    return [...got.splice(0), ...app.posted.splice(0).map(() => 'notification')].sort().join(' ');
  }
  return { ...app, centre: new AlertCentre(), outcome };
}

/**
 * Stands in for the channel with bare subjects, so a test decides when an event comes. The lists
 * beside them have to be set by the test before it fires, as no event changes them.
 */
const aChannel = () => ({
  sosStarted: new Subject<readonly SosModel[]>(),
  sosEnded: new Subject<readonly SosModel[]>(),
  closed: new Subject<void>(),
  callerLost: new Subject<SosModel>(),
  joinedRoom: new Subject<void>(),
  colleaguesSos: [] as SosModel[],
  participants: [] as Participant[],
});

const message = { kind: 'message', scope: 'private', actorUserId: 4 } as const;
const invitation = { kind: 'channel', isInvite: true, invitationId: 3 } as const;
/**
 * An ordinary private message becomes an alarm by its active emergencyAlert alone. The table below
 * shows the difference: with somebody looking, the plain message yields nothing, this one a card,
 * a notification and speech.
 */
const alarm = { ...message, emergencyAlert: { id: 1, status: 'active', endsAt: null } } as const;

it('gives each kind of alert its ways, by whether somebody looks', async () => {
  const { centre, outcome, store } = await start();
  const raise = (isLooking: boolean, alert: Partial<AppAlert>) => {
    // Said anew before each raise, because it lapses with time and because the rows alternate
    // between looking and away.
    centre.setOnScreen(isLooking);
    centre.raise(AppAlert.of({ kind: 'broadcast', title: 'Title', ...alert }));
    return outcome();
  };
  // Each row holds an alert, what comes of it while somebody looks, and what comes while nobody
  // does; an empty string means nothing at all. A private message with a sender leaves the person
  // in front alone, one without a sender gets card, cue and speech. ' Web ' still counts as the
  // web in spite of its blanks and capital, whereas an update for android, or to the version that
  // is running, is passed over.
  const cases: [Partial<AppAlert>, looking: string, away: string][] = [
    [message, '', 'notification speech'],
    [{ ...message, actorUserId: null }, 'card cue speech', 'notification speech'],
    [{ ...message, scope: 'group' }, 'card cue', 'notification speech'],
    [{ kind: 'broadcast' }, 'card cue', 'notification speech'],
    [invitation, '', 'notification speech'],
    [{ kind: 'call' }, '', ''],
    [{ kind: 'emergency' }, 'card cue notification speech', 'card cue notification speech'],
    [alarm, 'card notification speech', 'card notification speech'],
    [{ kind: 'update', platform: ' Web ', version: '99' }, 'card', 'notification speech'],
    [{ kind: 'update', platform: 'android', version: '99' }, '', ''],
    [{ kind: 'update', version: appVersion }, '', ''],
  ];
  for (const [alert, ...ways] of cases) {
    // The same alert is raised twice and must count twice, which works because no row names a
    // wakeId. The JSON names the failing row.
    expect([await raise(true, alert), await raise(false, alert)], JSON.stringify(alert)).toEqual(ways);
  }

  // Group 1 is open on the screen, so its message brings nothing, while one from group 2 brings
  // card and cue. The subject is shared by the whole app and has to be emptied afterwards.
  conversationOnScreen.next({ scope: 'group', groupId: 1 });
  onTestFinished(() => conversationOnScreen.next(null));
  const inGroup = (groupId: number) =>
    raise(true, { ...message, scope: 'group', groupId, wakeId: `w${groupId}` });
  const nightShift = { id: 2, name: 'Night shift', icon: '', people: 3, mayWrite: true };
  GroupChats.of(AccountVisit.current.value).groups.next([nightShift]);
  expect([await inGroup(1), await inGroup(2)]).toEqual(['', 'card cue']);
  // The alert itself is titled 'Title'; the card takes the name of group 2 from the list of groups
  // instead.
  expect(vi.mocked(AppNotifications.instance.show).mock.lastCall?.[1]?.title).toBe('Night shift');
  // Switching off the SOS sound must not cost the notification, which is why only that word is
  // looked for.
  await store.setBoolValue('sound_sos_alert', false);
  expect(await raise(false, { kind: 'emergency' })).toContain('notification');

  centre.setOnScreen(true);
  // Moves the clock and no timer. OnScreen repeats itself after 6 seconds, so 25 seconds without a
  // word are more than four repetitions missed, and nobody counts as looking any more.
  vi.setSystemTime(Date.now() + 25_000);
  expect(centre.somebodyIsLooking).toBe(false);
});

it('tells later what nobody could be told of, and an emergency alert also after a restart', async () => {
  const { centre, outcome, notifications, server, store } = await start();
  const client = new WakeServiceClient(store);
  const catchUp = (by = centre) => client.catchUp(by).then(outcome);
  // Runs before the server has any wake, so that those recorded below lie after it.
  await catchUp();
  centre.setOnScreen(false);
  notifications.areAllowed = false;
  const notice = { kind: 'broadcast', title: 'Drill', body: 'At six' } as const;
  const { id } = wakes(server, 'jonas', notice);
  // Raised under the id the server gave it, as a push would be. The two wakes after it are
  // recorded on the server only, and reach the centre by catching up.
  await centre.raiseUnlessAnswered({ ...notice, wake_id: id });
  wakes(server, 'jonas', notice);
  wakes(server, 'jonas', { ...notice, data: { emergency_alert: { id: 3, status: 'active' } } });
  expect(await outcome()).toBe('speech');
  // An emergency alert has its card at once, which waits until somebody looks.
  expect(await catchUp()).toBe('card speech speech');

  centre.setOnScreen(true);
  const restarted = new AlertCentre();
  restarted.setOnScreen(true);
  // The entries are awaited from left to right. With somebody looking, the two drills get card and
  // cue each; the emergency alert has had its card. A centre that starts with an empty memory then
  // finds nothing left to tell.
  expect([await catchUp(), await catchUp(restarted)]).toEqual(['card card cue cue', '']);
});

it('leaves an invitation that comes into a talk from the pocket for afterwards', async () => {
  const { centre, outcome } = await start();
  const air = OnTheAir.instance;
  centre.setOnScreen(false);
  const comes = (wakeId: string) =>
    centre.raise(AppAlert.of({ ...invitation, title: 'Join Medics?', wakeId })).then(outcome);
  // With the microphone open the invitation is read out but not posted. Once the hold is released
  // by null, the next one is posted as well. The wake ids differ, or the second would be taken for
  // a repetition of the first.
  air.hold('a', 'microphoneOpen');
  expect(await comes('5')).toBe('speech');
  air.hold('a', null);
  expect(await comes('6')).toBe('notification speech');
});

it('raises no alarm for the word that one is withdrawn', async () => {
  const { centre, outcome } = await start();
  // The same shape with the status 'active' raises an alarm in the tests around this one, so it is
  // the status that decides. As the result is empty, the message that carries it isn't told of
  // either.
  const emergency_alert = { id: 3, status: 'withdrawn' };
  await centre.raiseUnlessAnswered({ wake_id: 5, kind: 'message', title: 'Fire', data: { emergency_alert } });
  expect(await outcome()).toBe('');
});

it('keeps what nobody saw for the next start, and has it told of by nobody else meanwhile', async () => {
  const { centre, outcome, notifications, server, store, posted } = await start();
  const client = new WakeServiceClient(store);
  await client.catchUp(centre);
  centre.setOnScreen(false);
  const comes = (kind: 'sos' | 'message', data: WakeNews['data'] = {}) => {
    const news = { kind, title: 'Mei needs help', body: 'On the ridge', data };
    // Recorded on the server and raised here under the same id, so a later catch-up meets a wake
    // that this centre has already dealt with.
    return centre.raiseUnlessAnswered({ ...news, wake_id: wakes(server, 'jonas', news).id });
  };
  notifications.areAllowed = false;
  await comes('sos');
  // An SOS has its card, cue and speech although nobody looks. Only the notification is missing,
  // because the phone refuses it.
  expect(await outcome()).toBe('card cue speech');
  await comes('message', { scope: 'branch', message_id: 50, emergency_alert: { id: 3, status: 'active' } });
  // Its card tells of the message too, and waits.
  expect([await outcome(), new SaidOnce(store).knows({ scope: 'branch' }, 50)]).toEqual([
    'card speech',
    true,
  ]);
  await centre.raiseUnlessAnswered({ kind: 'sos', title: 'Without a number' });
  // An SOS without a wake id is told like the first one. The client's place is still 0 after the
  // two numbered wakes, and the restarted centre below is given both again.
  expect([await outcome(), client.answered.place]).toEqual(['card cue speech', 0]);

  notifications.areAllowed = true;
  // Notifications would be allowed again, yet neither this nor the catch-up of the running centre
  // tells of the two wakes: that centre still holds them, and a second telling would double them.
  await announceWhatWasMissed(client);
  await client.catchUp(centre);
  expect([await outcome(), posted]).toEqual(['', []]);

  const restarted = new AlertCentre();
  restarted.setOnScreen(true);
  await client.catchUp(restarted);
  // The SOS gives card, cue, notification and speech, the message with the alert card,
  // notification and speech, which sorted together make this line. The SOS without a number isn't
  // among them, as the server never had it. A further catch-up finds both settled.
  expect(await outcome()).toBe('card card cue notification notification speech speech');
  await client.catchUp(restarted);
  expect(await outcome()).toBe('');
});

it("acts once on a wake id, and again on the same number of another account's", async () => {
  const { centre, outcome, switchTo } = await start();
  const event = { wake_id: 5, kind: 'broadcast', title: 'Drill' };
  // Two raises of one event overlap here, so the id has to be taken before the first has finished.
  // The third comes in by raise with '5' as a string, and counts as the same as the number 5.
  await Promise.all([centre.raiseUnlessAnswered(event), centre.raiseUnlessAnswered(event)]);
  centre.raise(AppAlert.of({ kind: 'broadcast', title: 'Drill', wakeId: '5' }));
  expect(await outcome()).toBe('notification speech');
  // Wake ids are kept apart by account. For Mei the number 5 is new, so the same event is told
  // again.
  await switchTo('mei');
  await centre.raiseUnlessAnswered(event);
  expect(await outcome()).toBe('notification speech');
});

it("raises a colleague's SOS once each time, and withdraws its notification when the last has ended", async () => {
  const { centre, outcome, shade } = await start();
  const channel = aChannel();
  alertOfSosOnTheChannel(channel, centre);
  // The connection goes by the caller's name unless a test gives another. That makes it possible
  // to have one name on a new connection, or two people of one name.
  const call = (name: string, socketId = name) => ({
    name,
    socketId,
    room: '1',
    latitude: null,
    longitude: null,
  });
  const tell = (event: 'sosStarted' | 'sosEnded', ...calls: SosModel[]) => {
    // The list is replaced before the event, so a listener sees the same callers whether it reads
    // the channel or what it is handed.
    channel.colleaguesSos = calls;
    channel[event].next(calls);
  };
  const now = async (event: 'sosStarted' | 'sosEnded', ...names: string[]) => {
    // Lets half a second pass for whatever the listener puts off, without waiting for it. Dates
    // and setImmediate stay real, and real timers are back before the outcome is read.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
    tell(event, ...names.map((name) => call(name)));
    await vi.advanceTimersByTimeAsync(500);
    vi.useRealTimers();
    return outcome();
  };
  const once = 'card cue notification speech';
  const titles = () => [...shade.values()].map(({ title }) => title);
  expect([await now('sosStarted', 'Mei'), await now('sosStarted', 'Mei', 'Kofi')]).toEqual([once, once]);
  // One notification stands for all of them.
  expect(titles()).toEqual(['Kofi, Mei needs help']);
  // The names are of those who still call, not of those who stopped. Mei has ended here, so the
  // shared notification is posted anew for Kofi, without card, cue or speech.
  expect([await now('sosEnded', 'Kofi'), titles()]).toEqual(['notification', ['Kofi needs help']]);
  expect([await now('sosEnded'), shade.size]).toEqual(['', 0]);
  // Mei's earlier SOS was seen to end, so this is a new one and is told in full. Kofi, who joins
  // next, is told of in full too.
  expect(await now('sosStarted', 'Mei')).toBe(once);
  expect(await now('sosStarted', 'Mei', 'Kofi')).toBe(once);
  // Posted anew without a sound, for the one who still calls.
  expect(await now('sosEnded', 'Mei')).toBe('notification');
  expect([...shade.values()]).toMatchObject([{ title: 'Mei needs help', alertsOnlyOnce: true }]);

  // Mei's line breaks again and again, and some services tell an end each time.
  tell('sosStarted', call('Mei', 'second'));
  // The same name on another connection, with the old one gone from the list, is the same call
  // going on.
  expect(await outcome()).toBe('');
  tell('sosEnded');
  tell('sosStarted', call('Mei', 'third'));
  // No time passes between the end and the return, unlike in now(), so the break isn't taken for
  // an end and the third connection brings nothing new.
  expect(await outcome()).toBe('');
  // Of two with one name, each is heard.
  tell('sosStarted', call('Mei', 'third'), call('Mei', 'another'));
  expect(await outcome()).toBe(once);
  // The centre has forgotten them by then.
  for (let count = 0; count < 200; count++)
    void centre.raise(AppAlert.of({ kind: 'call', title: 'Mei calls', wakeId: `call-${count}` }));
  // The 200 calls before this yield nothing of their own, as the table of kinds shows, but fill
  // the centre's memory of ids. Ada is the one new caller; if the other two depended on that
  // memory, the outcome would hold three alerts instead of one.
  tell('sosStarted', call('Mei', 'third'), call('Mei', 'another'), call('Ada'));
  expect(await outcome()).toBe(once);

  // They leave the channel, and would hear of no end.
  channel.colleaguesSos = [];
  channel.closed.next();
  await outcome();
  expect(shade.size).toBe(0);

  await now('sosStarted', 'Mei');
  // An emergency from elsewhere shares the shade with the channel's. When the channel's last SOS
  // ends, its own notification goes and this one has to stay.
  centre.raise(AppAlert.of({ kind: 'emergency', title: 'From a chat', wakeId: '9' }));
  await now('sosEnded');
  expect([...shade.values()]).toMatchObject([{ title: 'From a chat' }]);
});

it.each([
  ['', 0, false],
  [' to a device whose clock is fast', 180_000, false],
  [' to a phone in a pocket', 0, true],
])('says since when somebody has needed help in a chat, where their call comes late%s', async (...how) => {
  const [, isFastBy, isAway] = how;
  const { server, store } = await alertsInTest();
  aQuietChannel(store);
  const toasts = AppNotifications.instance;
  // hostIsPresent returns the function that undoes it, which is run when the test ends. The real
  // toasts are in use here, since the wording of the card is what matters.
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => {
    toasts.clear();
    appLifecycle.next('resumed');
  });
  const client = new WakeServiceClient(store);
  const centre = new AlertCentre();
  await client.catchUp(centre);
  // Tells the clock of a server time that lies behind the device's, by 180,000 ms or three minutes
  // in the second case. Later hearings are silenced, because the practice server goes by this
  // machine's clock and its answers would undo the difference.
  ServerClock.heard(AccountVisit.current.value, new Date(Date.now() - isFastBy));
  vi.spyOn(ServerClock, 'heard').mockReturnValue();
  // Four minutes ago, put at the middle of that minute, so that a small error in the reckoning
  // can't tip the displayed time into the next one. setSeconds returns the time as a number.
  const calledAt = new Date(Date.now() - 240_000).setSeconds(30);
  const call = writes(server, 'amara', 'team', 'I need help', { kind: 'sos' });
  // The server notes the call by its own clock. Where the device is three minutes fast, a call at
  // 12:06:30 on the device is noted as 12:03:30, and the card must say 12:06.
  call.at = new Date(calledAt - isFastBy);
  if (isAway) appLifecycle.next('paused');
  await client.catchUp(centre);
  appLifecycle.next('resumed');
  await EmergenciesToSee.of(AccountVisit.current.value).lookAgain();
  const words = () => toasts.showing.value.map(({ message }) => message);
  const since = `Since ${clockTime(new Date(calledAt))}.`;
  await expect.poll(words).toEqual([`Amara Okafor needs help. Asked for help in a chat. ${since}`]);
});

it('shows nobody who comes back an SOS that is over, and of one that runs, since when', async () => {
  const { centre, server, shade, store } = await start();
  const shown = vi.mocked(AppNotifications.instance.show);
  // Takes the calls out as it reads them, so each reading covers the cards since the one before.
  const words = () => shown.mock.calls.splice(0).map(([text]) => text);
  const client = new WakeServiceClient(store);
  await client.catchUp(centre);
  onTestFinished(() => appLifecycle.next('resumed'));
  const comesWhileAway = async (name: string) => {
    appLifecycle.next('paused');
    const news = { kind: 'sos', title: `${name} needs help`, body: 'At the gate.' } as const;
    const event = wakes(server, 'jonas', news);
    await centre.raiseUnlessAnswered({ ...news, wake_id: event.id });
    // No card comes while the app is paused, and the recorded calls are empty when the person
    // returns.
    expect(words()).toEqual([]);
    return event;
  };
  const comesBack = async () => {
    vi.setSystemTime(Date.now() + 25_000);
    appLifecycle.next('resumed');
    // Awaited here so that the server's answer about what is still pending is in before cards and
    // shade are read.
    await EmergenciesToSee.of(AccountVisit.current.value).lookAgain();
    await SystemNotices.instance.clearNotices([]);
    return [words(), [...shade.values()].map(({ title }) => title)];
  };
  const kofi = await comesWhileAway('Kofi');
  const mei = await comesWhileAway('Mei');
  // Mei's SOS is over on the server before anybody returns. She gets no card and her notification
  // goes, while Kofi's stays and his card says since when.
  mei.takenBack = true;
  const since = [expect.stringMatching(/^Kofi needs help\. At the gate\. Since \d\d:\d\d\.$/)];
  expect(await comesBack()).toEqual([since, ['Kofi needs help']]);

  // By an earlier run of the app.
  kofi.takenBack = true;
  expect(await comesBack()).toEqual([[], []]);

  // Faked before the SOS comes, so that the timer it starts is under the test's control. Nobody
  // comes back this time: the notification has to go after 30 seconds with the app still paused.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  (await comesWhileAway('Ada')).takenBack = true;
  await vi.advanceTimersByTimeAsync(30_000);
  await vi.waitFor(() => expect(shade.size).toBe(0));
  vi.useRealTimers();

  await comesWhileAway('Kofi');
  // The question about what is pending gets no answer. Not knowing whether an SOS is over must
  // count as if it runs, so card and notification are both there.
  server.disturb('/wake/pending', { drop: true });
  expect(await comesBack()).toEqual([since, ['Kofi needs help']]);

  // Nor is an alarm of the branch held up by a phone that doesn't say what it shows.
  appLifecycle.next('paused');
  await centre.raise(AppAlert.of({ ...alarm, title: 'Leave the hall', wakeId: '70' }));
  // The phone's answer about its notifications never arrives, just this once. If the card waited
  // for it, comesBack would hang until the test timed out.
  vi.mocked(LocalNotifications.showing).mockReturnValueOnce(new Promise(() => {}));
  expect((await comesBack())[0]).toEqual([expect.stringContaining('Leave the hall')]);
});

it('goes on asking about an SOS that came while the app was in front, as long as its notification stands', async () => {
  const { centre, server, shade } = await start();
  const news = { kind: 'sos', title: 'Mei needs help', body: '' } as const;
  const event = wakes(server, 'jonas', news);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await centre.raiseUnlessAnswered({ ...news, wake_id: event.id });
  const asked = () => server.requestsTo('/wake/pending').length;
  // Each 30 seconds bring one more question. The request takes real time, hence waitFor; the turn
  // after it lets the answer be dealt with and the next wait begin before the timers move on.
  for (const times of [1, 2]) {
    await vi.advanceTimersByTimeAsync(30_000);
    await vi.waitFor(() => expect(asked()).toBe(times));
    await new Promise(setImmediate);
  }
  expect(shade.size).toBe(1);
  event.takenBack = true;
  await vi.advanceTimersByTimeAsync(30_000);
  await vi.waitFor(() => expect(shade.size).toBe(0));
});

it('goes on asking about an SOS whose notification was there before the app was opened', async () => {
  const { server, shade } = await start();
  const event = wakes(server, 'jonas', { kind: 'sos', title: 'Mei needs help', body: '' });
  const alert = AppAlert.of({ kind: 'emergency', title: 'Mei needs help', wakeId: `${event.id}` });
  // Posted past the centre, as if by an earlier run. The centre never raised it, so the asking has
  // to start from what stands in the shade.
  await SystemNotices.instance.show(alert);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await EmergenciesToSee.of(AccountVisit.current.value).lookAgain();
  expect(shade.size).toBe(1);
  event.takenBack = true;
  await vi.advanceTimersByTimeAsync(30_000);
  await vi.waitFor(() => expect(shade.size).toBe(0));
});

it('tells whoever opens the app, once, of all who called while it was closed and still do', async () => {
  const { server } = await start();
  const toasts = AppNotifications.instance;
  vi.mocked(toasts.show).mockRestore();
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  onTestFinished(() => appLifecycle.next('resumed'));
  const events = ['Mei', 'Kofi', 'Ada'].map((name) =>
    wakes(server, 'jonas', { kind: 'sos', title: `${name} needs help`, body: '' }),
  );
  // Puts a notification in place without a card, as it is found when the app is opened. The three
  // callers with a wake on the server differ in where they called, and the first two are to be
  // told of whatever that was.
  const called = (caller: string, actorUserId: number, more: Partial<AppAlert>) =>
    SystemNotices.instance.show(
      AppAlert.of({ kind: 'emergency', ...callForHelp(caller, 'At the gate.'), actorUserId, ...more }),
    );
  await called('Mei', 4, { wakeId: `${events[0]?.id}`, channelId: '12' });
  await called('Kofi', 5, { wakeId: `${events[1]?.id}`, scope: 'private', messageId: 7 });
  await called('Ada', 6, { wakeId: `${events[2]?.id}` });
  Object.assign(events[2] ?? {}, { takenBack: true });
  // Nobody can say whether that is over.
  await called('Leila', 7, { wakeId: 'channel-sos:l' });
  const cards = async () => {
    await EmergenciesToSee.of(AccountVisit.current.value).lookAgain();
    return toasts.showing.value.map(({ message }) => message);
  };
  appLifecycle.next('paused');
  // Looking again while paused must neither show cards nor use up the telling: the same callers
  // still get theirs after the return.
  expect([await cards(), toasts.cards]).toEqual([[], []]);
  appLifecycle.next('resumed');
  // Ada is left out because the server took her SOS back, Leila because 'channel-sos:l' is no wake
  // the server could answer for.
  expect(await cards()).toEqual(['Mei needs help. At the gate.', 'Kofi needs help. At the gate.']);
  toasts.clear();
  // Mei and Kofi still call, but having been shown once they don't come back after the cards are
  // cleared.
  expect(await cards()).toEqual([]);
});

it('takes back the card of an SOS that has ended before somebody looked at it', async () => {
  const { centre, server } = await start();
  const toasts = AppNotifications.instance;
  vi.mocked(toasts.show).mockRestore();
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const news = { kind: 'sos', title: 'Mei needs help', body: '' } as const;
  const event = wakes(server, 'jonas', news);
  await centre.raiseUnlessAnswered({ ...news, wake_id: event.id });
  await centre.raise(AppAlert.of({ kind: 'emergency', title: 'Kofi needs help', wakeId: 'channel-sos:k' }));
  const cards = async () => {
    await EmergenciesToSee.of(AccountVisit.current.value).lookAgain();
    return toasts.showing.value.map(({ message }) => message);
  };
  expect(await cards()).toHaveLength(2);
  event.takenBack = true;
  // The server's word that Mei's SOS is over removes her card. Kofi's goes by a channel id of
  // which the server knows nothing, and must not be removed for its absence there.
  expect(await cards()).toEqual([expect.stringContaining('Kofi')]);
});

it("shows one card of a colleague's SOS of which a push and then its channel tell", async () => {
  const { centre } = await start();
  const toasts = AppNotifications.instance;
  vi.mocked(toasts.show).mockRestore();
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  onTestFinished(() => appLifecycle.next('resumed'));
  // The caller is number 4 unless a test says otherwise, so what decides between one card and two
  // is the wake id, the channel and the conversation.
  const comes = (title: string, wakeId: string, more: Partial<AppAlert> = {}) =>
    centre.raise(AppAlert.of({ kind: 'emergency', title, wakeId, actorUserId: 4, ...more }));
  const cards = () => toasts.showing.value.map(({ message }) => message.split('.')[0]);

  await comes('By push', '11');
  await comes('By the channel', 'channel-sos:m');
  await comes('In a chat', '12', { scope: 'team', messageId: 7 });
  await comes('Of another', '13', { actorUserId: 5 });
  // The channel's card takes the place of the push's, being of the same caller. The call in a chat
  // is of that caller too but keeps its own card, as does that of caller 5.
  expect(cards()).toEqual(['By the channel', 'In a chat', 'Of another']);

  // An old call that the server lists may come last.
  toasts.clear();
  await comes('Live', '21', { channelId: '12' });
  await comes('Listed', '15', { channelId: '14' });
  await comes('By the channel', 'channel-sos:l', { channelId: '12' });
  await comes('Listed, too', '16', { channelId: '14' });
  // The channel's card replaces 'Live', which names channel 12 as well, and leaves 'Listed' from
  // channel 14. Two pushes don't replace each other, even of one caller and one channel.
  expect(cards()).toEqual(['Listed', 'By the channel', 'Listed, too']);

  toasts.clear();
  appLifecycle.next('paused');
  // The same pair arrives while nobody looks, and has to be reduced to one card when both are
  // brought up at the return.
  await comes('By push', '24');
  await comes('By the channel', 'channel-sos:n');
  appLifecycle.next('resumed');
  await EmergenciesToSee.of(AccountVisit.current.value).lookAgain();
  expect(cards()).toEqual(['By the channel']);
});

it("withdraws an earlier run's SOS of which the channel tells nothing, and says so where its caller is not there", async () => {
  const { centre, outcome, shade } = await start();
  const channel = aChannel();
  alertOfSosOnTheChannel(channel, centre);
  DirectoryNames.instance.rememberAll([{ id: 4, name: 'Mei', handle: '', role: '' }]);
  const comesBackTo = async (...here: { socket_id: string; user_id?: number }[]) => {
    await centre.raise(
      AppAlert.of({
        kind: 'emergency',
        title: 'Mei needs help',
        wakeId: 'channel-sos:mei',
        actorUserId: 4,
      }),
    );
    // Without this the centre would know the SOS as its own. Forgotten, with the notification
    // still standing, it looks like one from an earlier run; the outcome read next drops what the
    // raise itself brought about.
    centre.forgetRaised('channel-sos:mei');
    await outcome();
    channel.participants = here.flatMap((one) => Participant.fromJson(one) ?? []);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
    channel.joinedRoom.next();
    // Six seconds after joining, the channel has had time to tell of the SOS if it still ran, and
    // what it didn't tell of is withdrawn.
    await vi.advanceTimersByTimeAsync(6_000);
    vi.useRealTimers();
    return [await outcome(), shade.size];
  };
  // Present over the old connection, or over another with the same user id, the caller isn't
  // missing and the notification goes quietly. With only Kofi there, a card has to say that Mei
  // had called.
  expect(await comesBackTo({ socket_id: 'mei' })).toEqual(['', 0]);
  expect(await comesBackTo({ socket_id: 'another', user_id: 4 })).toEqual(['', 0]);
  expect(await comesBackTo({ socket_id: 'kofi', user_id: 5 })).toEqual(['card', 0]);
  const words = () => vi.mocked(AppNotifications.instance.show).mock.lastCall?.[0];
  expect(words()).toMatch(/^Mei called for help/);

  // Nor is she forgotten over somebody else who calls for help. Back over another connection, she is not missing.
  const call = { name: 'Kofi', socketId: 'kofi', room: '1', latitude: null, longitude: null };
  channel.colleaguesSos = [call];
  channel.sosStarted.next(channel.colleaguesSos);
  await outcome();
  // The one notification left is Kofi's, posted anew without Mei, and the card is about her being
  // missing.
  expect(await comesBackTo({ socket_id: 'kofi', user_id: 5 })).toEqual(['card notification', 1]);
  expect(words()).toMatch(/^Mei called for help/);
  channel.colleaguesSos = [call, { ...call, name: 'Mei', socketId: 'back' }];
  channel.sosStarted.next(channel.colleaguesSos);
  await outcome();
  // Nobody is listed as present, yet Mei calls again over the connection 'back'. Her running SOS
  // is enough to show that she isn't missing, so no card comes.
  expect(await comesBackTo()).toEqual(['notification', 1]);
});

it("tells of a caller from an earlier run who is missing also where another one's SOS ends just after the return", async () => {
  const { centre, outcome, shade } = await start();
  const channel = aChannel();
  const following = alertOfSosOnTheChannel(channel, centre);
  onTestFinished(() => following.unsubscribe());
  const mei = {
    kind: 'emergency',
    title: 'Mei needs help',
    wakeId: 'channel-sos:mei',
    actorUserId: 4,
  } as const;
  await centre.raise(AppAlert.of({ ...mei, caller: 'Mei' }));
  channel.colleaguesSos = [{ name: 'Kofi', socketId: 'kofi', room: '1', latitude: null, longitude: null }];
  channel.sosStarted.next(channel.colleaguesSos);
  await outcome();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  // Kofi's SOS ends in the same moment in which the wait for Mei begins. His end must neither cut
  // that wait short nor take her notification along.
  channel.joinedRoom.next();
  channel.colleaguesSos = [];
  channel.sosEnded.next([]);
  await vi.advanceTimersByTimeAsync(1_000);
  // After one second Mei's notification still stands. At six seconds in all it is withdrawn, and
  // the card about her comes instead.
  expect([...shade.values()].map(({ title }) => title)).toEqual(['Mei needs help']);
  await vi.advanceTimersByTimeAsync(5_000);
  vi.useRealTimers();
  expect(shade.size).toBe(0);
  expect(vi.mocked(AppNotifications.instance.show).mock.lastCall?.[0]).toMatch(/^Mei called for help/);
});

it('says of a caller who went in a break who that was, guests as guests', async () => {
  const { centre } = await start();
  const channel = aChannel();
  alertOfSosOnTheChannel(channel, centre);
  DirectoryNames.instance.rememberAll([{ id: 9, name: 'Leila', handle: '', role: 'Guest' }]);
  // Ties connection 'l' to user 9. The lost call carries just a name and a connection, so without
  // this tie the directory's 'Guest' couldn't be found for it.
  DirectoryNames.instance.metOnTheChannel(
    [Participant.fromJson({ socket_id: 'l', user_id: 9 })].flatMap((one) => one ?? []),
  );
  channel.callerLost.next({ name: 'Leila', socketId: 'l', room: '1', latitude: null, longitude: null });
  const [words] = vi.mocked(AppNotifications.instance.show).mock.lastCall ?? [];
  // A small phone shows the first five lines: what to do stands among them.
  expect(words).toMatch(
    /^Leila \(Guest\) called for help before your connection broke\. Check that they are safe/,
  );
});

it('no longer says that the channel shows no SOS of a caller once it does again', async () => {
  const { centre } = await start();
  const toasts = AppNotifications.instance;
  vi.mocked(toasts.show).mockRestore();
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const channel = aChannel();
  alertOfSosOnTheChannel(channel, centre);
  const call = { name: 'Kofi', socketId: 'k', room: '1', latitude: null, longitude: null };
  const cards = () => toasts.showing.value.map(({ message }) => message);
  onTestFinished(() => DirectoryNames.instance.clear());
  // Both connections belong to user 5. That is what links the lost call with the later one, as the
  // connection and the displayed name have changed by then.
  DirectoryNames.instance.metOnTheChannel(
    ['k', 'back'].flatMap((socket_id) => Participant.fromJson({ socket_id, user_id: 5 }) ?? []),
  );
  channel.callerLost.next(call);
  expect(cards()).toEqual([expect.stringMatching(/^Kofi called for help before/)]);
  // The directory may have named them only since.
  DirectoryNames.instance.rememberAll([{ id: 5, name: 'Kofi Mensah', handle: '', role: '' }]);
  channel.colleaguesSos = [{ ...call, socketId: 'back' }];
  channel.sosStarted.next(channel.colleaguesSos);
  // One card is left: the running SOS takes the place of the word that it had vanished, though the
  // two name the caller differently.
  expect(cards()).toEqual([expect.stringMatching(/^Kofi Mensah needs help/)]);
});

it('says on the notification and the card of an SOS that its caller is a guest as soon as the directory does', async () => {
  const { centre, shade, outcome } = await start();
  const toasts = AppNotifications.instance;
  vi.mocked(toasts.show).mockRestore();
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const channel = aChannel();
  const following = alertOfSosOnTheChannel(channel, centre);
  onTestFinished(() => following.unsubscribe());
  const named = () => [
    ...[...shade.values()].map(({ title }) => title),
    ...toasts.showing.value.map(({ message }) => message.split('.')[0]),
  ];
  const call = { name: 'Mei Chen', socketId: 's-guest', room: '1', latitude: null, longitude: null };
  DirectoryNames.instance.metOnTheChannel(
    [Participant.fromJson({ socket_id: 's-guest', user_id: 90 })].flatMap((one) => one ?? []),
  );
  channel.colleaguesSos = [call, { ...call, name: 'Kofi', socketId: 'k' }];
  channel.sosStarted.next(channel.colleaguesSos);
  await outcome();
  // The two callers share one notification, which comes first in this list, and have a card each.
  expect(named()).toEqual(['Kofi, Mei Chen needs help', 'Mei Chen needs help', 'Kofi needs help']);
  // The role arrives after the alert is out. Notification and card are reworded where they stand,
  // so their number stays the same and Kofi's card keeps its words.
  DirectoryNames.instance.rememberAll([{ id: 90, name: 'Mei Chen', handle: '', role: 'Guest' }]);
  await outcome();
  expect(named()).toEqual([
    'Kofi, Mei Chen (Guest) needs help',
    'Mei Chen (Guest) needs help',
    'Kofi needs help',
  ]);
});
