import type { SosModel } from '../channel/records/SosModel.ts';
import { DirectoryNames } from './DirectoryNames.ts';

/** Who calls for help: the channel tells only their connection and what they are called there. */
export function callerOf({ socketId, name }: SosModel): { userId: number | null; name: string } {
  const userId = DirectoryNames.instance.whoseConnection(socketId);
  return { userId, name: DirectoryNames.instance.nameOr(name.trim(), userId) };
}

/** Somebody may call from two devices, and two people may have one name. */
export function namesOfCallers(calls: readonly SosModel[]): string[] {
  const callers = new Map(calls.map(callerOf).map(({ userId, name }) => [userId ?? name, name]));
  return [...callers.values()].filter(Boolean);
}

/** Also over another connection. Where the channel tells no ids, the name has to do. */
export function isFromTheSame(one: SosModel, other: SosModel): boolean {
  const [theirs, others] = [callerOf(one), callerOf(other)];
  return theirs.userId !== null && others.userId !== null
    ? theirs.userId === others.userId
    : one.name === other.name;
}
