/*
 * Puts alerts on screen and checks which cards the person sees, in what words and order, and when
 * a card goes again. Alerts are made by AppAlert.of or parsed from a push, go in through
 * showCardOf, EmergenciesToSee or announceMessage, and are read back from the toasts that are
 * showing. The toasts, the directory of names and the service locator are single instances that
 * outlive a test, so cards left behind are cleared through onTestFinished. The first test alone
 * replaces the method that shows cards and looks at its arguments instead.
 */
import { Subject, Subscription } from 'rxjs';
import { beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ChannelListBloc } from '../../channel/bloc/ChannelListBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { callForHelp } from '../../messages/alerts/phrasings.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { channelOnScreen } from '../../navigation/channelOnScreen.ts';
import { ShownInThisRun } from '../../notices/ShownInThisRun.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { getIt } from '../../services.ts';
import { prefs, SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { dismissAllModals, showDialog } from '../../ui/layout/modals.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { announceMessage } from '../live/announceMessage.ts';
import { alerts } from '../start.ts';
import { PhoneWakeMessage } from '../wake/PhoneWakeMessage.ts';
import { showCardOf } from './alertCard.ts';
import { EmergenciesToSee } from './EmergenciesToSee.ts';

beforeAll(async () => {
  // One store serves all the tests here, and what a test writes stays for those after it, such as
  // the list of channels that is cached further down.
  const store = await signedInPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
});

it.each([
  ['in a chat', { scope: 'team', messageId: 5 }, { target: 'chatSection', scope: 'team', at: 5 }],
  ['on the channel', { channelId: '7' }, null],
] as const)('leads from a call for help %s to where it can be answered', (_where, known, route) => {
  // With an empty implementation no card goes up, so there is none to clear. Only the spy must be
  // restored, or the later tests would find the toasts empty.
  const show = vi.spyOn(AppNotifications.instance, 'show').mockImplementation(() => {});
  onTestFinished(() => show.mockRestore());
  showCardOf(AppAlert.of({ kind: 'emergency', title: 'Mei needs help', ...known }));
  const options = show.mock.lastCall?.[1];
  // A call in a team's chat has a message to open. One that is known by its channel alone has no
  // route, so its card must offer no action.
  expect(options?.actionLabel).toBe(route ? 'Open' : undefined);
  // Pressing the action leaves the route as pending. toMatchObject lets that route carry more
  // fields than the three of the row.
  options?.onAction?.();
  if (route) expect(NoticeRoute.pending.value).toMatchObject(route);
});

it('tells nobody to open the app who has it open', () => {
  const toasts = AppNotifications.instance;
  // hostIsPresent takes effect at once, and what it returns is run at the end of the test to undo
  // it.
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const push = PhoneWakeMessage.tryParse({ wake_id: '5', kind: 'sos' }) ?? expect.fail();
  showCardOf(PhoneWakeMessage.asPlainAlert(push));
  // The whole text is compared, so any further sentence, such as a request to open the app, would
  // fail here. The push names no caller, hence "Somebody".
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(['Somebody needs help']);
});

it('shows a call for help next, from however many places somebody else has called before', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  // The place goes into the words, the wake id and the message id, so Kim's forty calls can't pass
  // for one call that is repeated.
  const calls = (name: string, actorUserId: number, place: number) =>
    showCardOf(
      AppAlert.of({
        kind: 'emergency',
        ...callForHelp(name, `Near ${place}`),
        actorUserId,
        wakeId: `${place}`,
        messageId: place,
      }),
    );
  for (let place = 1; place <= 40; place++) calls('Kim', 8, place);
  calls('Mei', 9, 41);
  // Whichever card is in front goes first. Mei's must then be among those showing, although forty
  // calls of Kim's came before hers.
  toasts.remove(toasts.showing.value[0]?.id ?? -1);
  expect(toasts.showing.value.map(({ message }) => message)).toContainEqual(expect.stringContaining('Mei'));
});

