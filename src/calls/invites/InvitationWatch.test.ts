/*
 * Tests how an invitation reaches somebody and what becomes of their answer, from the
 * notification, the card or the page through to the practice server and the channel that they are
 * about to join. Jonas is the one who is asked in nearly all of it: a test puts an invitation on
 * the server, lets an `InvitationWatch` look, and then compares the server's status with the
 * pages, toasts and notification recorded here. Notifications, chimes and toasts are mocked, while
 * the requests go to a real server in the same process. That server is shared by all tests, so
 * whatever they change on it has to be put back or cleared.
 */
import { firstValueFrom, merge, NEVER } from 'rxjs';
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AppInTest } from '../../../server/account/AppInTest.fixture.ts';
import { settle } from '../../../server/invites/invitations.ts';
import { asksOnto } from '../../../server/invites/verbs.fixture.ts';
import { personCalled } from '../../../server/organisation/people.ts';
import { PracticeServer } from '../../../server/PracticeServer.ts';
import '../../ui/texts/homeTexts.ts';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import type { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SosModel } from '../../channel/records/SosModel.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { CorvaneRinger } from '../../host/channels/CorvaneRinger.ts';
import type { LocalNotification } from '../../host/notifications/LocalNotification.ts';
import { LocalNotifications } from '../../host/notifications/LocalNotifications.ts';
import { isWriting } from '../../ui/isWriting.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';
import { TurnedDown } from '../interruptions/TurnedDown.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { ChannelInviteNotifications } from './ChannelInviteNotifications.ts';
import { ChannelInvitesService } from './ChannelInvitesService.ts';
import { forgetInvitations } from './forgetInvitations.ts';
import { InvitationWatch } from './InvitationWatch.ts';
import { InvitePress } from './InvitePress.ts';
import { JoinUnderWay } from './JoinUnderWay.ts';
import { pendingChannelJoin } from './pendingChannelJoin.ts';
import { TheirJoin } from './TheirJoin.ts';

/**
 * Hoisted, because `vi.mock` is moved above the imports and its factory needs this object. The
 * factory looks up `answer` at each call, so a test can spy on it later. Unless it does, everybody
 * agrees to end their call.
 */
const question = vi.hoisted(() => ({ answer: async (_channel: string) => true }));
vi.mock('../askToEndTheCall.ts', () => ({ askToEndTheCall: (channel: string) => question.answer(channel) }));

const notices = ChannelInviteNotifications.instance;
/** The id of the channel that they are about to join. */
const joined = () => pendingChannelJoin.value?.id ?? null;
let server: PracticeServer;
let app: AccountInTest;
let channel: SocketBloc;
/**
 * The notification that stands at this moment, kept up by the mocks of `show` and `cancel`; null
 * when there is none.
 */
let notice: LocalNotification | null;
/**
 * The text of each toast, in order. It stays empty in tests that restore the real `show`.
 */
let said: string[];
/**
 * The ids of the invitations whose page was opened, in order, so that a page opened twice shows up
 * as two entries.
 */
let opened: number[];

beforeAll(async () => {
  server = await PracticeServer.start({ port: 0 });
});
afterAll(() => server.stop());

// The order matters: Jonas has to be signed in, and the app's store has to exist, before his
// account can be handed over to it.
beforeEach(async () => {
  const jonas = new AppInTest(server);
  await jonas.signIn('jonas');
  app = await AccountInTest.start();
  channel = aQuietChannel(app.store);
  await jonas.handOverTo(app.store);
  // The server outlives each test, and an invitation left over from the one before would be found
  // by the next look.
  server.organisation.invitations = [];
  [notice, said, opened] = [null, [], []];
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation((text) => void said.push(text));
  vi.spyOn(CorvaneRinger, 'chime').mockResolvedValue(true);
  vi.spyOn(LocalNotifications, 'show').mockImplementation(async (shown) => {
    notice = shown;
    return true;
  });
  vi.spyOn(LocalNotifications, 'cancel').mockImplementation(async () => {
    notice = null;
  });
  // The lifecycle and the pending join belong to their modules and not to a test, so a 'hidden'
  // left behind would keep pages from opening in the next one.
  onTestFinished(() => {
    vi.restoreAllMocks();
    appLifecycle.next('resumed');
    pendingChannelJoin.next(null);
  });
});

/**
 * Two callers for help. `slice(0, 1)` gives the first alone, and `slice(0, 2)` adds a further one
 * to them.
 */
const inDistress = ['mei', 'diego'].map((socketId) => SosModel.fromJson({ socketId }) ?? expect.fail());

/**
 * Starts a fresh watch on the same visit and store, and waits for its first look. A second call
 * within a test therefore stands for a restart of the app. The page that it is given only notes
 * the id and closes at once without an answer.
 */
async function watching(): Promise<InvitationWatch> {
  const watch = new InvitationWatch(app.visit, app.store, async ({ invitationId }) => {
    opened.push(invitationId);
    return undefined;
  });
  watch.start(NEVER);
  await watch.look();
  return watch;
}

