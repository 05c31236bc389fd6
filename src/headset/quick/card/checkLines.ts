/*
 * Turns the result of a quick test into the list of findings shown for it, each with a translated
 * text and a verdict. Totals come from the result itself, and the successes from its counts.
 * Findings about steps that the test did not have are left out, while presses not received and
 * press-to-talk time are reported regardless.
 */
import { t } from '../../../ui/texts/PttLocalizations.ts';
import { QuickTestResult } from '../records/QuickTestResult.ts';
import { gestureWords } from './gestureWords.ts';

/** One thing that the test found. A remark is neither good nor bad. */
export interface CheckLine {
  readonly id: string;
  readonly text: string;
  readonly ok: boolean | 'remark';
}

export function checkLines(result: QuickTestResult): CheckLine[] {
  const { gestureMap, singleOf, doubleOf, cancelOf, talkStarted, talkStopped, pressToTalkMs: ms } = result;
  const { singleOk, doubleOk, cancelOk, cancelSkipped, notReceived } = QuickTestResult.counts(result);
  // Set only where the headset differs from the usual one tap and double tap; then the texts name
  // its own gestures. Without a map the usual wording stays.
  const own = gestureMap?.asTheAppSays === false ? gestureMap : null;
  const single = { ok: singleOk, all: singleOf };
  const double = { ok: doubleOk, all: doubleOf };
  // The order here is the order shown. The SOS remark needs at least one tap step, so a test that
  // ended before its steps does not claim that SOS was impossible.
  const lines: (CheckLine | false)[] = [
    singleOf > 0 && {
      id: 'single',
      text: own?.talk
        ? t('livedebug.q.singleBy', { ...single, gesture: gestureWords(own.talk) })
        : t('livedebug.q.single', single),
      ok: singleOk === singleOf,
    },
    singleOf > 0 && {
      id: 'talk',
      text: t('livedebug.q.talk', { started: talkStarted, stopped: talkStopped }),
      ok: talkStarted > 0 && talkStopped > 0,
    },
    doubleOf > 0 && {
      id: 'double',
      text: own?.sos
        ? t('livedebug.q.doubleBy', { ...double, gesture: gestureWords(own.sos) })
        : t('livedebug.q.double', double),
      ok: doubleOk === doubleOf,
    },
    cancelOf > 0 && {
      id: 'cancel',
      text: t('livedebug.q.cancel', { ok: cancelOk, all: cancelOf }),
      ok: cancelOk === cancelOf,
    },
    singleOf > 0 && doubleOf === 0 && { id: 'sos-skipped', text: t('livedebug.q.sosSkipped'), ok: 'remark' },
    cancelSkipped > 0 && {
      id: 'cancel-skipped',
      text: t('livedebug.q.cancelSkipped', { n: cancelSkipped }),
      ok: 'remark',
    },
    {
      id: 'not-received',
      text: t('livedebug.q.notReceived', { n: notReceived }),
      ok: notReceived === 0,
    },
    {
      id: 'press-to-talk',
      text: ms === null ? t('livedebug.q.pressToTalkNone') : t('livedebug.q.pressToTalk', { ms }),
      ok: ms !== null,
    },
  ];
  return lines.filter((line) => line !== false);
}