it('has the latest of several emergencies in front, in whatever order they come', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(toasts.showAtMost(1));
  onTestFinished(() => toasts.clear());
  const comes = (title: string, wakeId: string, more: Partial<AppAlert> = {}) =>
    showCardOf(AppAlert.of({ kind: 'emergency', title, wakeId, ...more }));
  // Reads the front card, removes it and looks again, since only one has room and the next moves
  // up on removal. It leaves no cards behind, which the steps after it count on.
  const readAll = () => {
    const read: string[] = [];
    for (let [card] = toasts.showing.value; card; [card] = toasts.showing.value) {
      read.push(card.message);
      toasts.remove(card.id);
    }
    return read;
  };
  comes('Old', '7');
  comes('Perhaps old', '');
  comes('Latest', '12');
  // An alarm of the branch is a message by kind, yet it takes its place among the calls for help
  // by its wake id: 9 comes between 12 and 7.
  comes('Alarm', '9', { kind: 'message', emergencyAlert: { id: 3, status: 'active', endsAt: null } });
  comes('Older', '5');
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(['Latest']);
  // A wake id that is no number marks the call on their own channel, which goes before all the
  // numbered ones, even before 12, which is on screen by then.
  comes('On their channel', 'channel-sos:m');
  // They came as 7, none, 12, 9, 5 and the channel's, and are read as the channel's, 12, 9, 7, 5
  // and none. Without a wake id nobody can tell how old a call is, so it comes last.
  expect(readAll()).toEqual(['On their channel', 'Latest', 'Alarm', 'Old', 'Older', 'Perhaps old']);

  // What their own call has come to holds its place, and takes none.
  comes('Old', '7');
  toasts.critical('Your call for help went out', 'own');
  // "Old" was there first and isn't pushed aside. Once it is removed, the person's own card is in
  // front, and then not even wake id 12 gets past it.
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(['Old']);
  toasts.remove(toasts.showing.value[0]?.id ?? -1);
  comes('Latest', '12');
  expect(readAll()).toEqual(['Your call for help went out', 'Latest']);

  // Who calls again in the same words has one card, which tells of the latest call.
  comes('Kim', '7', { actorUserId: 8 });
  comes('Mei', '8', { actorUserId: 9 });
  comes('Kim', '9', { actorUserId: 8 });
  // Kim's card of wake id 7 is gone, and the one of 9 stands before Mei's 8. All cards are looked
  // at here, not just those showing, because there is room for only one.
  expect(toasts.cards.map(({ key }) => key)).toEqual(['alert:9', 'alert:8']);
});

it('keeps the latest emergency on a page that has room for one', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  for (const wakeId of ['7', '12', '9'])
    showCardOf(AppAlert.of({ kind: 'emergency', title: wakeId, wakeId }));
  // The room shrinks only after all three have come, so this checks which of the cards already
  // there is kept: 12, neither the first to come nor the last.
  onTestFinished(toasts.showAtMost(1));
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(['12']);
});

it('names whoever called for help while nobody looked as the directory does by now', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const alert = AppAlert.of({ kind: 'emergency', ...callForHelp('Mei Chen', ''), actorUserId: 90 });
  // The alert was worded before the directory knew her role. "(Guest)" can therefore only come
  // from a look at the directory when the card is made.
  DirectoryNames.instance.rememberAll([{ id: 90, name: 'Mei Chen', handle: '', role: 'Guest' }]);
  onTestFinished(() => DirectoryNames.instance.clear());
  // The second argument is since when the alert has waited, as EmergenciesToSee passes it for
  // somebody who was away. The pattern below leaves open what the card says after the name.
  showCardOf(alert, new Date());
  expect(toasts.showing.value.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^Mei Chen \(Guest\) needs help/),
  ]);
});