it('tells the refusals of an invitation apart', async () => {
  const refusal = async (channel: string, id: number) =>
    (await new ChannelInvitesService().invite(channel, id)).refusal;
  // All four are sent by the same account. The last one gets a definite answer whose code is not
  // among the known refusals, so it ends as 'failed' and not as 'unsure'.
  const answers = [refusal('12', 1), refusal('12', 3), refusal('14', 3), refusal('12', 999)];
  expect(await Promise.all(answers)).toEqual(['none', 'notAllowedThere', 'notYours', 'failed']);
  const { permissions } = personCalled(server.organisation, 'jonas');
  permissions.channel_join = false;
  // The same invitation went through as 'none' a moment ago, so only the missing right can make
  // the difference.
  expect(await refusal('12', 1)).toBe('notYours');
  // Put back for the tests that follow, which use the same organisation.
  permissions.channel_join = true;
});

it('says each outcome once, also over a restart, and only to somebody who looks', async () => {
  appLifecycle.next('hidden');
  // The spaces around the reason are there on purpose: the toast is expected to say "Driving"
  // without them.
  settle(server, asksOnto(server, 'jonas', 'amara', '11'), 'declined', ' Driving ');
  // Ending now makes this one run out without an answer, while Diego's below is still open and
  // must not be spoken of.
  asksOnto(server, 'jonas', 'mei', '11').endsAt = new Date();
  asksOnto(server, 'jonas', 'diego', '11');
  const watch = await watching();
  expect(said).toEqual([]);
  appLifecycle.next('resumed');
  await watch.look();
  // A second watch knows only what the first has left behind, so a repeated toast would show here
  // that an outcome was not remembered.
  await watching();
  expect(said).toEqual(['Amara Okafor said no: Driving', "Mei Chen didn't answer. You can ask again."]);
});

it('closes the page of an invitation that was answered on another device', async () => {
  const asked = asksOnto(server, 'amara', 'jonas', '12');
  let isOpen = false;
  // This page stays open until `isSettled` emits, as the real one does, so `isOpen` tells whether
  // the watch has let go of it.
  const watch = new InvitationWatch(app.visit, app.store, async (_, isSettled) => {
    isOpen = true;
    await firstValueFrom(isSettled);
    isOpen = false;
    return undefined;
  });
  await watch.look();
  // A look that finds the same invitation still pending must not settle it.
  await watch.look();
  expect(isOpen).toBe(true);
  // Changed on the server directly, so the watch can learn of it only by looking.
  settle(server, asked, 'declined');
  await watch.look();
  expect(isOpen).toBe(false);
});

it('chimes once while away, and opens the page once when nobody is cut off by it', async () => {
  appLifecycle.next('hidden');
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  const { id } = invitation;
  // Long enough to tell a timeout taken from the invitation from a shorter standard one. The check
  // below leaves 10 seconds for the test itself to run.
  invitation.endsAt = new Date(Date.now() + 170_000);
  // An alert may be the first to bring it, and doesn't say how long it stands.
  await notices.showAsked({ invitationId: id, channelId: '12', title: 'Valley team', body: 'Amara asks.' });
  const watch = await watching();
  await watch.look();
  // The watch has posted the notification again, now with the time it may stand. It is silent,
  // since the alert has already made itself heard.
  expect(notice).toMatchObject({ title: 'Join Valley team?', payload: `invite|${id}|12`, silent: true });
  expect(notice?.timeoutMs).toBeGreaterThan(160_000);
  expect(CorvaneRinger.chime).toHaveBeenCalledOnce();
  expect(ChannelInviteNotifications.standingRightNow(app.store)).toBe(true);

  // An open microphone holds the page back even though the app is in front again.
  OnTheAir.instance.hold('a', 'microphoneOpen');
  appLifecycle.next('resumed');
  await watch.look();
  expect(opened).toEqual([]);
  OnTheAir.instance.hold('a', null);
  await watch.look();
  await watch.look();
  // Opening the page takes the notification away and clears the mark that it stands, and the
  // second look opens nothing more.
  expect([opened, notice, ChannelInviteNotifications.standingRightNow(app.store)]).toEqual([
    [id],
    null,
    false,
  ]);
});

it('asks nobody again whose answer was faster than the alert', async () => {
  const { id } = asksOnto(server, 'amara', 'jonas', '12');
  const asked = { invitationId: id, channelId: '12', title: 'Valley team', body: 'Amara asks for you.' };
  await notices.showAsked(asked, app.store);
  await notices.takePress(`invite|${id}|12`, 'invite-decline', app.store);
  // The alert arrives a second time after the press. `false` says that nothing was shown, and the
  // single chime below comes from the first time.
  expect(await notices.showAsked(asked, app.store)).toBe(false);
  expect([notice, vi.mocked(CorvaneRinger.chime).mock.calls.length]).toEqual([null, 1]);
});

