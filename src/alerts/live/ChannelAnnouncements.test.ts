/*
 * Feeds channel events by hand into `ChannelAnnouncements` and checks which words it tells of
 * people who come and go, raised hands and invitations. `start` joins the subjects of
 * `SessionEvents` to a session without a socket, so a test plays the service by calling `next`.
 * Two views of the outcome matter: `told` keeps every text ever handed to `show`, while `cards`
 * reads what is on screen now and so also notices what was taken back. The clock is fake and
 * stands still unless a test moves it, mostly by 121 seconds to get past the two minutes in which
 * the same news isn't repeated.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { Participant } from '../../channel/records/Participant.ts';
import { SessionEvents } from '../../channel/session/SessionEvents.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChannelAnnouncements } from './ChannelAnnouncements.ts';

/**
 * In `areHere` the names also serve as socket ids. `Me` has to agree with the account and the
 * session's `socketId` set in `start`, or the person would be taken for a colleague.
 */
const ids = { Me: 1, Ada: 2, Bo: 3 };

async function start() {
  vi.useFakeTimers();
  const store = await memoryPrefs();
  // The account has to be known before the first event, since whose news it is depends on this id.
  await MyAccount.instance.heard(store, { user_id: ids.Me });
  // The spy calls through, so cards really appear and `cards` can read them.
  const toasts = vi.spyOn(AppNotifications.instance, 'show');
  // In a spread the later one wins, so the working subjects of `SessionEvents` replace any fields
  // of the same name. A test can change `socketId` or `colleaguesSos` on this object afterwards.
  const session = { ...noSocketRepository, ...new SessionEvents(), socketId: 'Me' };
  const announcements = new ChannelAnnouncements(store);
  announcements.follow(session);
  return {
    store,
    session,
    announcements,
    told: () => toasts.mock.calls.map(([text]) => text),
    /** What stands on the screen. */
    cards() {
      // The set-up happens on the first call, and the function returned only reads. Call `cards`
      // once, before the events whose cards matter.
      onTestFinished(AppNotifications.instance.hostIsPresent());
      onTestFinished(() => AppNotifications.instance.clear());
      return () => AppNotifications.instance.showing.value.map(({ message }) => message);
    },
    // Sends the whole roster, not a change to it: whoever is missing from `names` has gone.
    areHere: (...names: (keyof typeof ids)[]) =>
      session.participantsUpdates.next(
        names.flatMap((name) => Participant.fromJson({ name, socket_id: name, user_id: ids[name] }) ?? []),
      ),
  };
}
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The id stays 7 unless `more` replaces it, so several calls with different statuses are moves of
 * one invitation.
 */
const bosInvitation = (status: string, more = {}) => ({
  invitation_id: 7,
  inviter_id: ids.Ada,
  inviter_name: 'Ada',
  invitee_id: ids.Bo,
  invitee_name: 'Bo',
  status,
  ...more,
});

it('tells who comes and goes once in two minutes, and nothing of those found at a join', async () => {
  const { session, areHere, told } = await start();
  areHere('Me', 'Ada');
  // The next roster is a new starting point, so Ada's absence from it is not told as leaving.
  session.marksForgotten.next();
  areHere('Me');
  session.joinedRoom.next();
  areHere('Me', 'Bo');
  areHere('Me');
  // No time has passed on the fake clock, so Bo's second arrival repeats old news and stays
  // silent.
  areHere('Me', 'Bo');
  expect(told()).toEqual(['Bo joined the channel', 'Bo left the channel']);
  // One second past the two minutes, his leaving is news again and makes the third text.
  vi.advanceTimersByTime(121_000);
  areHere('Me');
  expect(told()).toHaveLength(3);
});

it('says nothing of the other devices of this person, whom the service names among the others', async () => {
  const { session, areHere, told } = await start();
  // `Me` now arrives over another socket than the session's, with the same user id. Only that id
  // shows that it is the same person.
  session.socketId = 'this device';
  const presence = vi.spyOn(AudioPlayerHelper, 'playChannelPresence');
  const bloc = new ParticipantsBloc(session);
  areHere('Ada');
  // Drops any sound played for the first roster, so that the check covers only what the other
  // device does.
  presence.mockClear();
  areHere('Ada', 'Me');
  const participants = bloc.state.value.participants;
  const message = { room: '1', name: 'Me', socketId: 'Me', status: true };
  session.handStatusEvents.next({ message, participants });
  areHere('Ada');
  expect([told(), presence.mock.calls]).toEqual([[], []]);
});

