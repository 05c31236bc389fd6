import { EMPTY, filter, merge, type Observable, type Subscription } from 'rxjs';
import { Counter } from '../../Counter.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import type { LiveStateAction, LiveStateChange } from '../LiveStateChange.ts';
import { AppPermissions, type Capability, capabilities } from './AppPermissions.ts';
import { announceNewRights } from './announceNewRights.ts';

/** Asks the server, which may store new rights on the way. Null when there was no answer. */
export type FetchPermissions = () => Promise<Readonly<Record<string, boolean>> | null>;

type StartArguments = Parameters<AppPermissionsController['start']>;

/** The rights of one account. */
interface Heard {
  readonly scopeId: string | null;
  /** As they were heard last. */
  permissions: AppPermissions;
  /** As the person knows them, from the last card that they have read. */
  known: AppPermissions;
}

const pollEvery = 30_000;

const actionsThatMoveRights: ReadonlySet<LiveStateAction> = new Set([
  'channelGained',
  'channelLost',
  'channelUpdated',
  'accountUpdated',
  'refillNeeded',
]);

/**
 * Keeps up with what the organisation lets the signed-in person do: asks for it steadily, stops what they are no
 * longer allowed, and tells them in a sentence.
 */
export class AppPermissionsController {
  static readonly instance = new AppPermissionsController();

  /** Counts the changes of what the account may do, a change of account among them. */
  readonly changes = new Counter();
  /** Counts the server's answers, whether they changed anything or not. */
  readonly refreshes = new Counter();
  /** Opens the page that lists the rights, with these marked. */
  openFeatures: ((changed: readonly Capability[]) => void) | undefined;

  private readonly whenLost = new Map<Capability, () => unknown>();
  private readonly poll = new SteadyPoll({
    every: pollEvery,
    round: () => this.refresh(),
    atStart: false,
  });
  private startedWith: StartArguments | undefined;
  private following: Subscription | undefined;
  private last: Heard | undefined;
  private asking = Promise.resolve();
  private nextQuestion: Promise<void> | undefined;

  start(
    fetch: FetchPermissions,
    store: SharedPrefsStorageService,
    liveChanges: Observable<LiveStateChange> = EMPTY,
  ): void {
    if (this.following) return;
    // It may be another account's turn now.
    if (this.startedWith) this.changes.countUp();
    this.startedWith = [fetch, store, liveChanges];
    this.last = readNow(store);
    this.following = merge(AppPermissions.changes, CustomerAccountScope.restored).subscribe(() =>
      this.heard(store),
    );
    this.following.add(
      liveChanges
        .pipe(filter(({ action }) => actionsThatMoveRights.has(action)))
        .subscribe(() => void this.refresh()),
    );
    this.poll.start();
  }

  stop(): void {
    this.poll.stop();
    this.following?.unsubscribe();
    this.following = undefined;
    this.last = undefined;
  }

  /** Starts again as it was started before. */
  resume(): void {
    if (this.startedWith) this.start(...this.startedWith);
  }

  /** One question at a time. Callers that ask meanwhile share the next one: the answer on its way may be too old. */
  refresh(): Promise<void> {
    this.nextQuestion ??= this.asking.then(() => {
      this.nextQuestion = undefined;
      this.asking = this.ask();
      return this.asking;
    });
    return this.nextQuestion;
  }

  /** What must end at once when this right is taken away. */
  stopWhenLost(capability: Capability, stop: () => unknown): void {
    this.whenLost.set(capability, stop);
  }

  private async ask(): Promise<void> {
    if (!this.following || !this.startedWith) return;
    const [fetch, store] = this.startedWith;
    const answer = await fetch().catch(() => null);
    if (!answer || !this.following) return;
    this.refreshes.countUp();
    this.heard(store);
  }

  /** The rights of another account are no news, and took nothing away. */
  private heard(store: SharedPrefsStorageService): void {
    const account = this.last;
    const now = readNow(store);
    if (account?.scopeId !== now.scopeId) {
      this.last = now;
      this.changes.countUp();
      return;
    }
    const { permissions } = now;
    const changed = differences(account.permissions, permissions);
    if (changed.length === 0) return;
    account.permissions = permissions;
    this.stopWhatIsNoLongerAllowed(changed.filter((key) => !permissions.allows(key)));
    this.changes.countUp();
    this.tell(account, changed);
  }

  /** Whoever was away is told at once of all that is not as they know it. */
  private tell(account: Heard, changed: readonly Capability[]): void {
    const { permissions, known } = account;
    const { openFeatures } = this;
    // Whoever looks may be reading that a right went, and must hear that it is back.
    const toldAnyway = appLifecycle.value === 'resumed' ? changed : [];
    const untold = differences(known, permissions);
    const news = capabilities.filter((key) => untold.includes(key) || toldAnyway.includes(key));
    announceNewRights(
      news,
      news.filter((key) => !permissions.allows(key)),
      openFeatures && (() => openFeatures(news)),
      () => {
        account.known = permissions;
      },
    );
  }

  private stopWhatIsNoLongerAllowed(turnedOff: readonly Capability[]): void {
    for (const [capability, stop] of this.whenLost) {
      // One that fails is reported, and keeps nothing else from ending.
      if (turnedOff.includes(capability)) void (async () => stop())();
    }
  }
}

const differences = (one: AppPermissions, other: AppPermissions): Capability[] =>
  capabilities.filter((key) => one.allows(key) !== other.allows(key));

function readNow(store: SharedPrefsStorageService): Heard {
  const permissions = AppPermissions.of(store);
  return { scopeId: CustomerAccountScope.activeScopeId(store), permissions, known: permissions };
}
