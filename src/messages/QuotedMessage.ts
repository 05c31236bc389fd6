/*
 * Reads the message that a reply answers and puts it into the short text above that reply. The
 * body is already cut to a preview when it is read, and `quotedPreview` then chooses between that
 * and fixed words.
 */
import { type JsonObject, textForm } from '../network/contractReaders.ts';
import { askedForHelp, isCallForHelpText } from './callForHelpText.ts';
import { chatMessagePreview } from './chatMessagePreview.ts';
import type { MessageKind } from './contentOf.ts';
import { intAt, personName } from './fields.ts';
import { inOneLine } from './inOneLine.ts';
import { kindNamed } from './messageKinds.ts';

/** The message that a reply answers. */
export interface QuotedMessage {
  readonly id: number;
  /**
   * Empty where the server sends a blank name: `personName` is asked only when there is something
   * to read.
   */
  readonly sender: string;
  readonly body: string;
  readonly deleted: boolean;
  readonly kind: MessageKind;
}

export function quotedMessageFrom(json: JsonObject | null): QuotedMessage | null {
  // A missing id becomes 0, and ids below 1 mean that there is no quote.
  const id = (json && intAt(json, 'id')) ?? 0;
  if (!json || id < 1) return null;
  return {
    id,
    sender: textForm(json.sender).trim() && personName(json.sender),
    body: chatMessagePreview(textForm(json.body)),
    deleted: json.deleted === true,
    kind: kindNamed(textForm(json.kind)),
  };
}

/** What the quote above a reply says. */
export function quotedPreview({ deleted, kind, body }: QuotedMessage): string {
  // Comes first, so that a body or kind sent along with a deleted message is not shown.
  if (deleted) return 'Message deleted';
  if (kind === 'sos' || isCallForHelpText(body)) return askedForHelp;
  return inOneLine(body, kind);
}
