/*
 * Reads which actions the server allows on a message, and combines the rights of several chosen
 * messages into one set. Each right has its own default, so a message without any record of rights
 * still gets a full set. `rightsAcross` takes such sets and yields another of the same shape.
 */
import { readBool } from '../host/readers.ts';
import { type JsonObject, unreadable } from '../network/contractReaders.ts';

/** What this person may do with one message. */
export interface MessageRights {
  readonly reply: boolean;
  readonly quote: boolean;
  readonly forward: boolean;
  readonly copy: boolean;
  readonly edit: boolean;
  readonly delete: boolean;
  readonly deleteForMe: boolean;
  readonly select: boolean;
  readonly react: boolean;
  readonly pin: boolean;
  readonly save: boolean;
  readonly info: boolean;
  /**
   * With several messages chosen this is false, even if each of them allows it.
   */
  readonly seeSos: boolean;
}

export function messageRightsFrom(json: JsonObject | null): MessageRights {
  // Only a missing or null value takes the default. One that is there but can't be read as a
  // boolean is reported as unreadable, so it never passes for a permission.
  const right = (key: string, usual: boolean) =>
    readBool(json?.[key] ?? usual) ?? unreadable(`${key} must be true or false.`);
  return {
    reply: right('reply', true),
    quote: right('quote', true),
    forward: right('forward', true),
    copy: right('copy', true),
    edit: right('edit', false),
    delete: right('delete', false),
    deleteForMe: right('delete_for_me', true),
    select: right('select', true),
    react: right('react', true),
    pin: right('pin', true),
    save: right('save', true),
    info: right('info', false),
    seeSos: right('see_sos', false),
  };
}

/** The rights that hold for every one of the chosen messages. */
export function rightsAcross(chosen: readonly MessageRights[]): MessageRights {
  // `every` is true of an empty list, so without the length check choosing nothing would grant
  // every right.
  const all = (right: keyof MessageRights) => chosen.length > 0 && chosen.every((rights) => rights[right]);
  return {
    reply: all('reply'),
    quote: all('quote'),
    forward: all('forward'),
    copy: all('copy'),
    edit: all('edit'),
    delete: all('delete'),
    deleteForMe: all('deleteForMe'),
    select: all('select'),
    react: all('react'),
    pin: all('pin'),
    save: all('save'),
    info: all('info'),
    seeSos: chosen.length === 1 && all('seeSos'),
  };
}