it('asks nobody again who answers while other roads are about to show the same invitation', async () => {
  // An instance of its own, so that nothing the shared one remembers can decide the outcome.
  const phone = new ChannelInviteNotifications();
  const { id } = asksOnto(server, 'amara', 'jonas', '12');
  const asked = { invitationId: id, channelId: '12', title: 'Valley team', body: 'Amara asks for you.' };
  const { invite } = await new ChannelInvitesService(app).incomingOrUnreachable();
  let phoneHasShownIt = () => {};
  // Holds the first showing halfway: the notification is already visible, but `show` doesn't
  // return until `phoneHasShownIt` is called. That leaves a gap in which the press can come.
  vi.mocked(LocalNotifications.show).mockImplementationOnce(async (shown) => {
    notice = shown;
    await new Promise<void>((resolve) => {
      phoneHasShownIt = resolve;
    });
    return true;
  });
  // Three calls for one invitation, started without waiting. Only the first has reached `show`
  // when the press comes.
  const roads = [
    phone.showAsked(asked, app.store),
    phone.show(invite ?? expect.fail(), app.store),
    phone.showAsked(asked, app.store),
  ];
  await vi.waitFor(() => expect(notice).not.toBeNull());
  // Not awaited yet, because the first showing is still held and the press may have to wait for
  // it. Awaiting it here could block the test for good.
  const pressing = phone.takePress(`invite|${id}|12`, 'invite-decline', app.store);
  phoneHasShownIt();
  // The first did show it and says so. The other two find the answer given and show nothing, or
  // the notification would come back after the press.
  expect(await Promise.all(roads)).toEqual([true, false, false]);
  await pressing;
  expect([notice, vi.mocked(CorvaneRinger.chime).mock.calls.length]).toEqual([null, 1]);
  expect(ChannelInviteNotifications.standingRightNow(app.store)).toBe(false);
});

it('asks nobody again who said no on another page, be the server told of it yet or not', async () => {
  const { id } = asksOnto(server, 'amara', 'jonas', '12');
  const asked = { invitationId: id, channelId: '12', title: 'Valley team', body: 'Amara asks for you.' };
  const { invite } = await new ChannelInvitesService(app).incomingOrUnreachable();
  // Three instances stand for three pages that have only the store in common, so what one has
  // noted must reach the others through it.
  const [push, press, watch] = [1, 2, 3].map(() => new ChannelInviteNotifications());
  await push?.showAsked(asked, app.store);
  await press?.takePress(`invite|${id}|12`, 'invite-decline', app.store);
  // The server hasn't been told yet, and `invite`, read before the press, still says that it is
  // open. Neither way of showing it may go by that.
  expect(await watch?.showAsked(asked, app.store)).toBe(false);
  expect(await watch?.show(invite ?? expect.fail(), app.store)).toBe(false);
  const no = InvitePress.waiting(app.store) ?? expect.fail();
  await InvitePress.decline(no, new ChannelInvitesService(), app.store);
  // Nothing is left to be told, and yet the refusal has to be remembered, as the next line checks.
  expect(InvitePress.waiting(app.store)).toBeNull();
  expect(await watch?.showAsked(asked, app.store)).toBe(false);
  expect([notice, vi.mocked(CorvaneRinger.chime).mock.calls.length]).toEqual([null, 1]);

  // To the next account, the same number means another invitation.
  await forgetInvitations(app.store);
  expect(await watch?.showAsked(asked, app.store)).toBe(true);
});

it('vibrates once in place of the chime where sounds are off', async () => {
  appLifecycle.next('hidden');
  await app.store.setBoolValue('sounds', false);
  asksOnto(server, 'amara', 'jonas', '12');
  await watching();
  // With no chime to be heard, the notification must not be silent, or its channel would not
  // vibrate either.
  expect(notice).toMatchObject({ channel: { sound: null, vibration: true }, silent: false });
  // Posted again, the notification would end its own vibration.
  await watching();
  // Counted over both watches: the second finds the notification standing and leaves it alone.
  expect(LocalNotifications.show).toHaveBeenCalledOnce();
  expect(CorvaneRinger.chime).not.toHaveBeenCalled();
});

it('asks at the end of a talk only when somebody waits for it', async () => {
  const speak = (how: 'microphoneOpen' | null) => OnTheAir.instance.hold('a', how);
  await watching();
  const asked = server.requests.length;
  speak('microphoneOpen');
  speak(null);
  // A request that must not happen can't be polled for, so the test gives it 100 ms of real time
  // to turn up.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(server.requests.length).toBe(asked);

  speak('microphoneOpen');
  const { id } = asksOnto(server, 'amara', 'jonas', '12');
  // Two looks while they speak, so the watch knows of the invitation before the talk ends.
  await (await watching()).look();
  expect(opened).toEqual([]);
  speak(null);
  // No look is called for here: the end of the talk alone has to bring the page.
  await expect.poll(() => opened).toEqual([id]);
});

