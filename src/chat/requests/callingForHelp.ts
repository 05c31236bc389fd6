/*
 * Sends a call for help as a chat message, and afterwards a voice recording that belongs to it.
 * The two are separate requests, so the call doesn't wait for the recording. The message id from
 * the first answer is what ties the second to it.
 */
import { ServerClock } from '../../account/requests/ServerClock.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { callForHelpText } from '../../messages/callForHelpText.ts';
import { optionalInt } from '../../network/contractReaders.ts';
import type { ChatResult } from '../ChatResult.ts';
import { act, notAsked, writeToChat } from './askTheChat.ts';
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

/** `messageId` is 0 when the server took the call without naming its message. */
export interface SosSent {
  readonly messageId: number;
}

export interface SosVoice {
  readonly file: File;
  readonly durationMs: number;
  readonly levels: string;
}

const voiceTakesAtMost = 120_000;

export async function callForHelp(
  visit: AccountVisit,
  conversation: ConversationId,
  { clientKey, displayName, position }: CallForHelp,
): Promise<ChatResult<SosSent>> {
  // The conversation's keys are taken directly, without the check in `addressOf` that could end in
  // a refusal or in `offline`. With no position, all four position fields are left out.
  const body = {
    kind: 'sos',
    client_key: clientKey,
    body: callForHelpText(displayName),
    ...(position && {
      latitude: position.latitude,
      longitude: position.longitude,
      position_source: position.isLive ? 'live' : 'last_known',
      position_at: position.at ? ServerClock.stamp(position.at) : undefined,
    }),
    ...scopeParams(conversation),
  };
  const result = await writeToChat(visit, 'send', { body }, doneOrCreated);
  if (result.kind !== 'ok') return result;
  // A missing id is no failure, since the call itself was taken. The 0 only means that no voice
  // can be attached.
  return { kind: 'ok', value: { messageId: optionalInt(result.value, 'id') ?? 0 } };
}

export async function attachSosVoice(
  visit: AccountVisit,
  messageId: number,
  { file, durationMs, levels }: SosVoice,
): Promise<ChatResult> {
  // Catches the 0 from `callForHelp` before a request is made.
  if (messageId <= 0) return notAsked;
  const body = new FormData();
  body.set('message_id', String(messageId));
  // A length of 0 and empty levels are left out rather than sent; 1499.6 is sent as `1500`.
  if (durationMs > 0) body.set('duration_ms', String(Math.round(durationMs)));
  if (levels) body.set('levels', levels);
  body.set('voice', file);
  return act(visit, 'sos/voice', { body, timeout: voiceTakesAtMost });
}
