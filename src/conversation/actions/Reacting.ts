import { perVisit } from '../../account/visit/perVisit.ts';
import { type ChatResult, isPassingFailure } from '../../chat/ChatResult.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { isOnTheServer } from '../../messages/isOnTheServer.ts';
import type { MessageReaction } from '../../messages/MessageReaction.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { guessReactions } from './guessReactions.ts';
import { sayNotDone } from './sayNotDone.ts';

type Reactions = readonly MessageReaction[];

interface Choice {
  readonly messageId: number;
  readonly mark: string;
  /** What a refusal goes back to: never the guess for an earlier choice. */
  readonly before: Reactions;
}

/** By message, also after its conversation was left: an older choice that found no network must not replace it. */
const latestChoices = perVisit(() => new Map<number, Choice>());

/** Shows the own mark at once, corrects it by the server's answer, and holds it while there is no network. */
export class Reacting {
  private readonly thread: ChatThread;
  /** By message. Only the answer to the latest choice counts. */
  private readonly unconfirmed = new Map<number, Choice>();

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  async react(message: ChatMessage, mark: string): Promise<void> {
    if (!isOnTheServer(message)) return;
    const { id: messageId } = message;
    const { messages } = this.thread.state.value;
    const { reactions } = messages.find(({ id }) => id === messageId) ?? message;
    const choice = { messageId, mark, before: this.unconfirmed.get(messageId)?.before ?? reactions };
    this.unconfirmed.set(messageId, choice);
    const latest = latestChoices(this.thread.visit).set(messageId, choice);
    this.show(messageId, guessReactions(reactions, mark, messages));

    const waiting = WaitingToSend.of(this.thread.visit);
    const waitKey = `mark:${messageId}`;
    waiting.drop(waitKey);
    const result = await this.thread.chat.react(messageId, mark);
    if (result.kind !== 'offline') this.settle(choice, result);
    else if (latest.get(messageId) === choice) waiting.hold(waitKey, () => this.sendHeld(choice));
  }

  private async sendHeld(choice: Choice): Promise<ChatResult<Reactions>> {
    const result = await this.thread.chat.react(choice.messageId, choice.mark);
    if (!isPassingFailure(result)) this.settle(choice, result);
    return result;
  }

  private settle(choice: Choice, result: ChatResult<Reactions>): void {
    if (result.kind === 'dropped' || !this.isLatest(choice)) return;
    this.unconfirmed.delete(choice.messageId);
    if (this.thread.isClosed) return;
    this.show(choice.messageId, result.kind === 'ok' ? result.value : choice.before);
    // A load that is under way would take the mark off again, and a server in trouble may have it.
    void this.thread.loading.refresh();
    sayNotDone(result, 'That could not be saved.');
  }

  private isLatest(choice: Choice): boolean {
    return this.unconfirmed.get(choice.messageId) === choice;
  }

  private show(messageId: number, reactions: Reactions): void {
    const { messages } = this.thread.state.value;
    this.thread.update({
      messages: messages.map((message) => (message.id === messageId ? { ...message, reactions } : message)),
      pendingMarks: new Map([...this.unconfirmed].map(([id, { mark }]) => [id, mark])),
    });
  }
}
