/*
 * Runs the members service against a practice server and checks what the app then knows of its
 * people: names, ranks, pictures, who is on the channel, and the pages of a long branch. Each test
 * gets a new server, device and service, and `signIn` opens an account on them. Most tests then
 * hold, spoil or count the answers to '/members' and read `lastDirectory`. That directory, the
 * names and the pictures belong to the whole app and not to one test, so the visit is ended after
 * each.
 */
import { Subject, Subscription } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../host/files/imagesInTest.fixture.ts';
import { newDeviceOn } from '../../server/account/newDeviceOn.fixture.ts';
import { personCalled } from '../../server/organisation/people.ts';
import { PracticeServer } from '../../server/PracticeServer.ts';
import { addVolunteers } from '../../server/people/verbs.fixture.ts';
import { guestJoins } from '../../server/voice/guestJoins.fixture.ts';
import { MemberInTest } from '../../server/voice/MemberInTest.fixture.ts';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { PersonPictureStore } from '../account/pictures/PersonPictureStore.ts';
import { MyAccount } from '../account/profile/MyAccount.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { noCallsOnAChannel } from '../calls/noCallsOnAChannel.ts';
import { KnownRanks } from '../channel/KnownRanks.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { Participant } from '../channel/records/Participant.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { GroupChats } from '../chat/GroupChats.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { getIt } from '../services.ts';
import { CustomerMembersService, MembersMenuClosed } from './CustomerMembersService.ts';
import { lastDirectory } from './lastDirectory.ts';
import { people } from './start.ts';

let server: PracticeServer;
let device: Awaited<ReturnType<typeof newDeviceOn>>;
let service: CustomerMembersService;
let live: LiveStateService;
let channel: typeof noSocketRepository & { participants: readonly Participant[] };

const names = DirectoryNames.instance;
/**
 * A function, since the server is another one in each test and the list grows as requests come.
 */
const asked = () => server.requestsTo('/members').map(({ body }) => body);
const branch = () => lastDirectory.value?.branch.map(({ id }) => id) ?? [];

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  // With port 0 the system picks a free one, so runs side by side don't collide.
  server = await PracticeServer.start({ port: 0 });
  device = await newDeviceOn(server);
  service = new CustomerMembersService(device.store);
  live = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => live);
  // A copy, because `come` writes `participants` on it. It is a shallow one: the streams are still
  // those of the fixture.
  channel = { ...noSocketRepository };
  getIt.lazySingleton(SocketRepository, () => channel);
});
afterEach(async () => {
  // Before the server is stopped: whatever waits on a timer there would never end under fake ones.
  vi.useRealTimers();
  vi.restoreAllMocks();
  AccountVisit.current.value?.end();
  AccountVisit.current.next(null);
  await server.stop();
});

/** Ends when the fetch that an account begins with has ended. */
async function signIn(loginIdentifier: string) {
  const { store, repository } = device;
  await repository.login({
    loginIdentifier,
    password: 'clearskies',
    panelCode: 'TARNFELL',
    connectionCode: '',
  });
  const visit = new AccountVisit({
    scopeId: CustomerAccountScope.activeScopeId(store) ?? '',
    accountId: '',
    serverId: '',
  });
  AccountVisit.current.next(visit);
  const shell = { store, running: new Subscription(), attempt: async () => {} };
  // The steps of an account's start are called by hand here. The directory's step is awaited, the
  // names' step isn't.
  people.accountCame?.names?.(visit, shell);
  await people.accountSettled?.directory?.(visit, shell);
  // Joins the request that the start has already sent, so signing in costs one request, as the
  // first test counts. A failure is swallowed, because one test signs in somebody whose menu is
  // closed.
  await service.fetch().catch(() => {});
  return visit;
}

/**
 * Keeps the server's next answer back until `release`. Await `arrived` before asking anything
 * else, or another request may be the one that is held.
 */
function holdTheNextAnswer() {
  const release = new Subject<void>();
  // Counted before the request is sent, so that `arrived` waits for exactly one more.
  const before = asked().length;
  server.disturb('/members', { after: new Promise((resolve) => release.subscribe(resolve)) });
  return {
    arrived: () => vi.waitFor(() => expect(asked().length).toBe(before + 1)),
    release: () => release.next(),
  };
}

