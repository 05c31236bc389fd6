import { type JsonObject, parseInteger, textForm } from '../network/contractReaders.ts';
import { DirectoryNames } from './DirectoryNames.ts';
import { intAt } from './fields.ts';
import { markedLines } from './markedLines.ts';

const marker = 'CORVANE-CONTACT';

/** A colleague's card, sent as a message. */
export interface SharedContact {
  readonly userId: number;
  readonly name: string;
}

export function sharedContactFrom(json: JsonObject | null): SharedContact | null {
  const userId = (json && intAt(json, 'user_id')) ?? 0;
  return userId > 0 ? { userId, name: textForm(json?.name) } : null;
}

export function contactCardText({ userId, name }: SharedContact): string {
  return `${marker} ${userId}\n${name}`;
}

/**
 * The card that a message carries: the server's record, or else what its text says. Anybody can type one with the id of
 * one colleague and the name of another, so whoever the directory names is called by that.
 */
export function contactOf(message: { contact: SharedContact | null; body: string }): SharedContact | null {
  const contact = message.contact ?? contactInText(message.body);
  return (
    contact && {
      ...contact,
      name: DirectoryNames.instance.nameOr(contact.name.trim() || 'A colleague', contact.userId),
    }
  );
}

function contactInText(body: string): SharedContact | null {
  const lines = markedLines(body, marker);
  const userId = parseInteger(lines?.words[0] ?? '') ?? 0;
  return userId > 0 ? { userId, name: lines?.secondLine ?? '' } : null;
}