it("shows a card beside a colleague's SOS and to somebody who writes, and its page when they ask or are free", async () => {
  const { id } = asksOnto(server, 'amara', 'jonas', '12');
  const card = ['Amara Okafor is asking you to join Valley team'];
  isWriting.next(true);
  const watch = await watching();
  // A second look finds the same invitation, and the card must not be shown again.
  await watch.look();
  expect([said, opened]).toEqual([card, []]);
  isWriting.next(false);
  await expect.poll(() => opened).toEqual([id]);

  asksOnto(server, 'amara', 'jonas', '12');
  channel.sosCalls.next(inDistress.slice(0, 1));
  // The SOS is on before this watch first looks, so the invitation starts as a card and never had
  // a page.
  const later = await watching();
  expect([said, opened]).toEqual([[...card, ...card], [id]]);
  // Takes the options of the last toast out of the mock, to check how long it stands and to press
  // its button by hand.
  const [, { duration = 0, onAction } = {}] = vi.mocked(AppNotifications.instance.show).mock.lastCall ?? [];
  // It lies over the channel's name.
  expect(duration).toBeLessThanOrEqual(6_000);
  onAction?.();
  await later.look();
  expect(opened).toHaveLength(2);
});

it('shows a card for each invitation beside an SOS, however soon one follows another', async () => {
  // Brings back the real toasts, since this is about which of them stand. They need a host that is
  // present, and `said` records nothing from here on.
  vi.mocked(AppNotifications.instance.show).mockRestore();
  onTestFinished(AppNotifications.instance.hostIsPresent());
  onTestFinished(() => AppNotifications.instance.clear());
  const shown = () => AppNotifications.instance.showing.value.map(({ message }) => message);
  channel.sosCalls.next(inDistress.slice(0, 1));
  asksOnto(server, 'amara', 'jonas', '12');
  const watch = await watching();
  expect(shown()).toEqual(['Amara Okafor is asking you to join Valley team']);
  // Puts Amara's card away, so that the next look would bring it back if the watch didn't remember
  // that it was shown.
  AppNotifications.instance.remove(AppNotifications.instance.showing.value[0]?.id ?? -1);
  await watch.look();
  expect(shown()).toEqual([]);
  asksOnto(server, 'priya', 'jonas', '12');
  await watch.look();
  // Having shown one card must not use up the turn of another colleague's invitation.
  expect(shown()).toEqual(['Priya Nair is asking you to join Valley team']);
});

it.each([
  ['no more, once it has had its time', true, []],
  ['once more, where that cut it short', false, ['Amara Okafor is asking you to join Valley team']],
])('shows a card beside an SOS after a press to talk %s', async (_, hasHadItsTime, then) => {
  vi.mocked(AppNotifications.instance.show).mockRestore();
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  channel.sosCalls.next(inDistress.slice(0, 1));
  asksOnto(server, 'amara', 'jonas', '12');
  const watch = await watching();
  // Removed before the microphone opens, it counts as having had its time. Otherwise it still
  // stands when the talk begins and is cut short by it.
  if (hasHadItsTime) toasts.remove(toasts.showing.value[0]?.id ?? expect.fail());
  OnTheAir.instance.hold('a', 'microphoneOpen');
  await watch.look();
  // Empty in both cases while they speak, so the difference can only show after the talk.
  expect(toasts.showing.value).toEqual([]);
  OnTheAir.instance.hold('a', null);
  await watch.look();
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(then);
});

it('shows what a colleague writes before the card of whoever had theirs a moment ago', async () => {
  vi.mocked(AppNotifications.instance.show).mockRestore();
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  // With room for one toast, the others have to queue, and the order in which they follow can be
  // read off one by one.
  onTestFinished(toasts.showAtMost(1));
  onTestFinished(() => toasts.clear());
  const putAway = () => toasts.remove(toasts.showing.value[0]?.id ?? expect.fail());
  const write = (from: string, text: string) =>
    toasts.info(text, { from: `${personCalled(server.organisation, from).id}` });
  // Amara's first line is put away and her second takes the room, so she has had a turn before her
  // card comes.
  write('amara', 'Copy');
  putAway();
  write('amara', 'Copy');
  channel.sosCalls.next(inDistress.slice(0, 1));
  asksOnto(server, 'amara', 'jonas', '12');
  await watching();
  write('priya', 'Avalanche');
  // By arrival, Amara's card would be next. Taking away "Copy" has to bring Priya's "Avalanche"
  // first, and taking that away brings the card.
  const shown = [1, 2].map(() => {
    putAway();
    return toasts.showing.value[0]?.message;
  });
  expect(shown).toEqual(['Avalanche', 'Amara Okafor is asking you to join Valley team']);
});