it('says of nobody who calls for help that they left or joined: their line has broken, and is back', async () => {
  const { session, areHere, told } = await start();
  areHere('Me', 'Ada', 'Bo');
  const call = { room: '1', name: 'Bo', socketId: 'Bo', userId: ids.Bo, latitude: null, longitude: null };
  // Set before the roster without him, since his call has to be known when he goes missing. Ada
  // disappears in the same update and is told of, which shows that the update itself was not
  // ignored.
  session.colleaguesSos = [call];
  areHere('Me');
  expect(told()).toEqual(['Ada left the channel']);
  areHere('Me', 'Bo');
  expect(told()).toEqual(['Ada left the channel']);
});

/** Bo, as often as he is there. */
const boOver = (...socketIds: string[]) =>
  socketIds.flatMap((socket_id) => Participant.fromJson({ name: 'Bo', socket_id, user_id: ids.Bo }) ?? []);

it('tells nothing of somebody whose network changes', async () => {
  const { session, told } = await start();
  const are = (...socketIds: string[]) => session.participantsUpdates.next(boOver(...socketIds));
  are('over Wi-Fi');
  // For a moment Bo is there twice, then only over the new socket. He has left only once no socket
  // of his remains, as in the empty roster further down.
  are('over Wi-Fi', 'over the mobile network');
  are('over the mobile network');
  expect(told()).toEqual([]);
  are();
  expect(told()).toEqual(['Bo left the channel']);
});

it("tells of colleagues' raised hands only", async () => {
  const { session, told } = await start();
  for (const [name, status] of [
    ['Me', true],
    ['Ada', false],
    ['Bo', true],
  ] as const) {
    // The roster is empty here, so whose hand it is has to come from the message alone. Ada's
    // `false` is a hand going down, which is no news.
    session.handStatusEvents.next({ message: { room: '1', name, socketId: name, status }, participants: [] });
  }
  expect(told()).toEqual(['Bo raised their hand']);
});

it('makes way for what is written to the person alone, whatever happens on the channel', async () => {
  const { announcements, session, cards } = await start();
  const shown = cards();
  // With room for a single card, a second one shows only if the first gives way.
  onTestFinished(AppNotifications.instance.showAtMost(1));
  const message = { room: '1', name: 'Bo', socketId: 'Bo', status: true };
  for (const happens of [
    () => session.handStatusEvents.next({ message, participants: [] }),
    () => announcements.invitationMoved(bosInvitation('pending')),
  ]) {
    AppNotifications.instance.clear();
    happens();
    expect(shown()).toHaveLength(1);
    AppNotifications.instance.info('Ada sent you a message.');
    expect(shown()).toEqual(['Ada sent you a message.']);
  }

  AppNotifications.instance.clear();
  // A refusal has to yield even to a card of low priority, whereas the news in the loop was tried
  // against an `info` with no priority given.
  announcements.invitationMoved(bosInvitation('declined'));
  expect(shown()).toHaveLength(1);
  AppNotifications.instance.info('Ada: Ambulance at gate 3', { priority: 'low' });
  expect(shown()).toEqual(['Ada: Ambulance at gate 3']);
});

it('tells of many hands on one card, which makes way for what is written to the channel, and sounds for each', async () => {
  const { session, cards } = await start();
  const shown = cards();
  const sounds = vi.spyOn(AudioPlayerHelper, 'playHandRaised');
  for (const name of ['Ada', 'Bo', 'Cleo']) {
    const message = { room: '1', name, socketId: name, status: true };
    session.handStatusEvents.next({ message, participants: [] });
  }
  // One card with the latest name, yet three sounds: replacing the words must not swallow the cue
  // for each hand.
  expect([shown(), sounds.mock.calls.length]).toEqual([['Cleo raised their hand'], 3]);
  onTestFinished(AppNotifications.instance.showAtMost(1));
  AppNotifications.instance.info('Ada: Ambulance at gate 3', { priority: 'low' });
  expect(shown()).toEqual(['Ada: Ambulance at gate 3']);
  // Whoever goes to another channel meanwhile would take it for one there.
  session.rosterForgotten.next();
  AppNotifications.instance.takeBack('Ada: Ambulance at gate 3');
  expect(shown()).toEqual([]);
});

