import { Subject } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { clientKeyFor } from '../../messages/clientKeyFor.ts';
import { type ChatResult, isPassingFailure } from '../ChatResult.ts';
import { CustomerChatService } from '../CustomerChatService.ts';
import { WaitingToSend, waitsForItsAccount } from '../WaitingToSend.ts';
import { sendingToasts } from './sendingWords.ts';
import type { UnsentEdit } from './Unsent.ts';
import { UnsentStore } from './UnsentStore.ts';

export type EditNews =
  | { readonly kind: 'editHeld'; readonly id: number; readonly text: string }
  /** `saved` has the new words where the server took them. */
  | { readonly kind: 'editSettled'; readonly id: number; readonly saved: string | null };

/**
 * The edits of one conversation that the server has not taken yet, a part of its `Outbox`. Each waits for the one before,
 * whose late answer would bring older words back.
 */
export class UnsentEdits {
  /** Heard where the conversation is open. */
  readonly news = new Subject<EditNews>();
  /** Those that wait for the network, by message. */
  readonly held = new Map<number, UnsentEdit>();

  private readonly visit: AccountVisit;
  private readonly conversation: ConversationId;
  private readonly chat: CustomerChatService;
  private readonly store: UnsentStore;
  /** Those that have no answer yet: of each message the newest. */
  private readonly underWay = new Map<number, UnsentEdit>();
  private turn: Promise<unknown> = Promise.resolve();

  constructor(visit: AccountVisit, conversation: ConversationId) {
    this.visit = visit;
    this.conversation = conversation;
    this.chat = new CustomerChatService(visit);
    this.store = UnsentStore.of(visit);
  }

  /** `offline` says that it is held. */
  save(id: number, text: string): Promise<ChatResult> {
    const edit: UnsentEdit = {
      kind: 'edit',
      clientKey: clientKeyFor(text, id),
      conversation: this.conversation,
      text,
      writtenAt: this.store.nextTime(),
      messageId: id,
    };
    const isKept = this.store.keep(edit);
    // Not before: the page may close in between. Taken up again, the older one would bring its words back.
    const older = this.underWay.get(id) ?? this.held.get(id);
    if (older) void this.store.drop(older);
    this.underWay.set(id, edit);
    const saved = this.turn.then(() => this.tryFirst(edit, isKept));
    this.turn = saved;
    return saved;
  }

  hold(edit: UnsentEdit): void {
    const { messageId: id, text } = edit;
    const older = this.held.get(id);
    if (older) void this.store.drop(older);
    this.held.set(id, edit);
    this.news.next({ kind: 'editHeld', id, text });
    this.waiting.hold(`edit:${id}`, () => this.tryAgain(edit));
  }

  /** For a page or an account that is about to go, and hears no answer to what is under way: that goes once more. */
  async sendAtOnce(): Promise<void> {
    const again = [...this.underWay.values()].map(async (edit) => {
      if ((await this.post(edit)).kind === 'ok') await this.store.drop(edit);
    });
    this.turn = Promise.all([this.turn, ...again]);
    await this.turn;
  }

  private get waiting(): WaitingToSend {
    return WaitingToSend.of(this.visit);
  }

  private post({ messageId, text }: UnsentEdit): Promise<ChatResult> {
    return this.chat.editForOutcome(messageId, text);
  }

  private async tryFirst(edit: UnsentEdit, isKept: Promise<boolean>): Promise<ChatResult> {
    const { messageId: id, text } = edit;
    // Past an older edit that still waits, it would be overwritten by that one.
    const isBehind = this.held.has(id);
    const result: ChatResult = isBehind ? { kind: 'offline' } : await this.post(edit);
    if (this.underWay.get(id) === edit) this.underWay.delete(id);
    // In the store, it waits for the account to come back.
    if (this.visit.isOver && result.kind !== 'ok') return result;
    if (result.kind === 'offline') {
      this.hold(edit);
      void isKept.then((outlastsThePage) => outlastsThePage || sendingToasts.waitsInThisPageOnly());
      if (isBehind) void this.waiting.flush();
      return result;
    }
    void this.store.drop(edit);
    if (result.kind === 'ok') this.news.next({ kind: 'editSettled', id, saved: text });
    return result;
  }

  private async tryAgain(edit: UnsentEdit): Promise<ChatResult> {
    const { messageId: id, text } = edit;
    const result = await this.post(edit);
    if (result.kind === 'dropped' || this.visit.isOver) return waitsForItsAccount;
    if (isPassingFailure(result)) return result;
    void this.store.drop(edit);
    const isOvertaken = this.held.get(id) !== edit;
    if (isOvertaken) return result;
    this.held.delete(id);
    const isSaved = result.kind === 'ok';
    if (!isSaved) sendingToasts.editFailed(result);
    this.news.next({ kind: 'editSettled', id, saved: isSaved ? text : null });
    return result;
  }
}
