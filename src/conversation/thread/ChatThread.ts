import { BehaviorSubject, Subscription, type TeardownLogic } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { Choosing } from '../actions/Choosing.ts';
import { MessageActions } from '../actions/MessageActions.ts';
import { Attaching } from '../attach/Attaching.ts';
import { Writing } from '../composer/Writing.ts';
import { ThreadSearch } from '../search/ThreadSearch.ts';
import { ThreadLoading } from './ThreadLoading.ts';
import { ThreadMedia } from './ThreadMedia.ts';
import { ThreadScrolling } from './ThreadScrolling.ts';
import { type ThreadState, unopenedThread } from './ThreadState.ts';
import { tellWhatIsOnScreen } from './tellWhatIsOnScreen.ts';

/** Fixed while a conversation is open. */
export interface ThreadInputs {
  readonly conversation: ConversationId;
  readonly mayRead: boolean;
  /** The other person of a private conversation. */
  readonly peerName?: string;
  /** A message to bring into view once the conversation is shown. */
  readonly openAt?: number;
  /** How many messages were unread when a private conversation was opened. */
  readonly waitingCount?: number;
  readonly openPerson: (userId: number) => void;
  /** Something was sent or edited: the list of conversations is out of date. */
  readonly afterSend?: () => void;
}

/** One open conversation. It runs without a screen; `ChatThreadView` draws it. */
export class ChatThread {
  readonly inputs: ThreadInputs;
  readonly visit: AccountVisit;
  readonly chat: CustomerChatService;
  readonly state = new BehaviorSubject<ThreadState>(unopenedThread);
  /** False while another page or tab covers it: nothing counts as read then. */
  readonly inFront = new BehaviorSubject(true);
  /** A manager may stop somebody in the middle of a sentence, and nothing else changes for them. */
  readonly mayWrite = new BehaviorSubject(true);

  readonly loading: ThreadLoading;
  readonly scrolling: ThreadScrolling;
  readonly writing: Writing;
  readonly attaching: Attaching;
  readonly actions: MessageActions;
  readonly choosing: Choosing;
  readonly search: ThreadSearch;
  readonly media: ThreadMedia;

  private readonly things = new Subscription();

  /** Sets nothing off, and neither do the constructors of its parts: that is `open`. */
  constructor(visit: AccountVisit, inputs: ThreadInputs) {
    this.visit = visit;
    this.inputs = inputs;
    this.chat = new CustomerChatService(visit);
    this.loading = new ThreadLoading(this);
    this.scrolling = new ThreadScrolling(this);
    this.writing = new Writing(this);
    this.attaching = new Attaching(this);
    this.actions = new MessageActions(this);
    this.choosing = new Choosing(this);
    this.search = new ThreadSearch(this);
    this.media = new ThreadMedia(this);
  }

  /** To be asked after each `await`. */
  get isClosed(): boolean {
    return this.things.closed;
  }

  /** What it shows needs no toast. */
  get isInSight(): boolean {
    return !this.isClosed && this.inFront.value;
  }

  open(): void {
    this.visit.add(this.things);
    this.writing.start();
    this.attaching.start();
    this.search.start();
    this.loading.start();
    this.add(tellWhatIsOnScreen(this));
  }

  update(change: Partial<ThreadState>): void {
    this.state.next({ ...this.state.value, ...change });
  }

  /** A subscription or a function: it is ended when the conversation closes or its account goes. */
  add(thing: TeardownLogic): void {
    this.things.add(thing);
  }

  close(): void {
    this.things.unsubscribe();
  }
}
