import { readInt, readObject } from '../host/readers.ts';
import { type JsonObject, textForm } from '../network/contractReaders.ts';

/** One group chat that the person belongs to. */
export interface GroupChat {
  readonly id: number;
  readonly name: string;
  /** The word for its symbol. */
  readonly icon: string;
  readonly people: number;
  readonly mayWrite: boolean;
}

export function readGroupChat(json: JsonObject): GroupChat {
  return {
    id: readInt(json.id) ?? 0,
    name: textForm(json.name),
    icon: textForm(json.icon ?? 'group'),
    people: readInt(json.people) ?? 0,
    mayWrite: json.may_write !== false,
  };
}

export function storedGroupChat({ mayWrite, ...group }: GroupChat): JsonObject {
  return { ...group, may_write: mayWrite };
}

/** The look that the organisation gave to its team chat or its branch chat. It is stored as it stands. */
export interface NamedChat {
  readonly name: string;
  readonly icon: string;
  readonly saying: string;
  readonly colour: string;
}

export function readNamedChat(value: unknown): NamedChat | null {
  const json = readObject(value);
  return (
    json && {
      name: textForm(json.name),
      icon: textForm(json.icon ?? 'group'),
      saying: textForm(json.saying),
      colour: textForm(json.colour),
    }
  );
}
