import type { Echo } from '../../chat/outbox/Outbox.ts';
import { type ChatMessage, withPendingEdit } from '../../messages/ChatMessage.ts';
import { guessReactions } from '../actions/guessReactions.ts';
import { keepUnchanged, sameData } from './keepUnchanged.ts';
import type { ThreadState } from './ThreadState.ts';

/** The server's messages with the person's unconfirmed changes laid over them, and what is still unconfirmed. */
export function mergeAnswer(
  state: ThreadState,
  answer: readonly ChatMessage[],
): Pick<ThreadState, 'messages' | 'echoes' | 'pendingEdits'> {
  const pendingEdits = new Map(state.pendingEdits);
  const merged = answer.map((given) => {
    const mark = state.pendingMarks.get(given.id);
    const edit = pendingEdits.get(given.id);
    const message =
      mark === undefined ? given : { ...given, reactions: guessReactions(given.reactions, mark, answer) };
    if (edit !== undefined && edit !== given.body) return withPendingEdit(message, edit);
    pendingEdits.delete(given.id);
    return message;
  });
  return {
    messages: keepUnchanged(state.messages, merged, ({ id }) => id, looksTheSame),
    echoes: notYetReturned(state.echoes, answer),
    pendingEdits: pendingEdits.size === state.pendingEdits.size ? state.pendingEdits : pendingEdits,
  };
}

/** The server's "2 minutes ago" changes by itself, and is shown only where a message has no time. */
function looksTheSame(before: ChatMessage, fresh: ChatMessage): boolean {
  return sameData(before, fresh.at ? { ...fresh, ago: before.ago } : fresh);
}

/** Each own message of the server's accounts for one echo with its words, written before it was listed. */
function notYetReturned(echoes: readonly Echo[], answer: readonly ChatMessage[]): readonly Echo[] {
  let left = echoes;
  for (const { id, body } of answer.filter(({ mine }) => mine)) {
    const fits = (echo: Echo) => id > echo.writtenAfter && echo.body.trim() === body.trim();
    const returned = left.find(fits);
    if (!returned) continue;
    // The next answer lists the message again, and it must not account for a second one then.
    left = left
      .filter((echo) => echo !== returned)
      .map((echo) => (fits(echo) ? { ...echo, writtenAfter: id } : echo));
  }
  return left;
}
