/*
 * Draws a finished result from top to bottom: the verdict, what the headset's gestures do, the
 * checks, the warnings, the steps that failed, how the upload stands, and the buttons. It works
 * nothing out about the test itself. Judgement comes from QuickTestResult, wording from helpers
 * such as checkLines and missedLine, and the parts here decide what is shown and with which mark.
 * Starting again is barred off a channel and while a test is already starting.
 */
import Copy from '~icons/material-symbols/content-copy-outline-rounded';
import Replay from '~icons/material-symbols/replay-rounded';
import { inAndroidHost } from '../../../host/inAndroidHost.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { t } from '../../../ui/texts/PttLocalizations.ts';
import { Note } from '../../Note.tsx';
import { gestures } from '../records/Gesture.ts';
import type { HeadsetGestureMap } from '../records/HeadsetGestureMap.ts';
import { QuickTestResult } from '../records/QuickTestResult.ts';
import { type CheckLine, checkLines } from './checkLines.ts';
import { mapWords } from './gestureWords.ts';
import { Mark } from './Mark.tsx';
import { missedLine } from './missedLine.ts';
import type { QuickHeadsetTestCardProps } from './QuickHeadsetTestCard.tsx';
import styles from './Result.module.css';
import { uploadLine } from './uploadLine.ts';

/** What the test found, and whether support has it. */
export function Result(props: QuickHeadsetTestCardProps & { result: QuickTestResult }) {
  const { result, onCopyReport } = props;
  // The map is shown only if every gesture was tried. With no map the optional length is
  // undefined, and with one gesture tried out of three it is 1, so the comparison fails in both
  // cases and a half-learned headset is not described.
  const { gestureMap, practiceWouldSend } = result;
  return (
    <div className={styles.panel} data-testid="quick-test-result">
      <p className={styles.verdict} role="status" data-testid="quick-test-verdict">
        {verdictWords(result)}
      </p>
      {gestureMap?.tried.length === gestures.length && <WhatTheHeadsetDoes map={gestureMap} />}
      <ul className={styles.checks}>
        {checkLines(result).map((line) => (
          <Check key={line.id} line={line} />
        ))}
      </ul>
      {practiceWouldSend > 0 && (
        <Note warns testId="quick-test-practice-sent">
          {t('livedebug.q.practiceSent', { n: practiceWouldSend })}
        </Note>
      )}
      {result.session !== null && (
        <strong data-testid="quick-test-session">{t('livedebug.q.session', { code: result.session })}</strong>
      )}
      <Missed result={result} />
      {result.safetyCancels > 0 && result.end !== 'left_page' && (
        <Note testId="quick-test-safety">{t('livedebug.q.safetyCancelled')}</Note>
      )}
      {result.sosRanOut && (
        <Note warns testId="quick-test-sos-ran-out">
          {t('livedebug.q.sosRanOut')}
        </Note>
      )}
      {result.talkMayBeOn && (
        <Note warns testId="quick-test-talk-on">
          {t('livedebug.q.talkStillOn')}
        </Note>
      )}
      <Upload {...props} />
      <div className={styles.buttons}>
        {onCopyReport && (
          <Button
            kind="outlined"
            wide
            icon={<Copy />}
            data-testid="quick-test-copy-report"
            onClick={onCopyReport}
          >
            {t('livedebug.q.copyReport')}
          </Button>
        )}
        <Button
          big
          wide
          icon={<Replay />}
          disabled={!props.onChannel || props.starting}
          data-testid="quick-test-again"
          onClick={props.onStart}
        >
          {t('livedebug.q.again')}
        </Button>
        <Button kind="text" wide data-testid="quick-test-close" onClick={props.onClose}>
          {t('livedebug.q.close')}
        </Button>
      </div>
    </div>
  );
}

/**
 * The keys have to cover every verdict that can come back, since the lookup has no fallback.
 */
const verdicts = {
  good: 'livedebug.q.allGood',
  no_talk_gesture: 'livedebug.q.noTalkGesture',
  no_sos_gesture: 'livedebug.q.noSosGesture',
  some_lost: 'livedebug.q.someBad',
} as const;

function verdictWords(result: QuickTestResult): string {
  // The end is looked at before the verdict, so a run that was cut short is told as stopped
  // whatever its steps say. Being off the channel has to come first of the two, because the next
  // check would catch it as well and give the general words.
  if (result.end === 'not_on_a_channel') return t('livedebug.q.stoppedOffChannel');
  if (result.end !== 'finished') return t('livedebug.q.stopped');
  return t(verdicts[QuickTestResult.verdict(result)]);
}

function WhatTheHeadsetDoes({ map }: { map: HeadsetGestureMap }) {
  // One missing gesture, for talk or for SOS, is enough to turn the note into a warning. The hint
  // about the earbud app needs that and the Android host too.
  const lacksOne = !map.talk || !map.sos;
  return (
    <>
      <Note warns={lacksOne} testId="quick-test-headset-map">
        {mapWords(map)}
      </Note>
      {lacksOne && inAndroidHost && (
        <p className={styles.quiet} data-testid="quick-test-earbud-app">
          {t('livedebug.q.earbudApp')}
        </p>
      )}
    </>
  );
}

/**
 * The value ok can be true, false or 'remark'. The remark is a truthy string, so it is ruled out
 * before ok picks the mark; otherwise it would be shown as worked. Falling back to undefined
 * leaves the data attribute out, where false would be written as the text "false" and still match
 * a selector for its presence.
 */
function Check({ line: { id, text, ok } }: { line: CheckLine }) {
  return (
    <li data-remark={ok === 'remark' || undefined} data-testid={`quick-test-${id}`}>
      {ok !== 'remark' && <Mark look={ok ? 'worked' : 'missed'} size={22} />}
      {text}
    </li>
  );
}

function Missed({ result }: { result: QuickTestResult }) {
  const steps = QuickTestResult.notWorked(result);
  // Returns early so that the heading does not stand over an empty list.
  if (steps.length === 0) return null;
  return (
    <section className={styles.missed}>
      <h3>{t('livedebug.q.missedTitle')}</h3>
      <ul>
        {steps.map((step) => (
          <li key={step.order} data-testid={`quick-test-missed-${step.step}`}>
            {missedLine(step)}
          </li>
        ))}
      </ul>
    </section>
  );
}

function Upload(props: QuickHeadsetTestCardProps) {
  const { text, isProblem } = uploadLine(props);
  // Only the test id is built from this. A delivery gives upload- followed by its state, and no
  // delivery gives saved, while the words come from uploadLine in either case.
  const state = props.delivery ? `upload-${props.delivery.state}` : 'saved';
  return (
    <p
      className={styles.quiet}
      role="status"
      data-problem={isProblem || undefined}
      data-testid={`quick-test-${state}`}
    >
      {text}
    </p>
  );
}