it('shows a card, and no page, for whoever asks again after two refusals, and for nobody else of their name', async () => {
  const { organisation } = server;
  // Two refusals of Amara, noted by her id and without any invitation behind them.
  for (const _ of [1, 2]) TurnedDown.of(app.visit).note(personCalled(organisation, 'amara').id);
  // Priya now has the same name under another id. If refusals were matched by name, her invitation
  // below would get no page either.
  personCalled(organisation, 'priya').name = 'Amara Okafor';
  asksOnto(server, 'amara', 'jonas', '12');
  await watching();
  expect([said, opened]).toEqual([['Amara Okafor is asking you to join Valley team'], []]);
  // No page follows it, so there has to be time to reach it.
  const [, { duration = 0, priority } = {}] = vi.mocked(AppNotifications.instance.show).mock.lastCall ?? [];
  expect(duration).toBeGreaterThanOrEqual(10_000);
  // No colleague's line waits for that.
  expect(priority).toBe('passing');
  asksOnto(server, 'priya', 'jonas', '11');
  await watching();
  // The one page is Priya's, as Amara's invitation was shown as a card only.
  expect(opened).toHaveLength(1);
});

it('counts a "No thanks" on the notification as a refusal', async () => {
  const watch = await watching();
  for (const _ of [1, 2]) {
    const { id } = asksOnto(server, 'amara', 'jonas', '12');
    // The press is only noted at this point; the look that follows passes it on to the server.
    await notices.takePress(`invite|${id}|12`, 'invite-decline');
    await watch.look();
  }
  const { id } = personCalled(server.organisation, 'amara');
  // Polled, because a refusal is counted only after the server has answered it, which may be later
  // than the look.
  await expect.poll(() => TurnedDown.of(app.visit).isAskingOnAndOn(id)).toBe(true);
});

it('makes way for a colleague who calls for help, and for each further one, and stays there as a card', async () => {
  const { id } = asksOnto(server, 'amara', 'jonas', '12');
  // A page that leaves only when it is asked to and says 'madeWay', so each entry in `opened` is a
  // page that had to go before the next could come.
  const watch = new InvitationWatch(app.visit, app.store, async ({ invitationId }, _, makeWay) => {
    opened.push(invitationId);
    await firstValueFrom(makeWay);
    return 'madeWay';
  });
  await watch.look();
  expect(opened).toEqual([id]);
  // With one caller the first page goes, a card comes, and pressing it opens page 2. With the
  // second caller that page goes too, and its card opens page 3.
  for (const callers of [1, 2]) {
    channel.sosCalls.next(inDistress.slice(0, callers));
    await expect.poll(() => said).toHaveLength(callers);
    vi.mocked(AppNotifications.instance.show).mock.lastCall?.[1]?.onAction?.();
    expect(opened).toHaveLength(callers + 1);
  }
});

it("shows the newer invitation of whoever asks again in place of the one that it has ended, and no one else's", async () => {
  asksOnto(server, 'amara', 'jonas', '12');
  // It doesn't return by itself, so the second page proves that the watch asked the first one to
  // go.
  const watch = new InvitationWatch(app.visit, app.store, async ({ invitationId }, _, makeWay) => {
    opened.push(invitationId);
    await firstValueFrom(makeWay);
    return 'madeWay';
  });
  await watch.look();
  const again = asksOnto(server, 'amara', 'jonas', '12');
  await watch.look();
  // Amara's two invitations have neighbouring ids, the older one first.
  await expect.poll(() => opened).toEqual([again.id - 1, again.id]);
  asksOnto(server, 'priya', 'jonas', '12');
  await watch.look();
  await watch.look();
  // Priya's invitation waits, also over a second look: only the same colleague's newer one may
  // take the place of an open page.
  expect(opened).toHaveLength(2);
});

it('counts the time for which its card has stood', async () => {
  asksOnto(server, 'amara', 'jonas', '12');
  // The SOS makes the invitation come as a card, whose button opens the page later.
  channel.sosCalls.next(inDistress.slice(0, 1));
  const left: number[] = [];
  const watch = new InvitationWatch(app.visit, app.store, async ({ expiresIn }) => {
    left.push(expiresIn);
    return undefined;
  });
  await watch.look();
  onTestFinished(() => void vi.useRealTimers());
  // Without fake timers, this moves only the date, and timeouts go on in real time.
  // `useRealTimers` above sets the date right again after the test.
  vi.setSystemTime(Date.now() + 15_000);
  vi.mocked(AppNotifications.instance.show).mock.lastCall?.[1]?.onAction?.();
  // The page gets what is left and not what the server first said: an invitation of 60 seconds
  // would open with 45.
  expect(left).toEqual([server.organisation.invitationSeconds - 15]);
});

// Each row gives the action, whether the invitation had ended, and then what is expected: its
// status, the channel joined, the pages opened and the toasts. An action of null is a press on the
// notification itself, which opens the page and answers nothing.
it.each([
  ['invite-join', false, 'accepted', '12', [], []],
  ['invite-join', true, 'expired', null, [], ['That invitation has already ended.']],
  ['invite-decline', false, 'declined', null, [], []],
  [null, false, 'pending', null, [1], []],
])('acts on %s pressed before the app ran (too late: %s)', async (action, isLate, ...expected) => {
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  if (isLate) invitation.endsAt = new Date();
  // No watch exists yet, so the press has to be kept until the one below starts.
  await notices.takePress(`invite|${invitation.id}|12`, action);
  await watching();
  expect([invitation.status, joined(), opened, said]).toEqual(expected);
});

