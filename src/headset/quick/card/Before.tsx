/*
 * Draws the card while no test runs and no result is open: an explanation, then either the way to
 * start or the way to a channel. Which of the two appears hangs on onChannel alone, and both get
 * the full props and take what they need. A line about the last run follows in either case, but
 * only when both the result and its time are known. No state is kept here; presses leave through
 * the callbacks.
 */
import ArrowBack from '~icons/material-symbols/arrow-back-rounded';
import Play from '~icons/material-symbols/play-arrow-rounded';
import { clockTime } from '../../../messages/whenItWasSent.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { t } from '../../../ui/texts/PttLocalizations.ts';
import { Note } from '../../Note.tsx';
import { QuickTestResult } from '../records/QuickTestResult.ts';
import styles from './Before.module.css';
import type { QuickHeadsetTestCardProps } from './QuickHeadsetTestCard.tsx';

/** Says what the test is, and starts it for whoever is on a channel. */
export function Before(props: QuickHeadsetTestCardProps) {
  const { lastStored, lastStoredAt } = props;
  return (
    <div className={styles.panel}>
      <p className={styles.quiet}>{t('livedebug.q.about')}</p>
      {props.onChannel ? <Ready {...props} /> : <JoinFirst {...props} />}
      {lastStored && lastStoredAt && (
        <p className={styles.last} data-testid="quick-test-last">
          {lastRun(lastStored, lastStoredAt)}
        </p>
      )}
    </div>
  );
}

/**
 * Nothing here guards against a second press while a test is starting. That is left to the
 * button's busy flag, which is why it must follow starting.
 */
function Ready({ channelName, sessionCode, starting, onStart }: QuickHeadsetTestCardProps) {
  // A name of blanks trims to an empty string, which leaves the channel line out instead of
  // showing it without a name.
  const channel = channelName.trim();
  return (
    <>
      <div className={styles.facts}>
        {channel && (
          <strong data-testid="quick-test-channel">{t('livedebug.q.onChannel', { channel })}</strong>
        )}
        <p data-testid="quick-test-session-line">
          {sessionCode === null
            ? t('livedebug.q.willStartSession')
            : t('livedebug.q.sessionOn', { code: sessionCode })}
        </p>
        <strong data-testid="quick-test-practice-note">{t('livedebug.q.practiceNote')}</strong>
      </div>
      <Button big wide icon={<Play />} busy={starting} data-testid="quick-test-start" onClick={onStart}>
        {t(starting ? 'livedebug.q.starting' : 'livedebug.q.start')}
      </Button>
    </>
  );
}

function JoinFirst({ channelName, onGoToChannel }: QuickHeadsetTestCardProps) {
  // Trimmed before the choice of words, so that a blank name gets the text without a name, and "
  // Dispatch " is shown as "Dispatch".
  const channel = channelName.trim();
  return (
    <>
      <Note warns testId="quick-test-need-channel">
        {channel ? t('livedebug.q.needChannel', { channel }) : t('livedebug.q.needChannelNoName')}
      </Note>
      <Button
        kind="outlined"
        big
        wide
        icon={<ArrowBack />}
        data-testid="quick-test-go-to-channel"
        onClick={onGoToChannel}
      >
        {t('livedebug.q.goToChannel')}
      </Button>
    </>
  );
}

function lastRun(result: QuickTestResult, at: Date): string {
  // Only the successes are counted here. The totals come from the result itself, so 6 good taps
  // with a singleOf of 6 read as 6 of 6.
  const { singleOk, doubleOk, cancelOk } = QuickTestResult.counts(result);
  return t('livedebug.q.last', {
    time: clockTime(at),
    s: t('livedebug.q.of', { ok: singleOk, all: result.singleOf }),
    d: t('livedebug.q.of', { ok: doubleOk, all: result.doubleOf }),
    c: t('livedebug.q.of', { ok: cancelOk, all: result.cancelOf }),
  });
}
