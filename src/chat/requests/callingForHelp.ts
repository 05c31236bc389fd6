import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { callForHelpText } from '../../messages/callForHelpText.ts';
import { optionalInt } from '../../network/contractReaders.ts';
import { mayHaveBeenDone } from '../../network/ServerAnswer.ts';
import type { ChatResult } from '../ChatResult.ts';
import { act, askTheChat, notAsked, outcomeOf } from './askTheChat.ts';
import { scopeParams } from './scopeParams.ts';
import { doneOrCreated } from './writing.ts';

export interface CallForHelp {
  /** The same for every try of one call, so that phones ring once. */
  readonly clientKey: string;
  readonly displayName: string;
  readonly position: {
    readonly latitude: number;
    readonly longitude: number;
    /** False for where the device was found last. */
    readonly isLive: boolean;
    readonly at: Date | null;
  } | null;
}

export type CallForHelpOutcome =
  /** `messageId` is 0 when the server took the call without naming its message. */
  | { readonly kind: 'told'; readonly messageId: number }
  /** No answer came: phones may be ringing all the same. */
  | { readonly kind: 'perhapsTold' }
  | { readonly kind: 'notTold' };

export interface SosVoice {
  readonly file: File;
  readonly durationMs: number;
  readonly levels: string;
}

const voiceTakesAtMost = 120_000;

export async function callForHelp(
  visit: AccountVisit,
  conversation: ConversationId,
  { displayName, position, clientKey }: CallForHelp,
): Promise<CallForHelpOutcome> {
  const body = {
    kind: 'sos',
    client_key: clientKey,
    body: callForHelpText(displayName),
    ...(position && {
      latitude: position.latitude,
      longitude: position.longitude,
      position_source: position.isLive ? 'live' : 'last_known',
      position_at: position.at?.toISOString(),
    }),
    ...scopeParams(conversation),
  };
  const answer = await askTheChat(visit, 'send', { body });
  const result = outcomeOf(answer, doneOrCreated);
  if (result.kind === 'ok') return { kind: 'told', messageId: optionalInt(result.value, 'id') ?? 0 };
  return { kind: mayHaveBeenDone(answer) ? 'perhapsTold' : 'notTold' };
}

export async function attachSosVoice(
  visit: AccountVisit,
  messageId: number,
  { file, durationMs, levels }: SosVoice,
): Promise<ChatResult> {
  if (messageId <= 0) return notAsked;
  const body = new FormData();
  body.set('message_id', String(messageId));
  if (durationMs > 0) body.set('duration_ms', String(Math.round(durationMs)));
  if (levels) body.set('levels', levels);
  body.set('voice', file);
  return act(visit, 'sos/voice', { body, timeout: voiceTakesAtMost });
}
