import { BehaviorSubject, Subscription, type TeardownLogic } from 'rxjs';

/** Which account of which server. Ids are unique on one server only: what is stored goes by `scopeId`. */
export interface WhichAccount {
  readonly scopeId: string;
  readonly accountId: string;
  readonly serverId: string;
}

/**
 * The time in which one account is in force in this window: from its sign-in, or the switch to it, until it goes.
 * Whatever runs for the account hangs on its visit, and so can't outlive it.
 */
export class AccountVisit implements WhichAccount {
  /** Null while nobody is signed in. */
  static readonly current = new BehaviorSubject<AccountVisit | null>(null);

  readonly scopeId: string;
  readonly accountId: string;
  readonly serverId: string;
  /** The steps of a shell are given a part of the visit, which ends with that shell too. Null for the whole. */
  readonly partOf: AccountVisit | null;
  private readonly ending = new AbortController();
  private readonly things = new Subscription();

  constructor({ scopeId, accountId, serverId }: WhichAccount, partOf: AccountVisit | null = null) {
    this.scopeId = scopeId;
    this.accountId = accountId;
    this.serverId = serverId;
    this.partOf = partOf;
  }

  /** For requests and waits. */
  get signal(): AbortSignal {
    return this.ending.signal;
  }

  /** To be asked after each `await`. */
  get isOver(): boolean {
    return this.signal.aborted;
  }

  /** A subscription or a function: it is ended with the visit, and at once if that is over. */
  add(thing: TeardownLogic): void {
    this.things.add(thing);
  }

  end(): void {
    this.ending.abort();
    this.things.unsubscribe();
  }
}