it('goes on with a "Join" over which the page was killed, unless it is long ago or they have pressed again', async () => {
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  const { id: invitationId } = invitation;
  const statuses = [];
  // Each round gives the minutes since the last "Join" and what was pressed after it. Ten minutes
  // are too long ago and nine are not, unless a newer press takes its place.
  for (const [minutes, newerPress] of [
    [10, null],
    [9, 'invite-decline'],
    [9, 'invite-open'],
    [9, null],
  ] as const) {
    // Makes the invitation open again after the round before. It lasts an hour, since a round
    // moves the clock by up to 15 minutes and it must not run out meanwhile.
    Object.assign(invitation, { status: 'pending', endsAt: new Date(Date.now() + 3_600_000) });
    onTestFinished(() => void vi.useRealTimers());
    // The first had no answer, and they pressed again.
    for (const later of [5, minutes]) {
      // Noted twice, 5 minutes apart. In the last round the first press is 14 minutes old and the
      // second 9, and it still goes on, so the later press is the one that counts.
      JoinUnderWay.begins(app.visit, { invitationId, channelId: '12' });
      vi.setSystemTime(Date.now() + later * 60_000);
    }
    await app.killThePage();
    if (newerPress) await notices.takePress(`invite|${invitationId}|12`, newerPress);
    await watching();
    // Nor does the page after that.
    if (newerPress) await app.killThePage();
    if (newerPress) await watching();
    statuses.push([invitation.status, joined()]);
  }
  expect(statuses).toEqual([
    ['pending', null],
    ['declined', null],
    ['pending', null],
    ['accepted', '12'],
  ]);
});

/**
 * Plays a "Join" that the server takes while the answer gets lost. The clock moves on by `seconds`
 * as if they had waited that long, so a test that uses this has to restore the real time. It holds
 * for one call: the next `accept` is the real one.
 */
const takesTheJoinWithoutAnAnswer = (invitation: Parameters<typeof settle>[1], seconds = 3) =>
  vi.spyOn(ChannelInvitesService.prototype, 'accept').mockImplementationOnce(async () => {
    settle(server, invitation, 'accepted');
    vi.setSystemTime(Date.now() + seconds * 1000);
    return 'unreachable';
  });

it.each([
  [3, '12'],
  [70, null],
])('goes on with a "Join" that was taken, and whose answer was lost after %i s', async (seconds, id) => {
  // After 3 seconds the join is taken up from what the server says. After 70 it is too late, and
  // they are left where they are, though the server has accepted it.
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  onTestFinished(() => void vi.useRealTimers());
  takesTheJoinWithoutAnAnswer(invitation, seconds);
  await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
  await watching();
  expect([joined(), said]).toEqual([id, ['No answer came. Try again.']]);
});

it.each([
  ['speaks', (isOn: boolean) => OnTheAir.instance.hold('a', isOn ? 'microphoneOpen' : null)],
  ['hears a call for help', (isOn: boolean) => channel.sosCalls.next(isOn ? inDistress : [])],
])('takes nobody off their channel who %s there after the answer to "Join" was lost', async (_, goesOn) => {
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  onTestFinished(() => void vi.useRealTimers());
  takesTheJoinWithoutAnAnswer(invitation);
  await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
  // Begins after the press and before the first look, so it is already going on when the lost join
  // could be taken up.
  goesOn(true);
  onTestFinished(() => goesOn(false));
  await watching();
  expect(joined()).toBeNull();
  goesOn(false);
  // Not only with the next poll: they may have gone elsewhere by then.
  await expect.poll(joined).toBe('12');
});

it.each([
  ['speaks', (isOn: boolean) => OnTheAir.instance.hold('a', isOn ? 'microphoneOpen' : null)],
  ['hears a call for help', (isOn: boolean) => channel.sosCalls.next(isOn ? inDistress : [])],
])('goes on with the "Join" of a page that has closed, once nobody there %s', async (_, goesOn) => {
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  // Keeps what the server said while the invitation was still open, to be handed out later as an
  // answer that is out of date.
  const asItWas = await new ChannelInvitesService().incomingOrUnreachable();
  onTestFinished(() => void vi.useRealTimers());
  const watch = new InvitationWatch(app.visit, app.store, async (invite, isSettled, makeWay) => {
    const theirs = new TheirJoin(app.visit, invite, invite.channelName);
    // What counts is when they pressed.
    vi.setSystemTime(Date.now() + 70_000);
    takesTheJoinWithoutAnAnswer(invitation);
    await theirs.begin();
    expect(await theirs.tell()).toBe('unreachable');
    // Stays open after the lost answer and then hands over its `TheirJoin`, as the real page does
    // when it is closed from outside.
    await firstValueFrom(merge(isSettled, makeWay));
    return theirs;
  });
  watch.start(NEVER);
  await watch.look();
  await expect.poll(() => invitation.status).toBe('accepted');
  onTestFinished(() => goesOn(false));
  // On a slow line, they may read only now how it stood before.
  vi.spyOn(ChannelInvitesService.prototype, 'incomingOrUnreachable').mockImplementationOnce(async () => {
    // The talk or the SOS begins while the request is on its way, so what held when the look
    // started no longer holds when it goes on.
    goesOn(true);
    await new Promise((resolve) => setTimeout(resolve));
    return asItWas;
  });
  await watch.look();
  // The first look still read the invitation as open. This one asks the server and learns that it
  // was accepted.
  await watch.look();
  expect(joined()).toBeNull();
  goesOn(false);
  await expect.poll(joined).toBe('12');
});

