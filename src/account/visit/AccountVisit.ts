import { BehaviorSubject, Subscription, type TeardownLogic } from 'rxjs';

/** Which account of which server. Ids are unique on one server only: what is stored goes by `scopeId`. */
export interface WhichAccount {
  readonly scopeId: string;
  readonly accountId: string;
  readonly serverId: string;
}

/**
 * The time in which one account is in force: from its sign-in, or the switch to it, until it goes.
 * Whatever runs for the account hangs on its visit, and so can't outlive it.
 */
export class AccountVisit implements WhichAccount {
  /** Null while nobody is signed in. */
  static readonly current = new BehaviorSubject<AccountVisit | null>(null);

  readonly scopeId: string;
  readonly accountId: string;
  readonly serverId: string;
  /** The account's stores hang on this one, whichever part of the visit they are asked for with. */
  readonly whole: AccountVisit;
  private readonly ending = new AbortController();
  private readonly things = new Subscription(() => this.ending.abort());

  constructor({ scopeId, accountId, serverId }: WhichAccount, whole?: AccountVisit) {
    this.scopeId = scopeId;
    this.accountId = accountId;
    this.serverId = serverId;
    this.whole = whole ?? this;
  }

  /** The same visit, for what something else may end as well, such as the steps of one shell. */
  part(alsoEndsWith: Subscription): AccountVisit {
    const part = new AccountVisit(this, this.whole);
    this.things.add(part.things);
    alsoEndsWith.add(part.things);
    return part;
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
    this.things.unsubscribe();
  }
}