it('says "Guest" beside the name of one who raises a hand', async () => {
  const { session, told } = await start();
  DirectoryNames.instance.rememberAll([{ id: ids.Bo, name: 'Bo', handle: '', role: 'Guest' }]);
  // The directory is shared by all tests, and a role left in it would add "(Guest)" to Bo's name
  // in later ones.
  onTestFinished(() => DirectoryNames.instance.clear());
  const participants = [Participant.fromJson({ name: 'Bo', socket_id: 'Bo', user_id: ids.Bo }) ?? []].flat();
  const message = { room: '1', name: 'Bo', socketId: 'Bo', status: true };
  session.handStatusEvents.next({ message, participants });
  expect(told()).toEqual(['Bo (Guest) raised their hand']);
});

// Each row gives the status, the fields that differ and the texts expected. U+3164 draws nothing
// but is not whitespace to `trim`, so such a name needs a check of its own to become "Someone".
// The person's own id comes once as a string, and must still be recognised as theirs.
it.each<[string, object, string[]]>([
  ['pending', {}, ['Ada asked Bo to join']],
  ['pending', { inviter_name: ' ' }, ['Bo has been asked to join']],
  ['pending', { invitee_name: '\u3164' }, ['Ada asked Someone to join']],
  ['declined', {}, ['Bo said no to the invitation']],
  ['expired', {}, ["Bo didn't answer. They can be asked again."]],
  ['cancelled', {}, []],
  ['declined', { invitee_name: '' }, []],
  ['declined', { inviter_id: String(ids.Me) }, []],
  ['pending', { invitee_id: ids.Me }, []],
])(
  'tells of an invitation that is %s with %j once, also over a new start',
  async (status, more, expected) => {
    const { store, announcements, told } = await start();
    announcements.invitationMoved(bosInvitation(status, more));
    // A second instance on the same store stands for a new start. What has been told must
    // therefore be kept in the store and not in the object.
    new ChannelAnnouncements(store).invitationMoved(bosInvitation(status, more));
    expect(told()).toEqual(expected);
  },
);

it('says "Guest" also of one who comes by an invitation', async () => {
  const { announcements, areHere, told } = await start();
  DirectoryNames.instance.rememberAll([{ id: ids.Bo, name: 'Bo', handle: '', role: 'Guest' }]);
  onTestFinished(() => DirectoryNames.instance.clear());
  // The first roster tells nothing, so Bo has to be missing from it for his arrival to count.
  areHere('Me');
  announcements.invitationMoved(bosInvitation('accepted'));
  areHere('Me', 'Bo');
  expect(told()).toEqual(['Bo (Guest) joined the channel']);
});

it('makes one piece of news of accepting and appearing, and none of asking whom one has asked', async () => {
  const { announcements, areHere, told } = await start();
  areHere('Me');
  // Ada invites Bo in what follows, but this person has asked him too, so her pending invitation
  // is not told.
  announcements.asked(ids.Bo);
  announcements.invitationMoved(bosInvitation('pending'));
  announcements.invitationMoved(bosInvitation('accepted'));
  areHere('Me', 'Bo');
  expect(told()).toEqual(['Bo joined the channel']);
});

it('leaves it to the invitation watch to say that somebody came whom the person asked', async () => {
  const { announcements, areHere, told } = await start();
  areHere('Me');
  // Here the person is the inviter, and that silences Bo's appearance in the roster as well, not
  // only the acceptance.
  announcements.invitationMoved(bosInvitation('accepted', { inviter_id: ids.Me }));
  areHere('Me', 'Bo');
  expect(told()).toEqual([]);
});