it('teaches the app its people in one shared request, and lists a channel only while on it', async () => {
  personCalled(server.organisation, 'jonas').profile.acceptsCallsOnChannel = false;
  const visit = await signIn('amara');
  // One request in all, although `signIn` asks twice.
  expect(asked()).toEqual([expect.objectContaining({ page: 1, per_page: 50 })]);
  expect([...noCallsOnAChannel(visit)]).toEqual([2]);
  expect([names.nameOf(3), names.handleOf(3), KnownRanks.instance.teamRankOf(3)]).toEqual([
    'Mei Chen',
    'mei',
    9,
  ]);
  expect(MyAccount.instance.standing.value).toMatchObject({
    handle: 'amara',
    rank: 8,
    team: 'Valley',
    teamRank: 5,
  });
  expect(lastDirectory.value?.team.map(({ handle }) => handle)).toEqual(['amara', 'jonas']);
  // Of another branch, and not yet let in.
  expect([names.label(9, ' Sofia '), names.label(12, ' ')]).toEqual(['Sofia', 'Someone']);

  await MemberInTest.join(server, 'jonas');
  // The id of an active channel alone doesn't put anybody on it: the list stays empty until
  // `room_name` is set too.
  await device.store.setStringValue('active_channel_id', '12');
  expect((await service.fetch())?.channel).toEqual([]);
  await device.store.setStringValue('room_name', '11');
  expect((await service.fetch())?.channel).toMatchObject([{ id: 2, self: false }]);
});

/** Asks once more, of a server that answers with these lists. */
function hear(lists: object): Promise<unknown> {
  server.disturb('/members', { body: { ok: true, data: lists } });
  return service.fetch();
}

// The rank within the branch stays at 8: only the one in the team is taken for none.
it('takes rank 0 for no team', async () => {
  await signIn('amara');
  await hear({ team: [{ id: 1, name: 'Amara', self: true, rank: 8, team_rank: 0 }] });
  expect(MyAccount.instance.standing.value).toMatchObject({ rank: 8, isOnATeam: false, teamRank: 0 });
});

it('fetches no face anew whose lists differ on whether it is shown', async () => {
  await signIn('amara');
  const pictures = PersonPictureStore.instance;
  const one = { id: 2, name: 'Jonas' };
  const stamps = [];
  // The branch shows the face and the team doesn't. The channel is empty, then agrees with the
  // branch, then says nothing of it.
  for (const channel of [[], [{ ...one, has_avatar: true }], [one]]) {
    const lists = { branch: [{ ...one, has_avatar: true }], team: [{ ...one, has_avatar: false }], channel };
    await hear(lists);
    // Read after the first hearing, which may well move the stamp. Only the second, with the very
    // same lists, must leave it alone.
    const before = pictures.stampFor(2);
    await hear(lists);
    stamps.push(pictures.stampFor(2) - before);
  }
  expect(stamps).toEqual([0, 0, 0]);
});

it('drops the picture of a colleague who now shows it to nobody', async () => {
  const jonas = personCalled(server.organisation, 'jonas');
  jonas.profile.preset = 'dusk';
  await signIn('amara');
  const pictures = PersonPictureStore.instance;
  const address = `${server.origin}/api/customer/v1/profile/avatar/${jonas.id}?v=0`;
  await pictures.read(address);
  // A refresh while the picture is still shown must keep it. Otherwise its absence at the end
  // would prove nothing about the privacy setting.
  await service.fetch();
  expect(pictures.keptAt(address)).not.toBeNull();
  jonas.avatarPrivacy = 'none';
  await service.fetch();
  expect(pictures.keptAt(address)).toBeNull();
});

it('pages a branch of 2,000 without a gap or a double, and searches what is not paged in', async () => {
  // With the ten who are there already this makes the 2,000 counted at the end.
  addVolunteers(server.organisation, 1990);
  await signIn('amara');
  // Found although only the first 50 are paged in; spaces around the words and capitals don't
  // matter.
  expect((await service.findPeople(' volunteer 1989 '))?.map(({ name }) => name)).toEqual(['Volunteer 1989']);
  // Typed without the accent, it still finds Zieliński.
  expect((await service.findPeople('zielinski'))?.map(({ id }) => id)).toEqual([6]);
  // Null means that no search was made, which differs from an empty list of finds.
  expect(await service.findPeople(' ')).toBeNull();
  expect(branch()).toHaveLength(50);

  // Two calls at once bring one page: 50 become 100, not 150, and the refresh after them keeps
  // both pages.
  await Promise.all([service.loadMore(), service.loadMore()]);
  expect((await service.fetch())?.branch).toHaveLength(100);
  while (branch().length < 300) await service.loadMore();

  // A refresh cuts the list back to 200 while the seventh page is on its way.
  const held = holdTheNextAnswer();
  const seventh = service.loadMore();
  await held.arrived();
  await service.fetch();
  held.release();
  // The page counts as loaded even though the list under it was cut meanwhile.
  expect(await seventh).toBe(true);

  while (lastDirectory.value?.paging?.more) await service.loadMore();
  // The length shows a gap and the set a double; either alone could miss the other.
  expect([branch().length, new Set(branch()).size, lastDirectory.value?.paging?.total]).toEqual([
    2000, 2000, 2000,
  ]);
});

