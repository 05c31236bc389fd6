/*
 * Puts the end of a restriction into one sentence, with date, time of day and time left in the
 * app's language. Permanent goes before any end that was sent.
 */
import { appLanguageController } from '../../ui/texts/appLanguageController.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { ActiveRestriction } from './ActiveRestriction.ts';

const minute = 60_000;
const hour = 60 * minute;

/** How long a restriction lasts, in words; null when nobody has said. */
export function restrictionTimeLine({ permanent, endsAt }: ActiveRestriction, now: number): string | null {
  if (permanent) return t('restriction.permanent');
  if (!endsAt) return null;
  const left = endsAt.getTime() - now;
  // An end that is exactly now has not passed yet and reads 1 minute left.
  if (left < 0) return t('restriction.ended');
  const locale = appLanguageController.value;
  return t('restriction.until', {
    date: endsAt.toLocaleDateString(locale, { dateStyle: 'medium' }),
    time: endsAt.toLocaleTimeString(locale, { timeStyle: 'short' }),
    left: left >= hour ? count(left / hour, 'hour') : count(Math.max(left / minute, 1), 'minute'),
  });
}

/**
 * Rounds down: 119 minutes arrive as 1.98 hours and read 1 hour.
 */
function count(amount: number, unit: 'hour' | 'minute'): string {
  const n = Math.floor(amount);
  return t(`restriction.${unit}${n === 1 ? '' : 's'}Left`, { n });
}
