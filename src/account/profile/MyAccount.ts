import { BehaviorSubject, EMPTY, filter, type Observable, Subject, type Subscription } from 'rxjs';
import { readBool, readText } from '../../host/readers.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope, copiedTexts } from '../CustomerAccountScope.ts';
import { LiveEvent } from '../contract/LiveEvent.ts';
import type { LiveStateChange } from '../LiveStateChange.ts';
import { SessionState } from '../SessionState.ts';

type Store = SharedPrefsStorageService;

/** Who the signed-in person is in their organisation. What the server has not told yet is 0, empty or false. */
export interface OwnStanding {
  readonly userId: number;
  /** From 1 to 10. */
  readonly rank: number;
  readonly isOnATeam: boolean;
  readonly teamRank: number;
  readonly team: string;
  readonly displayName: string;
  readonly handle: string;
  readonly role: string;
  readonly bio: string;
  /** A manager has yet to look at it. */
  readonly bioWaiting: boolean;
  readonly pictureWaiting: boolean;
  readonly pictureHidden: boolean;
}

const unknown: OwnStanding = {
  userId: 0,
  rank: 0,
  isOnATeam: false,
  teamRank: 0,
  team: '',
  displayName: '',
  handle: '',
  role: '',
  bio: '',
  bioWaiting: false,
  pictureWaiting: false,
  pictureHidden: false,
};

const storedAs = {
  userId: 'my_user_id',
  rank: 'my_rank',
  isOnATeam: 'on_a_team',
  teamRank: 'my_team_rank',
  team: 'my_team',
  displayName: 'display_name',
  handle: 'my_handle',
  role: 'my_role',
  bio: 'my_bio',
} as const;

type Stored = keyof typeof storedAs;

const seenRank = 'seen_rank';
const seenTeamRank = 'seen_team_rank';

/** The own picture, as earlier versions kept it on the device. */
const keptPicture: readonly PlainKey[] = ['local_profile_avatar_path', 'local_profile_avatar_bytes'];
const keptPictureFrame: readonly PlainKey[] = [
  'local_profile_avatar_preset',
  'local_profile_avatar_scale',
  'local_profile_avatar_rotation',
];

export class MyAccount {
  static readonly instance = new MyAccount();

  readonly standing = new BehaviorSubject(unknown);
  /** Each time that the server has named the person's team, also when that was no news. */
  readonly teamNamed = new Subject<void>();
  private following: Subscription | undefined;

  /** Shows what was known when the app was last open, and follows the account from now on. */
  start(store: Store, liveChanges: Observable<LiveStateChange> = EMPTY): void {
    this.read(store);
    if (this.following) return;
    this.following = SessionState.instance.subscribe(() => this.read(store));
    this.following.add(
      liveChanges.pipe(filter(({ action }) => action === 'accountUpdated')).subscribe(({ event }) => {
        if (LiveEvent.operation(event) === 'avatar') void store.removeKeys(keptPicture);
        void this.heard(store, event.data);
      }),
    );
  }

  stop(): void {
    this.following?.unsubscribe();
    this.following = undefined;
  }

  /** Takes over what the server says of the person. It counts at once; only the writing is waited for. */
  async heard(store: Store, told: JsonObject): Promise<void> {
    const before = this.standing.value;
    const now = readTold(told, before);
    const changed = keysOf(now).filter((key) => now[key] !== before[key]);
    const isFirstRank = now.rank > 0 && store.getIntValue(seenRank) === 0;
    if (changed.length > 0) this.standing.next(now);
    if (readText(told.team) !== null) this.teamNamed.next();
    if (changed.length === 0) return;
    if (isFirstRank) this.markSeen(store);
    const written = keysOf(storedAs).filter((key) => changed.includes(key));
    await quietly(() => Promise.all(written.map((key) => write(store, storedAs[key], now[key]))));
  }

  /** Also on another device of theirs. */
  isMe(userId: number | null): boolean {
    return !!userId && userId === this.standing.value.userId;
  }

  /** Whether the own rank, or the team's, changed since the person last looked. */
  hasNews(store: Store): boolean {
    const { rank, teamRank, isOnATeam } = this.standing.value;
    const isNews = (now: number, seen: number) => now > 0 && seen > 0 && now !== seen;
    return (
      isNews(rank, store.getIntValue(seenRank)) ||
      (isOnATeam && isNews(teamRank, store.getIntValue(seenTeamRank)))
    );
  }

  markSeen(store: Store): void {
    const { rank, teamRank } = this.standing.value;
    if (rank > 0) void store.setIntValue(seenRank, rank);
    void store.setIntValue(seenTeamRank, teamRank);
  }

  /** The name stays stored: the code that changes the account writes it. */
  async clear(store: Store): Promise<void> {
    this.standing.next(unknown);
    const own = Object.values(storedAs).filter((key) => key !== 'display_name');
    await store.removeKeys([...own, seenRank, seenTeamRank, ...keptPicture, ...keptPictureFrame]);
  }

  private read(store: Store): void {
    this.standing.next({ ...this.standing.value, ...readStored(store) });
  }
}

function readStored(store: Store): Pick<OwnStanding, Stored> {
  const text = (key: Stored) => store.getStringValue(storedAs[key]) ?? '';
  return {
    userId: store.getIntValue(storedAs.userId),
    rank: store.getIntValue(storedAs.rank),
    isOnATeam: store.getBoolValue(storedAs.isOnATeam),
    teamRank: store.getIntValue(storedAs.teamRank),
    team: text('team'),
    displayName: text('displayName'),
    handle: text('handle'),
    role: text('role'),
    bio: text('bio'),
  };
}

/** What is missing or makes no sense stays as it was. Some descriptions tell of a team by its rank alone. */
function readTold(told: JsonObject, before: OwnStanding): OwnStanding {
  const teamRank = typeof told.team_rank === 'number' ? told.team_rank : null;
  const isOnATeam = readBool(told.has_team) ?? (before.isOnATeam || (teamRank ?? 0) > 0);
  const userId = typeof told.user_id === 'number' ? Math.trunc(told.user_id) : 0;
  const name = readText(told.display_name);
  return {
    userId: userId > 0 ? userId : before.userId,
    rank: readRank(told.rank) ?? before.rank,
    isOnATeam,
    teamRank: isOnATeam ? (readRank(teamRank) ?? before.teamRank) : 0,
    team: readText(told.team) ?? before.team,
    displayName: name?.trim() ? name : before.displayName,
    handle: readText(told.handle)?.trim() || before.handle,
    role: readText(told.role) || before.role,
    bio: readText(told.bio) ?? before.bio,
    bioWaiting: readBool(told.bio_waiting) ?? before.bioWaiting,
    pictureWaiting: readBool(told.picture_waiting) ?? before.pictureWaiting,
    pictureHidden: readBool(told.picture_hidden) ?? before.pictureHidden,
  };
}

function readRank(value: unknown): number | null {
  return typeof value === 'number' ? Math.min(10, Math.max(1, Math.trunc(value))) : null;
}

function write(store: Store, key: PlainKey, value: string | number | boolean): Promise<void> {
  if (typeof value === 'number') return store.setIntValue(key, value);
  if (typeof value === 'boolean') return store.setBoolValue(key, value);
  return copiedTexts.includes(key)
    ? CustomerAccountScope.writeForActiveAccount(store, key, value)
    : store.setStringValue(key, value);
}

function keysOf<T extends object>(record: T): (keyof T)[] {
  return Object.keys(record) as (keyof T)[];
}