it('keeps the last directory over failures, and tells a closed menu from them', async () => {
  await signIn('amara');
  const before = lastDirectory.value;
  for (const failure of [
    { status: 502 },
    { drop: true },
    { status: 200, body: { ok: false, data: {} } },
    // A gateway in the server's place says nothing of the menu.
    { status: 403, body: { message: 'Forbidden' } },
  ] as const) {
    server.disturb('/members', failure);
    // Each of these gives null and doesn't throw, so a caller can go on with what it has.
    expect(await service.fetch()).toBeNull();
  }
  const { permissions } = personCalled(server.organisation, 'amara');
  permissions.users_tab = false;
  // This refusal comes from the server itself, and it alone is thrown.
  await expect(service.fetch()).rejects.toBeInstanceOf(MembersMenuClosed);
  expect(await service.findPeople('mei')).toBeNull();
  // The very same object: neither the failures nor the closed menu put another in its place.
  expect(lastDirectory.value).toBe(before);

  // With only the branch closed the fetch succeeds and the team still comes, but there is nobody
  // to search.
  Object.assign(permissions, { users_tab: true, users_branch: false });
  expect(await service.fetch()).toMatchObject({ branchScope: false, branch: [], teamScope: true });
  expect(await service.findPeople('mei')).toBeNull();
});

it("skips an unreadable entry, prefers the channel's, and keeps a name over a blank one", async () => {
  await signIn('amara');
  const data = {
    branch: [{ name: 'No id' }, 7, { id: 3, name: ' ' }, { id: 40, name: 'Old', avatar_version: 12 }],
    channel: [{ id: 40, name: ' New ' }],
    team: [{ id: 2, name: 'Someone' }, { id: 6 }],
    paging: { page: 1, pages: 3, more: false },
  };
  server.disturb('/members', { status: 200, body: { ok: true, data } });
  // `more` says false, yet page 1 of 3 has others after it, and the page numbers win. A missing
  // total becomes 0.
  expect((await service.fetch())?.paging).toEqual({ page: 1, total: 0, more: true });
  // The entry without an id and the bare 7 are gone; the one with a blank name stays.
  expect(branch()).toEqual([3, 40]);
  // 3 and 6 keep the names learned at sign-in, 40 takes the channel's name without its spaces, and
  // 2 takes 'Someone' like any other name.
  expect([3, 40, 2, 6].map((id) => names.nameOf(id))).toEqual([
    'Mei Chen',
    'New',
    'Someone',
    'Tomasz Zieliński',
  ]);
  // The version 12 times 1,000. It comes from the branch's entry, although the name came from the
  // channel's.
  expect(PersonPictureStore.instance.stampFor(40)).toBe(12_000);
});

it('leaves nothing of one account to the next, not even an answer that comes late', async () => {
  const amara = await signIn('amara');
  const held = holdTheNextAnswer();
  const late = service.fetch();
  await held.arrived();
  amara.end();
  AccountVisit.current.next(null);
  // His menu is closed, so nothing of his own can fill the directory and hide what was left of
  // hers.
  personCalled(server.organisation, 'jonas').permissions.users_tab = false;
  await signIn('jonas');
  // Only now does her answer come, with his account already open.
  held.release();
  expect([await late, lastDirectory.value, names.nameOf(3), names.handleOf(3)]).toEqual([
    null,
    null,
    null,
    null,
  ]);
});

it('fetches once after a burst of changes and on coming back, until the account goes', async () => {
  const visit = await signIn('amara');
  // On the prototype, so that it also catches a service which the app made for itself. The refusal
  // shows that a failed refresh doesn't stop the later ones.
  const fetch = vi
    .spyOn(CustomerMembersService.prototype, 'fetch')
    .mockRejectedValue(new MembersMenuClosed());
  const groups = vi.spyOn(GroupChats.of(visit), 'ensureFresh').mockResolvedValue();
  // Only after signing in, which needs real time to talk to the server.
  vi.useFakeTimers();
  const fetchesAfter = async (ms: number, event?: string) => {
    if (event) expect(live.handle(event, { data: {} })).toBe(true);
    await vi.advanceTimersByTimeAsync(ms);
    return fetch.mock.calls.length;
  };
  // A change of the channel alone asks for nothing, even after a whole second.
  expect(await fetchesAfter(1000, 'live:channel-changed')).toBe(0);
  expect(await fetchesAfter(300, 'live:members-changed')).toBe(0);
  // A second change starts the wait anew: 600 ms after the first there is still no fetch, though a
  // single change gets its own within 500.
  expect(await fetchesAfter(300, 'live:account-changed')).toBe(0);
  expect(await fetchesAfter(1000)).toBe(1);
  appLifecycle.next('hidden');
  expect(await fetchesAfter(1000)).toBe(1);
  appLifecycle.next('resumed');
  expect(groups).toHaveBeenCalledOnce();
  // Coming back fetches without any event from the server, and has the group chats looked at too.
  expect(await fetchesAfter(1000)).toBe(2);
  await fetchesAfter(100, 'live:members-changed');
  // The change 100 ms ago still has its fetch ahead, and the end of the visit must call it off.
  visit.end();
  expect(await fetchesAfter(1000)).toBe(2);
});