it.each([
  ['is lost', ['No answer came. Try again.']],
  ['comes late', []],
])(
  'takes nobody off a channel that they have chosen since their "Join", whose answer %s',
  async (how, words) => {
    const invitation = asksOnto(server, 'amara', 'jonas', '12');
    const watch = await watching();
    const keptForTheNextPage: unknown[] = [];
    vi.spyOn(ChannelInvitesService.prototype, 'accept').mockImplementationOnce(async (id) => {
      // They choose another channel while the server is being told, which is after the "Join" was
      // sent and before its answer is known.
      channel.goTo('11', 'Gate');
      // Read straight after the choice: a join still kept here would be taken up by the next page
      // and take them off the channel they chose.
      keptForTheNextPage.push(...Unfinished.of(app.visit).all('unfinished_join'));
      // The mock holds for one call only, so this reaches the real `accept` and the server does
      // take the join.
      const answer = await new ChannelInvitesService().accept(id);
      return how === 'is lost' ? 'unreachable' : answer;
    });
    await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
    await watch.look();
    await watch.look();
    // The colleague was told that they come, so the status stays 'accepted' in both cases, but no
    // join is pending.
    expect([invitation.status, joined(), said]).toEqual(['accepted', null, words]);
    expect(keptForTheNextPage).toEqual([]);
  },
);

it('offers an invitation again to whoever chose a channel before their "Join" had its turn', async () => {
  const watch = await watching();
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  const accept = vi.spyOn(ChannelInvitesService.prototype, 'accept');
  // Taken from the prototype before it is spied on, so that the mock below can still ask the
  // server.
  const { incomingOrUnreachable } = ChannelInvitesService.prototype;
  // Press and choice both fall into the time in which the watch reads the invitations, so the join
  // is already outdated when its turn comes.
  vi.spyOn(ChannelInvitesService.prototype, 'incomingOrUnreachable').mockImplementationOnce(async () => {
    await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
    channel.goTo('11', 'Gate');
    return incomingOrUnreachable.call(new ChannelInvitesService());
  });
  await watch.look();
  await watch.look();
  // No `accept` went out, so the invitation is still open and can be offered on its page.
  expect([accept.mock.calls, joined(), opened]).toEqual([[], null, [invitation.id]]);
});

it('asks only once whether the call may end, also when the answer to the "Join" was lost', async () => {
  ActiveCallGuard.instance.connected('7');
  onTestFinished(() => ActiveCallGuard.instance.reset());
  const hangUp = vi.spyOn(OngoingCall.instance, 'hangUp').mockResolvedValue();
  const ask = vi.spyOn(question, 'answer');
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  onTestFinished(() => void vi.useRealTimers());
  takesTheJoinWithoutAnAnswer(invitation);
  await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
  await watching();
  // The second try, after the lost answer, has to rely on the consent given for the first. Nobody
  // has hung up yet: the call ends only with `endTheCall`.
  expect([joined(), ask.mock.calls.length, hangUp.mock.calls.length]).toEqual(['12', 1, 0]);
  pendingChannelJoin.value?.endTheCall?.();
  expect(hangUp).toHaveBeenCalledOnce();
});

it('joins nobody who calls for help, and offers the invitation again afterwards', async () => {
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
  // Comes after the press, so the "Join" was possible when it was made and is stopped only when it
  // is acted on.
  channel.ownSos.next({ kind: 'live' });
  const watch = await watching();
  // No page either while the SOS is on: it would only offer what they can't do now.
  expect([invitation.status, opened, said]).toEqual([
    'pending',
    [],
    ['Your SOS is on. End it before you join another channel.'],
  ]);
  channel.ownSos.next({ kind: 'none' });
  await watch.look();
  expect(opened).toEqual([invitation.id]);
});

it('tells no colleague that somebody joins whose way onto channels is closed', async () => {
  // Changed in the app's store and not on the server, so it is the app that has to stop the join
  // before it is told.
  await AppPermissions.store(app.store, { channel_join: false });
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
  await watching();
  // The page still opens, since they can at least say no there.
  expect([invitation.status, opened, said]).toEqual([
    'pending',
    [invitation.id],
    ['You cannot join a channel. Ask your manager if you need to.'],
  ]);
});

