import { BehaviorSubject } from 'rxjs';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { isPassingFailure, valueOrNull } from '../../chat/ChatResult.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

const shortestText = 2;

/** Asks the server for the hits that are not among the shown messages, one request at a time. */
export class FurtherBackSearch {
  /** Always for the present text. Null where the server could not look for it. */
  readonly found = new BehaviorSubject<readonly ChatMessage[] | null>([]);
  private readonly thread: ChatThread;
  private text = '';
  private isAsking = false;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  lookFor(text: string): void {
    this.text = text;
    if (this.found.value?.length || text.length < shortestText) this.found.next([]);
    if (!this.isAsking) void this.ask();
  }

  /** Once the server answers again. */
  tryAgain(): void {
    if (this.found.value === null && !this.isAsking) void this.ask();
  }

  private async ask(): Promise<void> {
    const { text, thread } = this;
    if (text.length < shortestText || !AppPermissions.of(prefs()).allows('chat_search')) return;
    this.isAsking = true;
    const answer = await thread.chat.searchMessages(thread.inputs.conversation, text);
    this.isAsking = false;
    if (thread.isClosed) return;
    if (text !== this.text) return this.ask();
    if (isPassingFailure(answer)) return this.found.next(null);
    const shown = new Set(thread.state.value.messages.map(({ id }) => id));
    this.found.next((valueOrNull(answer) ?? []).filter(({ id }) => !shown.has(id)));
  }
}
