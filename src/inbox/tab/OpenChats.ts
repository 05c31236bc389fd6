import { BehaviorSubject } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { newestAskedFor } from '../../navigation/chatOnScreen.ts';
import type { GroupChatCard } from './GroupChatCard.ts';
import { asItIsNow, conversationOf, type OpenChat, pageKeyOf } from './OpenChat.ts';

/** Where a conversation is shown. Null empties the pane, and closes a page. */
export type ChatPlace = BehaviorSubject<OpenChat | null>;

/** How there is room for conversations. */
export interface RoomForChats {
  isNarrow(): boolean;
  /** A page lies over the tab, and would hide what opens in its pane. */
  isCovered(): boolean;
  /** Ends when the page has closed. */
  push(place: ChatPlace): Promise<unknown>;
}

/** The tab has a screen of its own in a narrow window, and stands beside the talk button in a wide one. */
const paneOf = perVisit((): ChatPlace => new BehaviorSubject<OpenChat | null>(null));

/** What the chat tab has open: one conversation in its pane, and those on pages over it. */
export class OpenChats {
  readonly inPane: ChatPlace;
  private onPages: readonly ChatPlace[] = [];
  private readonly room: RoomForChats;
  private openings = 0;

  constructor(visit: AccountVisit, room: RoomForChats) {
    this.inPane = paneOf(visit);
    this.room = room;
  }

  /** Whoever asks for a message is taken there, also when its conversation is open already. */
  get paneKey(): string {
    const chat = this.inPane.value;
    return chat ? `${pageKeyOf(chat)}-${this.openings}` : '';
  }

  /** Ends when its page has closed again, and at once in the pane. */
  async open(chat: OpenChat): Promise<void> {
    const isNarrow = this.room.isNarrow();
    // What was left in the pane of a window that was wider must not come up behind the page.
    if (isNarrow) this.closePane();
    if (isNarrow || this.room.isCovered()) return this.push(chat);
    if (chat.openAt) this.openings++;
    // A page that is open stays, with what is being written or chosen there.
    else newestAskedFor.next(conversationOf(chat));
    this.inPane.next(chat);
  }

  async push(chat: OpenChat): Promise<void> {
    const place: ChatPlace = new BehaviorSubject<OpenChat | null>(chat);
    this.onPages = [...this.onPages, place];
    await this.room.push(place);
    this.onPages = this.onPages.filter((other) => other !== place);
  }

  closePane(): void {
    this.inPane.next(null);
  }

  /** Gives those that had to close. */
  follow(cards: readonly GroupChatCard[]): readonly OpenChat[] {
    return [this.inPane, ...this.onPages].flatMap((place) => {
      const before = place.value;
      const now = before && asItIsNow(before, cards);
      if (now !== before) place.next(now);
      return before && !now ? before : [];
    });
  }
}