it('asks whoever is on a call before it tells the server that they join', async () => {
  const guard = ActiveCallGuard.instance;
  guard.connected('7');
  onTestFinished(() => guard.reset());
  const hangUp = vi.spyOn(OngoingCall.instance, 'hangUp').mockResolvedValue();
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  // Hidden during the first look, so that no page opens and the press on the notification is what
  // counts.
  appLifecycle.next('hidden');
  const watch = await watching();
  appLifecycle.next('resumed');
  // Refusing comes first because it leaves the invitation pending, which the second round needs.
  for (const theyAgree of [false, true]) {
    const ask = vi.spyOn(question, 'answer').mockImplementation(async () => {
      // Checked inside the question, at the moment it is asked: the server must know nothing yet,
      // and the call must still be on.
      expect([invitation.status, hangUp.mock.calls.length]).toEqual(['pending', 0]);
      return theyAgree;
    });
    await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
    await watch.look();
    expect(ask).toHaveBeenCalledExactlyOnceWith('Valley team');
    // Removes the spy, so that the next round counts its one question from zero.
    ask.mockRestore();
    expect([invitation.status, joined()]).toEqual(theyAgree ? ['accepted', '12'] : ['pending', null]);
    // Not before the channel is found.
    expect(hangUp).not.toHaveBeenCalled();
  }
});

// Two ways of choosing something else while the question stands: going to a channel, or starting a
// "Join" on the other invitation.
it.each<[string, (invitationId: number) => unknown]>([
  ['a channel', () => channel.goTo('11', 'Gate')],
  ['that', (invitationId) => JoinUnderWay.begins(app.visit, { invitationId, channelId: '11' })],
])(
  'shows what others ask while nobody answers whether the call may end, which ends for %s',
  async (_, choose) => {
    const guard = ActiveCallGuard.instance;
    guard.connected('7');
    onTestFinished(() => guard.reset());
    const accept = vi.spyOn(ChannelInvitesService.prototype, 'accept');
    let answer = (_theyAgree: boolean) => {};
    // The promise runs its function at once, so `answer` is the real `resolve` from here on, and
    // the question stays open until the test calls it.
    vi.spyOn(question, 'answer').mockReturnValue(new Promise((resolve) => (answer = resolve)));
    const first = asksOnto(server, 'amara', 'jonas', '12');
    await notices.takePress(`invite|${first.id}|12`, 'invite-join');
    const watch = await watching();
    // Its own page would open over the question.
    expect(opened).toEqual([]);
    const next = asksOnto(server, 'priya', 'jonas', '11');
    await watch.look();
    // Only Amara's invitation is held back by the question; Priya's gets its page in spite of it.
    expect(opened).toEqual([next.id]);
    choose(next.id);
    // Once the call is over, the question answers itself.
    answer(true);
    await watch.look();
    // The late yes comes to nothing: they have chosen since, so Amara isn't told of a join and no
    // channel is pending.
    expect([accept.mock.calls, joined()]).toEqual([[], null]);
  },
);

it('offers an invitation again to whoever would rather stay on their call', async () => {
  const guard = ActiveCallGuard.instance;
  guard.connected('7');
  onTestFinished(() => guard.reset());
  vi.spyOn(question, 'answer').mockResolvedValue(false);
  const { id } = asksOnto(server, 'amara', 'jonas', '12');
  await notices.takePress(`invite|${id}|12`, 'invite-join');
  await watching();
  // Polled, as the page can open only after the question has been answered, which the first look
  // may not wait for.
  await expect.poll(() => opened).toEqual([id]);
});

it('does not answer for one account what was pressed for another', async () => {
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  await notices.takePress(`invite|${invitation.id}|12`, 'invite-join');
  // Has to drop the waiting press too, or the watch below would accept the invitation in the name
  // of whoever uses the app next.
  await forgetInvitations(app.store);
  await watching();
  expect(invitation.status).toBe('pending');
});

it('keeps a "Join" that is pressed while the server is still being told of an earlier "No thanks"', async () => {
  const invitation = asksOnto(server, 'amara', 'jonas', '12');
  const { id } = invitation;
  const pressed = (invitationId: number, action: string) =>
    notices.takePress(`invite|${invitationId}|12`, action, app.store);
  await pressed(id, 'invite-decline');
  const no = InvitePress.waiting(app.store) ?? expect.fail();
  // Left running on purpose, so that the next press falls between the sending of the refusal and
  // its end.
  const telling = InvitePress.decline(no, new ChannelInvitesService(), app.store);
  await pressed(id + 1, 'invite-join');
  await telling;
  expect(invitation.status).toBe('declined');
  // When the refusal is done it may clear only its own press. Clearing whatever is waiting would
  // lose the newer "Join".
  expect(InvitePress.waiting(app.store)).toMatchObject({ action: 'invite-join', invitationId: id + 1 });
});
