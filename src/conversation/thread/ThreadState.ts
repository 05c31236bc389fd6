import type { Echo } from '../../chat/outbox/Outbox.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';

/** What the parts of an open conversation share. What only one of them needs stays with that one. */
export interface ThreadState {
  /** Nothing has been shown yet. */
  readonly loading: boolean;
  /** As the server last gave them, with the person's unconfirmed changes laid over them; the oldest first. */
  readonly messages: readonly ChatMessage[];
  /** Texts sent from here that the server has not returned yet. Their ids are below 0. */
  readonly echoes: readonly Echo[];
  /** Reactions that the server has not confirmed, by message. The empty text takes one off. */
  readonly pendingMarks: ReadonlyMap<number, string>;
  /** Edits that the server has not confirmed, by message. */
  readonly pendingEdits: ReadonlyMap<number, string>;
  /** Messages on their way out after a deletion. */
  readonly leaving: ReadonlySet<number>;
  /** The message above which the "New messages" line stands. */
  readonly dividerAt: number | null;
  /** The message around which old ones are shown; null while the latest are. */
  readonly anchor: number | null;
}

export const unopenedThread: ThreadState = {
  loading: true,
  messages: [],
  echoes: [],
  pendingMarks: new Map(),
  pendingEdits: new Map(),
  leaving: new Set(),
  dividerAt: null,
  anchor: null,
};

/** What the list, the search and the jumps work on. */
export function visibleMessages({ messages, echoes }: ThreadState): readonly ChatMessage[] {
  return [...messages, ...echoes].filter((message) => !message.deleted);
}
