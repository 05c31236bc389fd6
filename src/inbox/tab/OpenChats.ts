import { BehaviorSubject } from 'rxjs';
import { type ConversationId, keyOf } from '../../messages/ConversationId.ts';
import { GroupChatCard } from './GroupChatCard.ts';
import { conversationOf, type OpenChat } from './OpenChat.ts';

/** How the window shows conversations. */
export interface ChatWindow {
  opensAsItsOwnPage(): boolean;
  /** Ends when the page has closed. */
  push(chat: OpenChat): Promise<unknown>;
}

/** What the chat tab has open: one conversation in its pane, and those on pages over it. */
export class OpenChats {
  readonly inPane = new BehaviorSubject<OpenChat | null>(null);
  /** The one in front. */
  readonly shown = new BehaviorSubject<ConversationId | null>(null);
  private onPages: readonly OpenChat[] = [];
  private readonly window: ChatWindow;

  constructor(window: ChatWindow) {
    this.window = window;
  }

  /** True once a page of its own has closed again; false at once for the pane. */
  async open(chat: OpenChat): Promise<boolean> {
    const asPage = this.window.opensAsItsOwnPage();
    // What was left in the pane of a window that was wider must not come up behind the page.
    this.showInPane(asPage ? null : chat);
    if (asPage) await this.push(chat);
    return asPage;
  }

  async push(chat: OpenChat): Promise<void> {
    this.onPages = [...this.onPages, chat];
    this.tellWhatIsShown();
    await this.window.push(chat);
    this.onPages = this.onPages.filter((other) => other !== chat);
    this.tellWhatIsShown();
  }

  closePane(): void {
    this.showInPane(null);
  }

  /** The pane goes with its card: on to the next channel, and away when the card has gone. */
  follow(cards: readonly GroupChatCard[]): void {
    const chat = this.inPane.value;
    if (chat?.kind !== 'card') return;
    const card = GroupChatCard.find(cards, chat.card.conversation.scope, GroupChatCard.groupIdOf(chat.card));
    if (!card) this.closePane();
    else if (keyOf(card.conversation) === keyOf(chat.card.conversation)) this.showInPane({ ...chat, card });
    else this.showInPane({ kind: 'card', card, openAt: 0, waitingCount: 0 });
  }

  private showInPane(chat: OpenChat | null): void {
    this.inPane.next(chat);
    this.tellWhatIsShown();
  }

  private tellWhatIsShown(): void {
    const chat = this.onPages.at(-1) ?? this.inPane.value;
    this.shown.next(chat && conversationOf(chat));
  }
}
