import { isTheSamePerson } from '../channel/records/isTheSamePerson.ts';
import type { SosAlert } from '../channel/records/SosAlert.ts';
import type { SosModel } from '../channel/records/SosModel.ts';
import { notice } from './alerts/phrasings.ts';
import { DirectoryNames } from './DirectoryNames.ts';

export interface Caller {
  readonly userId: number | null;
  readonly name: string;
}

/** Who calls for help: the channel tells only their connection and what they are called there. */
export function callerOf({ socketId, name, ...call }: SosModel | SosAlert): Caller {
  const known = 'userId' in call ? call.userId : null;
  const userId = known ?? DirectoryNames.instance.whoseConnection(socketId);
  return { userId, name: DirectoryNames.instance.nameOr(name.trim(), userId) };
}

/** Somebody may call from two devices, and two people may have one name. Empty where nobody has any. */
export function namesOfCallers(callers: readonly Caller[]): string[] {
  const names = [...new Map(callers.map(({ userId, name }) => [userId ?? name, name])).values()];
  return names.some(Boolean) ? names.map((name) => name || notice('someone')) : [];
}

/** Also over another connection. */
export const isFromTheSame = (one: SosModel, other: SosModel): boolean =>
  isTheSamePerson({ ...callerOf(one), name: one.name }, { ...callerOf(other), name: other.name });
