import { EMPTY, filter, merge, type Observable, type Subscription } from 'rxjs';
import { Counter } from '../../Counter.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import type { LiveStateAction, LiveStateChange } from '../LiveStateChange.ts';
import { AppPermissions, type Capability, capabilities } from './AppPermissions.ts';
import { announceNewRights } from './announceNewRights.ts';

/** Asks the server, which may store new rights on the way. Null when there was no answer. */
export type FetchPermissions = () => Promise<Readonly<Record<string, boolean>> | null>;

type StartArguments = Parameters<AppPermissionsController['start']>;

/** The rights as they were heard last, and whose they are. */
interface Heard {
  permissions: AppPermissions;
  scopeId: string | null;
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
    const before = this.last;
    const now = readNow(store);
    this.last = now;
    const isSameAccount = before?.scopeId === now.scopeId;
    const changed = capabilities.filter(
      (key) => before?.permissions.allows(key) !== now.permissions.allows(key),
    );
    if (isSameAccount && changed.length === 0) return;

    const turnedOff = changed.filter((key) => !now.permissions.allows(key));
    if (isSameAccount) this.stopWhatIsNoLongerAllowed(turnedOff);
    this.changes.countUp();
    const { openFeatures } = this;
    if (isSameAccount) announceNewRights(changed, turnedOff, openFeatures && (() => openFeatures(changed)));
  }

  private stopWhatIsNoLongerAllowed(turnedOff: readonly Capability[]): void {
    for (const [capability, stop] of this.whenLost) {
      // One that fails is reported, and keeps nothing else from ending.
      if (turnedOff.includes(capability)) void (async () => stop())();
    }
  }
}

function readNow(store: SharedPrefsStorageService): Heard {
  return { permissions: AppPermissions.of(store), scopeId: CustomerAccountScope.activeScopeId(store) };
}
