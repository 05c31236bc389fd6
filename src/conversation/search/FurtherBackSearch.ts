import { BehaviorSubject } from 'rxjs';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { valueOrNull } from '../../chat/ChatResult.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

const shortestText = 2;

/** Asks the server for the hits that are not among the shown messages, one request at a time. */
export class FurtherBackSearch {
  /** Always for the present text. */
  readonly found = new BehaviorSubject<readonly ChatMessage[]>([]);
  private readonly thread: ChatThread;
  private text = '';
  private isAsking = false;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  lookFor(text: string): void {
    this.text = text;
    if (this.found.value.length > 0) this.found.next([]);
    if (!this.isAsking) void this.ask();
  }

  private async ask(): Promise<void> {
    const { text, thread } = this;
    if (text.length < shortestText || !AppPermissions.of(prefs()).allows('chat_search')) return;
    this.isAsking = true;
    const answer = await thread.chat.searchMessages(thread.inputs.conversation, text);
    this.isAsking = false;
    if (thread.isClosed) return;
    if (text !== this.text) return this.ask();
    const shown = new Set(thread.state.value.messages.map(({ id }) => id));
    this.found.next((valueOrNull(answer) ?? []).filter(({ id }) => !shown.has(id)));
  }
}
