import type { SosModel } from '../../channel/records/SosModel.ts';
import { callerOf } from '../../people/callerOf.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

/** Null while nobody does. */
export function whoNeedsHelp(calls: readonly SosModel[]): string | null {
  if (calls.length === 0) return null;
  // Somebody may call from two devices, and two people may have one name.
  const callers = new Map(calls.map(callerOf).map(({ userId, name }) => [userId ?? name, name]));
  const names = [...callers.values()].filter(Boolean).join(', ');
  return names ? t('ptt.needsHelp', { names }) : t('ptt.emergency');
}
