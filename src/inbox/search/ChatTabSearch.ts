import { BehaviorSubject, Subscription, switchMap, timer } from 'rxjs';
import { type ChatResult, isPassingFailure, valueOrNull } from '../../chat/ChatResult.ts';
import type { CustomerChatService } from '../../chat/CustomerChatService.ts';
import type { SearchSide } from '../../conversation/search/SearchSide.ts';
import type { FoundMessage } from '../../messages/FoundMessage.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';

export interface SearchState {
  /** As it was typed. */
  readonly query: string;
  readonly side: SearchSide;
  readonly people: readonly PeerCard[];
  readonly searchingPeople: boolean;
  readonly messages: readonly FoundMessage[];
  readonly searchingMessages: boolean;
  /** The server could not be asked for some of it: then nothing found says nothing. */
  readonly failed: boolean;
}

type Searches = Pick<CustomerChatService, 'searchRecipients' | 'searchEverywhere'>;

/** How long the typing must rest, in milliseconds. */
const quietTime = { people: 280, messages: 320 };
const shortestWord = 2;

/** Looks for people to write to, and for messages in every conversation that can be read. */
export class ChatTabSearch {
  readonly state = new BehaviorSubject<SearchState>({
    query: '',
    side: 'everything',
    people: [],
    searchingPeople: false,
    messages: [],
    searchingMessages: false,
    failed: false,
  });
  private maySearchMessages = false;
  private forPeople = Subscription.EMPTY;
  private forMessages = Subscription.EMPTY;
  private readonly service: Searches;
  private readonly isInTheList: (userId: number) => boolean;

  constructor(service: Searches, isInTheList: (userId: number) => boolean) {
    this.service = service;
    this.isInTheList = isInTheList;
  }

  searchFor(query: string): void {
    this.change({ query, side: 'everything', failed: false });
    this.searchPeople();
    this.searchMessages();
  }

  chooseSide(side: SearchSide): void {
    this.change({ side });
  }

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
    const words = this.state.value.query.trim();
    this.forPeople.unsubscribe();
    if (!words) {
      this.change({ people: [], searchingPeople: false });
      return;
    }
    this.change({ searchingPeople: true });
    this.forPeople = timer(quietTime.people)
      .pipe(switchMap(() => this.service.searchRecipients(words)))
      .subscribe((result) => {
        this.change({ people: this.knownFirst(this.foundIn(result)), searchingPeople: false });
      });
  }

  private searchMessages(): void {
    const words = this.state.value.query.trim();
    this.forMessages.unsubscribe();
    if (!this.maySearchMessages || words.length < shortestWord) {
      this.change({ messages: [], searchingMessages: false });
      return;
    }
    this.change({ searchingMessages: true });
    this.forMessages = timer(quietTime.messages)
      .pipe(switchMap(() => this.service.searchEverywhere(words)))
      .subscribe((result) => this.change({ messages: this.foundIn(result), searchingMessages: false }));
  }

  private foundIn<Found>(result: ChatResult<readonly Found[]>): readonly Found[] {
    if (isPassingFailure(result)) this.change({ failed: true });
    return valueOrNull(result) ?? [];
  }

  private knownFirst(people: readonly PeerCard[]): PeerCard[] {
    const known = (person: PeerCard) => Number(this.isInTheList(person.userId));
    const name = (person: PeerCard) => person.displayName.toLowerCase();
    return people.toSorted((one, other) => known(other) - known(one) || name(one).localeCompare(name(other)));
  }

  private change(part: Partial<SearchState>): void {
    this.state.next({ ...this.state.value, ...part });
  }
}