it('takes back what it said of somebody as soon as they move again, also where nothing is said of that', async () => {
  const { session, announcements, areHere, cards } = await start();
  const shown = cards();
  areHere('Me', 'Bo');
  areHere('Me');
  expect(shown()).toEqual(['Bo left the channel']);
  areHere('Me', 'Bo');
  expect(shown()).toEqual(['Bo joined the channel']);
  // Bo's leaving was told moments ago and isn't repeated, but the card saying that he joined is
  // now wrong and has to go all the same.
  areHere('Me');
  expect(shown()).toEqual([]);

  vi.advanceTimersByTime(121_000);
  areHere('Me', 'Bo');
  areHere('Me');
  expect(shown()).toEqual(['Bo left the channel']);
  // This person's own connection breaks, and he is back before it is.
  session.marksForgotten.next();
  // As the first roster after the marks are forgotten, it tells nothing, yet it has to be compared
  // with the cards that stand: "Bo left" is no longer true.
  areHere('Me', 'Bo');
  expect(shown()).toEqual([]);
  areHere('Me', 'Bo', 'Ada');
  expect(shown()).toEqual(['Ada joined the channel']);
  session.marksForgotten.next();
  // The same the other way round: Ada joined before the break and is missing after it, so her card
  // goes without any word that she left.
  areHere('Me', 'Bo');
  expect(shown()).toEqual([]);

  vi.advanceTimersByTime(121_000);
  areHere('Me');
  // Bo isn't in the roster yet. Accepting is enough to take back the card that says he left.
  announcements.invitationMoved(bosInvitation('accepted', { inviter_id: ids.Me }));
  expect(shown()).toEqual([]);

  vi.advanceTimersByTime(121_000);
  // Id 8 makes this another invitation than the one accepted above.
  announcements.invitationMoved(bosInvitation('accepted', { invitation_id: 8 }));
  areHere('Me', 'Bo');
  expect(shown()).toEqual(['Bo joined the channel']);
  areHere('Me', 'Bo', 'Ada');
  // Clears the cards of both Bo and Ada, as they speak of a roster that no longer holds.
  session.rosterForgotten.next();
  expect(shown()).toEqual([]);
});

it('says "Guest" of a newcomer as soon as the directory does, on the same card', async () => {
  const { areHere, cards } = await start();
  const shown = cards();
  areHere('Me');
  areHere('Me', 'Bo');
  expect(shown()).toEqual(['Bo joined the channel']);
  DirectoryNames.instance.rememberAll([{ id: ids.Bo, name: 'Bo', handle: '', role: 'Guest' }]);
  onTestFinished(() => DirectoryNames.instance.clear());
  expect(shown()).toEqual(['Bo (Guest) joined the channel']);
  // A count of 1 means that the words were changed on the standing card. Showing it again would
  // have counted as a repeat.
  expect(AppNotifications.instance.showing.value[0]?.repeatCount.value).toBe(1);
});

it('tells of a hand that somebody raises on another device, once the first has left', async () => {
  const { session, told } = await start();
  const handUp = (socketId: string) => {
    const message = { room: '1', name: 'Bo', socketId, status: true };
    session.handStatusEvents.next({ message, participants: boOver(socketId) });
  };
  session.participantsUpdates.next(boOver('phone', 'computer'));
  handUp('phone');
  // The phone goes while its hand is still up. That hand must not count for the computer, although
  // both belong to the same user.
  session.participantsUpdates.next(boOver('computer'));
  vi.advanceTimersByTime(121_000);
  handUp('computer');
  expect(told()).toEqual(Array(2).fill('Bo raised their hand'));
});

it('tells of a hand once, over breaks of either connection, and again once it was down', async () => {
  const { session, areHere, told } = await start();
  const hand = (status: boolean) => {
    const participants = Participant.fromJson({ name: 'Bo', socket_id: 'Bo', user_id: ids.Bo }) ?? [];
    const message = { room: '1', name: 'Bo', socketId: 'Bo', status };
    session.handStatusEvents.next({ message, participants: [participants].flat() });
  };
  // Joins and departures land in `told` too, so only the words about the hand are counted.
  const times = () => told().filter((words) => words === 'Bo raised their hand').length;
  areHere('Me', 'Bo');
  hand(true);
  // First this person's connection breaks, then Bo's. The service reports the raised hand anew
  // after each, and all three reports are one piece of news.
  session.marksForgotten.next();
  areHere('Me', 'Bo');
  hand(true);
  areHere('Me');
  areHere('Me', 'Bo');
  hand(true);
  expect(times()).toBe(1);
  // Putting the hand down ends that piece of news, so raising it again is told at once, with no
  // wait for two minutes.
  hand(false);
  hand(true);
  expect(times()).toBe(2);
  areHere('Me');
  // No lowered hand is reported this time. Bo stays away for more than two minutes, unlike the
  // short break above, and so his hand counts as a new one.
  vi.advanceTimersByTime(121_000);
  areHere('Me', 'Bo');
  hand(true);
  expect(times()).toBe(3);
});
