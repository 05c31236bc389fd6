import { type BehaviorSubject, interval } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { SteadyPoll } from '../network/SteadyPoll.ts';
import { type ChatResult, mayHaveArrived } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { LivePlaceKeeper } from './LivePlaceKeeper.ts';
import { blockedIds } from './requests/blockedIds.ts';

const askedAgainAfter = 10_000;
const minute = 60_000;

/** The people whom this account has blocked. */
export class BlockedUsers {
  static readonly of = perVisit((visit) => new BlockedUsers(visit));

  readonly blockedIds: BehaviorSubject<ReadonlySet<number>>;
  private readonly visit: AccountVisit;
  private readonly service: CustomerChatService;
  /** Asks until the list has come: without it, whoever is blocked would get through. */
  private readonly poll = new SteadyPoll({
    every: askedAgainAfter,
    atStart: true,
    round: async () => (await this.refresh()) && this.poll.stop(),
  });
  private changes = 0;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.blockedIds = blockedIds(visit);
    this.service = new CustomerChatService(visit);
  }

  start(during: AccountVisit): void {
    this.poll.startFor(during);
    // Whoever is blocked on another device goes on following this one until it knows.
    const isFollowed = () => LivePlaceKeeper.of(this.visit).running.length > 0;
    during.add(interval(minute).subscribe(() => isFollowed() && this.lookAgain()));
  }

  /** The person may have blocked somebody on another device, and this one would let them follow it. */
  lookAgain(): void {
    if (!this.visit.isOver) this.poll.start();
  }

  isBlocked(userId: number): boolean {
    return this.blockedIds.value.has(userId);
  }

  /** Gives whether the list came. A failure keeps what is known. */
  async refresh(): Promise<boolean> {
    const { changes } = this;
    const result = await this.service.blockedUsers();
    if (result.kind !== 'ok') return false;
    // This list may be from before that change.
    if (changes !== this.changes) return this.refresh();
    this.blockedIds.next(new Set(result.value.map(({ userId }) => userId)));
    this.letNobodyFollow(this.blockedIds.value);
    return true;
  }

  async block(userId: number): Promise<ChatResult> {
    const blocking = this.service.block(userId);
    // Whatever the server answers, and however late.
    this.letNobodyFollow([userId]);
    return this.noteOutcome(await blocking, userId, true);
  }

  async unblock(userId: number): Promise<ChatResult> {
    return this.noteOutcome(await this.service.unblock(userId), userId, false);
  }

  setBlocked(userId: number, blocked: boolean): void {
    const ids = new Set(this.blockedIds.value);
    if (blocked) ids.add(userId);
    else ids.delete(userId);
    this.changes++;
    this.blockedIds.next(ids);
  }

  private noteOutcome(result: ChatResult, userId: number, blocked: boolean): ChatResult {
    if (result.kind === 'ok') this.setBlocked(userId, blocked);
    else if (mayHaveArrived(result)) {
      // Only a list from after it tells whether it was done.
      this.changes++;
      this.lookAgain();
    }
    return result;
  }

  /** Somebody may be afraid of them. What is shared with a team or a group goes on. */
  letNobodyFollow(userIds: Iterable<number>): void {
    const places = LivePlaceKeeper.of(this.visit);
    for (const peer of userIds) void places.end({ scope: 'private', peer });
  }
}
