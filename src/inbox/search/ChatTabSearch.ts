/*
 * Runs a people search and a message search for the same typed words and publishes both in one
 * `state`. `searchFor` must store the words first, because both searches read them back from
 * there. Each then drops its previous subscription, marks itself running or not asked, waits for
 * the typing to rest and asks the service. Answers are merged into the latest state, so one search
 * leaves the other's hits alone.
 */
import { BehaviorSubject, Subscription, switchMap, timer } from 'rxjs';
import { type ChatResult, isPassingFailure, valueOrNull } from '../../chat/ChatResult.ts';
import type { CustomerChatService } from '../../chat/CustomerChatService.ts';
import type { SearchSide } from '../../conversation/search/SearchSide.ts';
import type { FoundMessage } from '../../messages/FoundMessage.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';

export interface Found<One> {
  readonly all: readonly One[];
  /**
   * `notAsked`: the words are too short for it, or the account may not. `failed`: the server could not be asked. Nothing
   * found says nothing then.
   */
  readonly search: 'notAsked' | 'running' | 'done' | 'failed';
}

export interface SearchState {
  /** As it was typed. */
  readonly query: string;
  readonly side: SearchSide;
  readonly people: Found<PeerCard>;
  readonly messages: Found<FoundMessage>;
}

type Searches = Pick<CustomerChatService, 'searchRecipients' | 'searchEverywhere'>;

/** How long the typing must rest, in milliseconds. */
const quietTime = { people: 280, messages: 320 };
/**
 * Counted after trimming, and for messages only: "a" looks for people but not for messages.
 */
const shortestWord = 2;
const nothing = { all: [], search: 'notAsked' } as const;

/** Looks for people to write to, and for messages in every conversation that can be read. */
export class ChatTabSearch {
  readonly state = new BehaviorSubject<SearchState>({
    query: '',
    side: 'everything',
    people: nothing,
    messages: nothing,
  });
  private maySearchMessages = false;
  /**
   * An already closed subscription, so the first search can unsubscribe without a check.
   */
  private forPeople = Subscription.EMPTY;
  private forMessages = Subscription.EMPTY;
  private readonly service: Searches;
  private readonly isInTheList: (userId: number) => boolean;

  constructor(service: Searches, isInTheList: (userId: number) => boolean) {
    this.service = service;
    this.isInTheList = isInTheList;
  }

  searchFor(query: string): void {
    this.change({ query, side: 'everything' });
    this.searchPeople();
    this.searchMessages();
  }

  chooseSide(side: SearchSide): void {
    this.change({ side });
  }

  /**
   * Acts only on a change, so a repeated value does not restart a search under way. A change
   * applies to the words already typed: permission searches them, its loss clears the hits.
   */
  allowMessages(isAllowed: boolean): void {
    if (isAllowed === this.maySearchMessages) return;
    this.maySearchMessages = isAllowed;
    this.searchMessages();
  }

  stop(): void {
    this.forPeople.unsubscribe();
    this.forMessages.unsubscribe();
  }

  private searchPeople(): void {
    const { query, people } = this.state.value;
    const words = query.trim();
    // Ends the pending timer, and also ignores an answer still on its way, which would belong to
    // older words.
    this.forPeople.unsubscribe();
    // Earlier hits stay in place while the next search runs; only empty words clear them.
    this.change({ people: words ? { ...people, search: 'running' } : nothing });
    if (!words) return;
    this.forPeople = timer(quietTime.people)
      .pipe(switchMap(() => this.service.searchRecipients(words)))
      .subscribe((result) => {
        const { all, search } = foundIn(result);
        this.change({ people: { all: this.knownFirst(all), search } });
      });
  }

  private searchMessages(): void {
    const { query, messages } = this.state.value;
    const words = query.trim();
    this.forMessages.unsubscribe();
    const isAsked = this.maySearchMessages && words.length >= shortestWord;
    this.change({ messages: isAsked ? { ...messages, search: 'running' } : nothing });
    if (!isAsked) return;
    // A refusal counts as `notAsked` rather than as an empty result, so nobody is told that no
    // message matched.
    this.forMessages = timer(quietTime.messages)
      .pipe(switchMap(() => this.service.searchEverywhere(words)))
      .subscribe((result) =>
        this.change({ messages: result.kind === 'refused' ? nothing : foundIn(result) }),
      );
  }

  private knownFirst(people: readonly PeerCard[]): PeerCard[] {
    const known = (person: PeerCard) => Number(this.isInTheList(person.userId));
    const name = (person: PeerCard) => person.displayName.toLowerCase();
    // `true` becomes 1, so people in the list come first, then names regardless of case: with only
    // Mei known, Kofi, Mei, anna becomes Mei, anna, Kofi. `toSorted` leaves the service's array as
    // it was.
    return people.toSorted((one, other) => known(other) - known(one) || name(one).localeCompare(name(other)));
  }

  private change(part: Partial<SearchState>): void {
    this.state.next({ ...this.state.value, ...part });
  }
}

const foundIn = <One>(result: ChatResult<readonly One[]>): Found<One> => ({
  all: valueOrNull(result) ?? [],
  search: isPassingFailure(result) ? 'failed' : 'done',
});