it('says who calls for help on another channel, and on which, as soon as that is known', async () => {
  const toasts = AppNotifications.instance;
  const running = new Subscription();
  const list = new Subject<void>();
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => {
    running.unsubscribe();
    DirectoryNames.instance.clear();
    toasts.clear();
  });
  // The list of channels is a bare subject, so the test decides when it reports a change.
  getIt.lazySingleton(ChannelListBloc, () => ({ state: list }) as never);
  alerts.atStart?.namesOfCallers?.({ running } as never);
  const cards = () => toasts.showing.value.map(({ message }) => message);

  for (const [at, name] of ['amara', ''].entries()) {
    const call = { ...callForHelp(name, 'Emergency raised on site.'), channelId: '12', wakeId: `${at}` };
    // The two need different callers: tell takes back the earlier card of the same actorUserId,
    // and only one would be left. Adding 1 keeps the first from being 0, which would count as no
    // caller.
    EmergenciesToSee.of(null).tell(AppAlert.of({ kind: 'emergency', ...call, actorUserId: at + 1 }));
  }
  expect(cards()).toEqual([
    'amara needs help. Emergency raised on site.',
    'Somebody needs help. Emergency raised on site.',
  ]);
  const person = { handle: '', role: '' };
  DirectoryNames.instance.rememberAll([
    { ...person, id: 1, name: 'Amara Okafor' },
    { ...person, id: 2, name: 'Mei Chen' },
  ]);
  // The cards stay and only the words on who calls and where are exchanged. The sentence after
  // them is kept as it came.
  expect(cards()).toEqual([
    'Amara Okafor needs help. Emergency raised on site.',
    'Mei Chen needs help. Emergency raised on site.',
  ]);
  const channels = [{ channel_id: '12', name: 'Valley team', permissions: {} }];
  // The name of channel 12 must be in the store before the list reports a change, since the
  // rewording that this sets off looks it up.
  await prefs().setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
  list.next();
  expect(cards()).toEqual([
    'Amara Okafor needs help. Valley team. Emergency raised on site.',
    'Mei Chen needs help. Valley team. Emergency raised on site.',
  ]);
});

it("shows whoever comes back none of the branch's alarms that have ended meanwhile", () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => {
    vi.useRealTimers();
    // The lifecycle is shared too. Left at "paused", it would make EmergenciesToSee hold back its
    // cards in later tests.
    appLifecycle.next('resumed');
    toasts.clear();
  });
  const shown = () => toasts.showing.value.map(({ message }) => message);
  const raise = (id: number, title: string, endsAt: Date | null) =>
    showCardOf(AppAlert.of({ kind: 'message', title, emergencyAlert: { id, status: 'active', endsAt } }));
  // This alarm ends in five minutes and the other has no end. The clock then moves on two hours
  // while the app is away, so only the first is over on return.
  raise(1, 'Leave the hall', new Date(Date.now() + 300_000));
  raise(2, 'Stay inside', null);
  expect(shown()).toEqual(['Leave the hall', 'Stay inside']);
  appLifecycle.next('paused');
  vi.setSystemTime(Date.now() + 7_200_000);
  appLifecycle.next('resumed');
  expect(shown()).toEqual(['Stay inside']);
});

it("tells whoever has the channel's banner before them of nobody whom it names", () => {
  const toasts = AppNotifications.instance;
  const running = new Subscription();
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => {
    running.unsubscribe();
    channelOnScreen.next(false);
    toasts.clear();
    dismissAllModals();
  });
  // The banner names Mei alone, on channel 7. A card about her there would say the same thing
  // twice.
  const call = { room: '7', name: 'Mei', socketId: 's-mei', latitude: null, longitude: null };
  getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository, colleaguesSos: [call] }));
  alerts.atStart?.whatIsOnScreen?.({ running } as never);
  const shown = () => toasts.showing.value.map(({ message }) => message);
  const raise = (title: string, more: Partial<AppAlert>, since?: Date) =>
    showCardOf(AppAlert.of({ kind: 'emergency', title, wakeId: title, ...more }), since);

  raise('Mei needs help', { channelId: '7' });
  expect(shown()).toEqual(['Mei needs help']);
  // The card that is already up goes when the channel comes on screen, and the next one for the
  // same call isn't shown at all.
  channelOnScreen.next(true);
  expect(shown()).toEqual([]);
  raise('Mei needs help', { channelId: '7' });
  expect(shown()).toEqual([]);

  // Kofi calls on the same channel but isn't in the banner, and the call in a chat has no channel,
  // so both keep their cards.
  raise('Kofi needs help', { channelId: '7', actorUserId: 9 });
  raise('Help in a chat', { scope: 'team', messageId: 5 });
  // A dialog lies over the banner, so Mei's card is needed again until the dialog is closed.
  void showDialog(() => null);
  raise('Mei needs help', { channelId: '7' });
  expect(shown()).toEqual(['Kofi needs help', 'Help in a chat', 'Mei needs help']);
  dismissAllModals();
  expect(shown()).toEqual(['Kofi needs help', 'Help in a chat']);
});

