import type { SentName } from './SentName.ts';

export interface Person {
  readonly userId: number | null;
  readonly name: SentName | null;
}

/** Two people may have one name, and anybody may type another's. Where the channel tells no ids, it has to do. */
export function isTheSamePerson(one: Person, other: Person): boolean {
  return one.userId !== null && other.userId !== null ? one.userId === other.userId : one.name === other.name;
}
