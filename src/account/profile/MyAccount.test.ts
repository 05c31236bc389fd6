/*
 * Feeds server messages into an account object and checks where they end up: in the published
 * standing, in the stored settings and in the ranks last seen. The signed-in store and the account
 * are made anew before each test, and a counter follows how often the standing is published. The
 * last test works on the shared instance instead and goes through the clearing of the sign-in.
 */
import { Subject } from 'rxjs';
import { beforeEach, expect, it } from 'vitest';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { LiveEvent } from '../contract/LiveEvent.ts';
import type { LiveStateChange } from '../LiveStateChange.ts';
import { signedInPrefs } from '../signedInPrefs.fixture.ts';
import { account as subject } from '../start.ts';
import { tellOfLeavings } from '../visit/tellOfLeavings.ts';
import { MyAccount } from './MyAccount.ts';

let store: SharedPrefsStorageService;
let account: MyAccount;
let changes: number;

beforeEach(async () => {
  store = await signedInPrefs();
  account = new MyAccount();
  account.standing.subscribe(() => changes++);
  // Subscribing to a BehaviorSubject calls back at once with the current value, so the count has
  // to begin after that.
  changes = 0;
});

it('keeps what it hears, for the next start and for the account', async () => {
  await account.heard(store, {
    user_id: 7,
    rank: 15,
    has_team: true,
    team_rank: 0,
    team: 'Valley',
    display_name: 'Ada',
    handle: ' ada ',
    bio: 'Gate two',
  });
  // None of these values can be used, so each field keeps what it had and nothing is published a
  // second time: a rank must be a number, a user id above 0, a name more than blanks.
  await account.heard(store, { rank: '9', display_name: ' ', handle: '', team: 4, bio: null, user_id: -1 });
  expect(changes).toBe(1);

  const next = new MyAccount();
  next.start(store);
  expect(next.standing.value).toMatchObject({
    userId: 7,
    rank: 10,
    isOnATeam: true,
    teamRank: 1,
    team: 'Valley',
    displayName: 'Ada',
    handle: 'ada',
    bio: 'Gate two',
  });
  // The bio is stored a second time under a key of the active account.
  const scope = CustomerAccountScope.activeScopeId(store) ?? '';
  expect(store.getStringValue(CustomerAccountScope.scopedKey('my_bio', scope))).toBe('Gate two');
});

it('learns of a team by its rank alone, and of its end', async () => {
  await account.heard(store, { team_rank: 4 });
  expect(account.standing.value).toMatchObject({ isOnATeam: true, teamRank: 4 });
  await account.heard(store, { has_team: false });
  expect(account.standing.value).toMatchObject({ isOnATeam: false, teamRank: 0 });
  // This has no stored key, yet it counts as a change and is published.
  await account.heard(store, { picture_hidden: true });
  expect(changes).toBe(3);
});

it('has news once a rank is another than the one last seen', async () => {
  // The first rank ever heard marks itself and the team's rank as seen, here 3 and 5, so a new
  // sign-in doesn't begin with news.
  await account.heard(store, { rank: 3, team_rank: 5 });
  expect(account.hasNews(store)).toBe(false);
  await account.heard(store, { team_rank: 6 });
  expect(account.hasNews(store)).toBe(true);
  account.markSeen(store);
  expect(account.hasNews(store)).toBe(false);
  await account.heard(store, { rank: 4 });
  expect(account.hasNews(store)).toBe(true);
});

it('follows the live events about the account', async () => {
  const live = new Subject<LiveStateChange>();
  const say = (action: LiveStateChange['action'], data: object) => {
    const event = LiveEvent.tryParse('live:account-changed', { data });
    if (event) live.next({ action, event, channelId: null });
  };
  await store.setStringValue('local_profile_avatar_path', 'old.jpg');
  account.start(store, live);
  // Starting again reads the store once more but keeps the first subscription.
  account.start(store, live);
  // Starting publishes what it reads even if nothing differs, so the count begins anew here.
  changes = 0;
  say('membersUpdated', { rank: 2 });
  say('accountUpdated', { rank: 6, operation: 'avatar' });
  expect([account.standing.value.rank, changes]).toEqual([6, 1]);
  expect(store.hasKey('local_profile_avatar_path')).toBe(false);
});

it('forgets the person with the sign-in', async () => {
  const { instance } = MyAccount;
  tellOfLeavings(async (leaving) => void (await subject.forget?.(leaving, store)));
  await instance.heard(store, { rank: 3, role: 'Driver', display_name: 'Ada' });
  await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
  expect(instance.standing.value).toMatchObject({ rank: 0, role: '', displayName: '' });
  // The seen rank was written too, because rank 3 was the first one heard.
  expect((['my_rank', 'seen_rank', 'my_role'] as const).filter((key) => store.hasKey(key))).toEqual([]);
});
