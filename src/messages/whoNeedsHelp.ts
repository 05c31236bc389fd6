/*
 * Makes one line out of all the calls. If they yield no names, the general emergency words stand
 * in, so null means that there are no calls.
 */
import type { SosModel } from '../channel/records/SosModel.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { callerOf, namesOfCallers } from './callerOf.ts';

/** Null while nobody does. */
export function whoNeedsHelp(calls: readonly SosModel[]): string | null {
  if (calls.length === 0) return null;
  const names = namesOfCallers(calls.map(callerOf));
  return names.length > 0 ? t('ptt.needsHelp', { names }) : t('ptt.emergency');
}
