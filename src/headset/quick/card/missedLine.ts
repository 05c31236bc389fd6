/*
 * Describes one failed step in a single line: its number, what was asked, what arrived, and then
 * at most one addition. The request is worded by the kind of step and its gesture, and the outcome
 * by the same helper for the first and the second try.
 */
import { t } from '../../../ui/texts/PttLocalizations.ts';
import { PressOutcomeWord } from '../../runs/PressLine.ts';
import { type QuickStep, QuickStepKind } from '../records/QuickStep.ts';
import type { QuickTry } from '../records/QuickTry.ts';
import { gestureWords } from './gestureWords.ts';

/** What was asked in a step that did not work, and what the phone received. */
export function missedLine(step: QuickStep): string {
  const { step: n, first, retry } = step;
  const line = t('livedebug.q.missedLine', { n, what: whatWasAsked(step), got: said(step.got, first) });
  // This comes before the retry, so a second try that worked cannot hide that an SOS would have
  // gone out.
  if (step.practiceWouldSend) return `${line}. ${t('livedebug.q.practiceWouldSend')}`;
  if (!retry) return line;
  const second =
    retry.result === 'worked'
      ? t('livedebug.q.secondTryWorked')
      : t('livedebug.q.secondTry', { got: said(retry.got ?? 'nothing', retry) });
  return `${line}. ${second}`;
}

function whatWasAsked({ kind, gesture }: QuickStep): string {
  // A headset with its own gestures needs them named: an SOS step done by holding is not called a
  // double-tap.
  const isUsual = gesture === QuickStepKind.usualGesture(kind);
  const values = { gesture: gestureWords(gesture) };
  switch (kind) {
    case 'cancel':
      return isUsual ? t('livedebug.q.whatCancel') : t('livedebug.q.whatCancelBy', values);
    case 'double_tap':
      return isUsual ? t('livedebug.q.whatDouble') : t('livedebug.q.whatSosBy', values);
    case 'tap':
      return isUsual ? t('livedebug.q.whatTap') : values.gesture;
  }
}

function said(got: string, from: QuickTry | null): string {
  // There may be no try at all, and so no key to name.
  const key = from?.firstKey;
  switch (got) {
    case 'nothing':
      return t('livedebug.q.gotNothing');
    case 'heard_only':
    case 'not_acted':
      return t('livedebug.q.gotKeyOnly', { key: key ?? '?' });
    default: {
      const outcome = PressOutcomeWord.label(got);
      return key ? t('livedebug.q.gotOutcome', { outcome, key }) : outcome;
    }
  }
}
