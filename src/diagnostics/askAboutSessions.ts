/*
 * Puts a question about debug sessions to the server and folds its possible answers into one
 * reply, so that callers branch on ok alone. A null status means that no HTTP answer came, as when
 * offline or cancelled.
 */
import { askTheServer, type Question } from '../account/requests/askTheServer.ts';
import { readObject } from '../host/readers.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { bodyOfSuccess } from '../network/ServerAnswer.ts';

export type SessionReply =
  | { readonly ok: true; readonly data: JsonObject }
  | { readonly ok: false; readonly status: number | null; readonly why: string };

/** Asks below `/debug/sessions`. Each of the segments stays one, whatever it holds. */
export async function askAboutSessions(
  segments: readonly string[],
  question: Question,
): Promise<SessionReply> {
  // A segment 'a/b' goes out as 'a%2Fb'.
  const answer = await askTheServer(
    ['/debug/sessions', ...segments.map(encodeURIComponent)].join('/'),
    question,
  );
  if (answer.kind === 'offline') return { ok: false, status: null, why: `network: ${answer.why}` };
  if (answer.kind === 'dropped') return { ok: false, status: null, why: 'network: cancelled' };
  const body = bodyOfSuccess(answer);
  if (!body) return { ok: false, status: answer.status, why: `http ${answer.status}` };
  // A success without a readable data object still counts, as an empty one.
  return { ok: true, data: readObject(body.data) ?? {} };
}
