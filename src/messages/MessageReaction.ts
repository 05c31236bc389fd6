/*
 * Reads the emoji reactions under a message and the people who gave them, and cuts an emoji down
 * to what may be drawn. Both list readers work entry by entry and leave out what is unusable, so
 * one bad entry doesn't cost the rest. The emoji is kept as it was sent; `reactionToRead` shortens
 * it only for drawing.
 */
import { readList } from '../host/readers.ts';
import { type JsonObject, textForm } from '../network/contractReaders.ts';
import { charactersOf } from '../ui/charactersOf.ts';
import { withoutDirectionControls } from '../ui/texts/withoutDirectionControls.ts';
import { withoutTowersOfMarks } from '../ui/texts/withoutTowersOfMarks.ts';
import { intAt, orNull, personName } from './fields.ts';

/** One emoji under a message, with everybody who gave it. */
export interface MessageReaction {
  readonly emoji: string;
  readonly count: number;
  readonly mine: boolean;
  readonly people: readonly ReactionPerson[];
}

export interface ReactionPerson {
  readonly id: number;
  readonly name: string;
  readonly hasAvatar: boolean;
  readonly emoji: string;
}

export function readReactions(value: unknown): MessageReaction[] {
  // A null from `orNull` becomes an empty list, which `flatMap` drops.
  return readList(value)
    .flatMap((one) => orNull(one, reactionFrom) ?? [])
    .filter(({ emoji }) => emoji !== '');
}

export function readReactionPeople(value: unknown): ReactionPerson[] {
  return readList(value)
    .flatMap((one) => orNull(one, personFrom) ?? [])
    .filter(({ id }) => id > 0);
}

/** What is drawn of it. Servers take any short text, which would write over somebody's message, or into it. */
export function reactionToRead(emoji: string): string {
  const text = withoutDirectionControls(emoji).trim();
  // Only the first visible character as a reader counts them is kept: "ok" gives "o". Empty text
  // has no segment at 0 and gives an empty string.
  return withoutTowersOfMarks(charactersOf(text).containing(0)?.segment ?? '');
}

function reactionFrom(json: JsonObject): MessageReaction {
  return {
    emoji: textForm(json.emoji),
    count: intAt(json, 'count') ?? 0,
    mine: json.mine === true,
    people: readReactionPeople(json.people),
  };
}

function personFrom(json: JsonObject): ReactionPerson {
  // Either key may hold the id. With neither it is 0, and `readReactionPeople` then drops the
  // person.
  const id = intAt(json, 'id') ?? intAt(json, 'user_id') ?? 0;
  return {
    id,
    name: personName(json.name, id),
    hasAvatar: json.has_avatar === true,
    emoji: textForm(json.emoji),
  };
}