it('keeps what groups write from hiding a notice or a private message, and both from hiding a call for help', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  let wakeId = 0;
  const raise = (kind: 'message' | 'broadcast' | 'emergency', title: string) =>
    showCardOf(
      AppAlert.of({ kind, title, wakeId: `${++wakeId}`, ...(kind === 'message' && { scope: 'group' }) }),
    );
  const groupsWrite = () => {
    // The title takes the count before raise moves it on, so all the copies differ in title and
    // wake id and none replaces another.
    for (let each = 0; each < 25; each++) raise('message', `Copy ${wakeId}`);
  };
  const shown = () => toasts.showing.value.map(({ message }) => message);

  groupsWrite();
  announceMessage({
    conversation: { scope: 'private', peer: 4 },
    messageId: 9,
    kind: 'text',
    text: 'Are you free?',
    senderId: 4,
    senderName: 'Mei',
    fromSystem: false,
    systemName: null,
  });
  raise('broadcast', 'Evacuate zone 1');
  expect(shown()).toEqual([
    expect.stringContaining('Copy'),
    'Mei sent you a message. Are you free?',
    'Evacuate zone 1',
  ]);

  for (const who of ['Amara', 'Jonas', 'Priya']) raise('emergency', `${who} needs help`);
  groupsWrite();
  // Clears the cards in front, so that those pushed back by three emergencies and 25 more copies
  // move up. The notice and the private message must come before any copy, though they are older
  // than the last 25.
  for (const { id } of toasts.showing.value) toasts.remove(id);
  expect(shown().slice(0, 2)).toEqual(['Evacuate zone 1', 'Mei sent you a message. Are you free?']);
});

it('shows what is written in a group though a notice without an id has come up', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const visit = new AccountVisit({ scopeId: 'kim', accountId: 'kim', serverId: 'harbour' });
  AccountVisit.current.next(visit);
  onTestFinished(() => AccountVisit.current.next(null));
  // The scope must be that of the current visit. A group's message has no notice id either, so it
  // must not be taken for the notice that was shown.
  ShownInThisRun.remember('kim', ['']);
  showCardOf(AppAlert.of({ kind: 'message', scope: 'group', title: 'Mei: Avalanche', messageId: 7 }));
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(['Mei: Avalanche']);
});

it('shows what a colleague writes in a group, however much somebody else writes there', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  let wakeId = 100;
  const write = (actorUserId: number, title: string) =>
    showCardOf(AppAlert.of({ kind: 'message', scope: 'group', title, wakeId: `${++wakeId}`, actorUserId }));
  // Mei's one message comes after five of Kim's and before 25 more. It must be neither dropped for
  // them nor left waiting behind them.
  for (let each = 0; each < 5; each++) write(3, 'Kim: Copy');
  write(4, 'Mei: Avalanche');
  for (let each = 0; each < 25; each++) write(3, 'Kim: Copy');
  toasts.remove(toasts.showing.value[0]?.id ?? expect.fail());
  expect(toasts.showing.value.map(({ message }) => message)).toContain('Mei: Avalanche');
});

it.each([
  ['to this person alone', (peer: number) => ({ scope: 'private', peer }) as const],
  ['in teams and branches', (peer: number) => ({ scope: peer === 3 ? 'team' : 'branch' }) as const],
])(
  'shows what a colleague writes %s next, however much somebody else writes and calls for help',
  (_where, conversationWith) => {
    const toasts = AppNotifications.instance;
    onTestFinished(toasts.hostIsPresent());
    onTestFinished(toasts.showAtMost(1));
    onTestFinished(() => toasts.clear());
    let messageId = 0;
    const write = (senderId: number, senderName: string) =>
      announceMessage({
        conversation: conversationWith(senderId),
        messageId: ++messageId,
        kind: 'text',
        text: 'Copy',
        senderId,
        senderName,
        fromSystem: false,
        systemName: null,
      });
    const jonasGoesOn = () => {
      const wakeId = `jonas ${++messageId}`;
      showCardOf(
        AppAlert.of({ kind: 'emergency', title: 'Jonas needs help', wakeId, actorUserId: 3, messageId }),
      );
      write(3, 'Jonas');
    };
    for (let each = 0; each < 5; each++) jonasGoesOn();
    write(4, 'Mei');
    for (let each = 0; each < 5; each++) jonasGoesOn();
    const next = () => {
      toasts.remove(toasts.showing.value[0]?.id ?? expect.fail());
      return toasts.showing.value[0]?.message;
    };
    expect([next(), next()]).toEqual([
      expect.stringMatching(/^Mei sent/),
      expect.stringMatching(/^Jonas sent/),
    ]);
  },
);
