import { t } from '../../../ui/texts/PttLocalizations.ts';
import { PressOutcomeWord } from '../../runs/PressLine.ts';
import type { QuickStep } from '../records/QuickStep.ts';

/** How a step went. That an SOS would have been sent matters most. */
export function settledWords({ practiceWouldSend, safetyCancel, result, first }: QuickStep): string {
  if (practiceWouldSend) return t('livedebug.q.practiceWouldSend');
  if (safetyCancel) return t('livedebug.q.safetyCancelled');
  if (result === 'worked') return t('livedebug.q.worked');
  if (result === 'wrong')
    return t('livedebug.q.wrong', { got: PressOutcomeWord.label(first?.got ?? 'nothing') });
  return t('livedebug.q.missed');
}
