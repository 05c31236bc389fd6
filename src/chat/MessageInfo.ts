/*
 * Turns the server's JSON about one message into three totals and a list of receipts. The totals
 * have fields of their own and aren't counted from the receipts, so the two can differ. A total
 * that is absent becomes 0.
 */
import { personName } from '../messages/fields.ts';
import { type JsonObject, optionalInt, textForm } from '../network/contractReaders.ts';
import { readEach } from './requests/askTheChat.ts';

/** Who got one message, and who read it. */
export interface MessageInfo {
  readonly recipientCount: number;
  readonly deliveredCount: number;
  readonly readCount: number;
  readonly receipts: readonly MessageReceipt[];
}

export interface MessageReceipt {
  readonly memberId: number;
  readonly memberName: string;
  readonly hasPicture: boolean;
  readonly delivered: boolean;
  readonly read: boolean;
  /** How long ago, in the server's words. */
  readonly readWhenText: string | null;
  readonly deliveredWhenText: string | null;
}

export function readMessageInfo(json: JsonObject): MessageInfo {
  return {
    recipientCount: optionalInt(json, 'recipients_total') ?? 0,
    deliveredCount: optionalInt(json, 'delivered_total') ?? 0,
    readCount: optionalInt(json, 'read_total') ?? 0,
    receipts: readEach(json.recipients, readReceipt),
  };
}

/**
 * Whether a time is there decides `delivered` and `read`; null or a missing field means no. The
 * texts come from other fields, so `read` can be true while `readWhenText` is null.
 */
function readReceipt(json: JsonObject): MessageReceipt {
  const memberId = optionalInt(json, 'user_id') ?? 0;
  return {
    memberId,
    memberName: personName(json.name, memberId),
    hasPicture: json.has_avatar === true,
    delivered: (json.delivered_at ?? null) !== null,
    read: (json.read_at ?? null) !== null,
    readWhenText: textForm(json.read_ago) || null,
    deliveredWhenText: textForm(json.delivered_ago) || null,
  };
}