it('asks anew within half a second of each change, however many come', async () => {
  await signIn('amara');
  const fetch = vi
    .spyOn(CustomerMembersService.prototype, 'fetch')
    .mockRejectedValue(new MembersMenuClosed());
  vi.useFakeTimers();
  // The changes come 3.5 seconds apart, so none is lost in another's wait: after the fifth there
  // must be five fetches, not four.
  for (let changes = 1; changes <= 8; changes++) {
    live.handle('live:members-changed', { data: {} });
    await vi.advanceTimersByTimeAsync(500);
    expect(fetch).toHaveBeenCalledTimes(changes);
    await vi.advanceTimersByTimeAsync(3000);
  }
});

/** Whoever is on the channel besides the person, by their ids. */
function come(...ids: number[]): void {
  channel.participants = ids.flatMap((id) => Participant.fromJson({ user_id: id }) ?? []);
  // `participants` is set first, so a listener that reads it sees the same people as it is handed.
  channel.participantsUpdates.next(channel.participants);
}

it('marks a guest with the name of a colleague who was there before them', async () => {
  const { data } = await guestJoins(server, 'Mei Chen');
  const id = Number(data.user.user_id);
  await signIn('amara');
  const before = asked().length;
  come(id);
  // Longer than the half second within which a change is answered, so silence here means that
  // nobody asked.
  await new Promise((later) => setTimeout(later, 600));
  expect(asked()).toHaveLength(before);
  // The guest is there already, but the app asks only once it is on a channel itself and hears
  // that it has joined.
  await device.store.setStringValue('room_name', '16');
  channel.joinedRoom.next();
  await vi.waitFor(() => expect(names.label(id, 'Mei Chen')).toBe('Mei Chen (Guest)'));
});

it('asks once for all colleagues who come on, and seldom for strangers, however many there are', async () => {
  addVolunteers(server.organisation, 100);
  await signIn('amara');
  await device.store.setStringValue('room_name', '11');
  const before = asked().length;
  // The volunteers were added last, so these are their ids.
  const colleagues = server.organisation.people.slice(-100).map((person) => person.id);
  come(...colleagues.slice(-1));
  await vi.waitFor(() => expect(names.nameOf(colleagues[0] ?? 0)).toBe('Volunteer 0001'));
  come(...colleagues);
  await new Promise((later) => setTimeout(later, 600));
  // First one of them came, then all hundred, and together they cost a single request.
  expect(asked()).toHaveLength(before + 1);

  // Answers with what is known already, so the strangers stay strangers however often the app
  // asks.
  const fetch = vi
    .spyOn(CustomerMembersService.prototype, 'fetch')
    .mockImplementation(async () => lastDirectory.value);
  vi.useFakeTimers();
  const strangers: number[] = [];
  for (let second = 0; second < 100; second++) {
    // Each second everybody comes again with one more: 1 person, then 2, up to 100.
    come(...strangers, 10_000 + second);
    strangers.push(10_000 + second);
    await vi.advanceTimersByTimeAsync(1000);
  }
  await vi.advanceTimersByTimeAsync(30_000);
  // At most ten fetches in 130 seconds, where one for each stranger would make a hundred.
  expect(fetch.mock.calls.length).toBeLessThanOrEqual(10);
  // Each was asked for by then.
  fetch.mockClear();
  come(...strangers);
  // Those who were asked for in vain aren't asked for again, not even after a minute.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(fetch).not.toHaveBeenCalled();
});

it('knows the people of a channel that was joined while an earlier question was under way', async () => {
  await signIn('amara');
  await MemberInTest.join(server, 'jonas');
  // This question is sent before the channel is known, so its answer can't be relied on for who is
  // there.
  const held = holdTheNextAnswer();
  const earlier = service.fetch();
  await held.arrived();
  await device.store.setStringValue('room_name', '11');
  // It must send a request of its own and not join the one under way, as two fetches at the same
  // moment otherwise do.
  expect((await service.fetch())?.channel).toMatchObject([{ id: 2 }]);
  held.release();
  await earlier;
  // The older answer ends last, and still must not take the newer one's place.
  expect(lastDirectory.value?.channel).toMatchObject([{ id: 2 }]);
});
