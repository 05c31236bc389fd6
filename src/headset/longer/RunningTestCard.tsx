/*
 * Shows the test that is running: its steps, what to expect, a live count of presses and the
 * newest of them. The rows in LongerTests become lines, and the count, the warning and the list
 * are all worked out from those lines on each render. Whether the person is on the channel comes
 * separately, and decides if a button to join or leave is shown. Finishing is left to LongerTests,
 * and this card goes once running is null.
 */
import { useEffect, useLayoutEffect, useRef } from 'react';
import CheckIcon from '~icons/material-symbols/check-rounded';
import ErrorIcon from '~icons/material-symbols/error-rounded';
import NowIcon from '~icons/material-symbols/fiber-manual-record';
import FlagIcon from '~icons/material-symbols/flag-rounded';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import { PressOutcome } from '../../diagnostics/PressOutcome.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Pill } from '../../ui/settingsKit/Pill.tsx';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { Note } from '../Note.tsx';
import { takeLostFocus } from '../page/takeLostFocus.ts';
import { useTalkChannel } from '../page/useTalkChannel.ts';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import { PressLine, PressOutcomeWord } from '../runs/PressLine.ts';
import tones from '../tones.module.css';
import { countPresses } from './countPresses.ts';
import { HeardLine } from './HeardLine.tsx';
import type { LongerTests } from './LongerTests.ts';
import { numberedTitle } from './numberedTitle.ts';
import styles from './RunningTestCard.module.css';
import { Steps } from './Steps.tsx';

/**
 * Limits the list but not the count. With 31 lines, the first is left out and the other 30 are
 * shown, newest first, while the counter is still worked out from all 31.
 */
const mostLines = 30;

/** What the person is to do, and each press as the app receives it. */
export function RunningTestCard({ tests }: { tests: LongerTests }) {
  useValue(tests.changes);
  const { running } = tests;
  // The key makes a new Running for another test, so that its refs and its effect for the first
  // focus start afresh.
  return running && <Running key={running.id} test={running} tests={tests} />;
}

function Running({ test, tests }: { test: HeadsetTest; tests: LongerTests }) {
  const card = useRef<HTMLElement>(null);
  // Rows at mount mean that the test was already under way and the person has only come back to
  // it. The ref keeps that first answer when presses arrive later.
  const isNew = useRef(tests.rows.length === 0);
  // The button that began it may be far below, and this is the first card of the page.
  useEffect(() => {
    if (!isNew.current) return;
    // The focus must not scroll by itself, because the next line takes the whole page to its top.
    card.current?.focus({ preventScroll: true });
    card.current?.closest('main')?.scrollTo(0, 0);
  }, []);

  const { isJoined } = useTalkChannel();
  const needsAChannel = test.kind !== 'offChannel';
  // A test off the channel is ready when not joined, and every other kind is ready when joined.
  // For offChannel with isJoined true this compares true with false, so the button to leave is
  // shown.
  const isReady = isJoined === needsAChannel;
  useLayoutEffect(() => {
    // When the channel becomes right, the button that had the focus is removed. A layout effect
    // runs after that removal but before the browser paints, so the card can take the focus over
    // at once.
    if (isReady) takeLostFocus(card.current);
  }, [isReady]);

  const lines = PressLine.of(tests.rows);
  // Warns only while the person is still off the channel. After joining, the old ignored presses
  // stay in the list but the alert goes.
  const isForNothing = needsAChannel && !isJoined && lines.some(wasOffChannel);
  return (
    <section ref={card} tabIndex={-1} aria-label={HeadsetTest.title(test)} className={styles.running}>
      <SettingsCard title={numberedTitle(test)} trailing={<RunningChip />} testId="headset-check-run">
        <Steps text={HeadsetTest.how(test)} />
        <p className={styles.expected}>
          <FlagIcon aria-hidden="true" />
          {HeadsetTest.expect(test)}
        </p>
        <HeardLine isJoined={isJoined} />
        {!isReady && <ChannelFirst isJoined={isJoined} />}
        {isForNothing && (
          <Note warns role="alert" testId="headset-check-warning">
            {t('livedebug.notOnChannelHint')}
          </Note>
        )}
        <p className={styles.counter} role="status">
          <strong data-testid="headset-check-received">
            {[countPresses(test, lines), ...(test.target === null ? [] : [test.target])].join(' / ')}
          </strong>{' '}
          {t(test.kind === 'doubleTaps' ? 'livedebug.sosSoFar' : 'livedebug.receivedSoFar')}
        </p>
        <h3 className={styles.heading}>{t('livedebug.pressesTitle')}</h3>
        {lines.length === 0 && <CardNote>{t('livedebug.noPressYet')}</CardNote>}
        <ul className={styles.lines}>
          {lines
            .slice(-mostLines)
            .reverse()
            .map((line) => (
              <Press key={`${line.n} ${line.word}`} line={line} test={test} />
            ))}
        </ul>
        <Button big wide data-testid="headset-check-finish" onClick={() => void tests.finish()}>
          {t('livedebug.finish')}
        </Button>
      </SettingsCard>
    </section>
  );
}

/** The way onto the channel, or off it: the test would end if the person left its page for that. */
function ChannelFirst({ isJoined }: { isJoined: boolean }) {
  // The hooks can be null, and then a press of the button does nothing.
  const { hooks, channelName: channel } = OneVoicePath.instance;
  return (
    <Button
      kind="outlined"
      wide
      data-testid="headset-check-channel"
      onClick={() => void (isJoined ? hooks?.leaveTheChannel() : hooks?.joinTheChannel())}
    >
      {isJoined ? t('notice.action.leave') : t('ptt.oneAtATime.join', { channel })}
    </Button>
  );
}

const RunningChip = () => (
  <Pill
    dense
    label={t('livedebug.running')}
    icon={<NowIcon />}
    background="var(--primary)"
    foreground="var(--on-primary)"
  />
);

const wasOffChannel = ({ word }: PressLine): boolean => word === PressOutcome.ignoredOffChannel;

/**
 * These words get the error look in every kind of test.
 */
const failures: readonly PressOutcomeWord[] = [PressOutcome.notActed, PressOutcome.refused, 'unknown'];

/**
 * One press can have two lines with the same n, so the list puts the word into the key as well.
 * The test id has only n, and such lines share it.
 */
function Press({ line, test }: { line: PressLine; test: HeadsetTest }) {
  const { n, at, word, ms } = line;
  // A line without a tone gets a green icon, but its word keeps the normal text colour.
  const [Icon, tone] = lookOf(line, test);
  // The milliseconds are left out when they are null or 0, and for a press that was ignored off
  // the channel.
  return (
    <li data-testid={`headset-check-press-${n}`}>
      <span>#{n}</span>
      <time>{at.toTimeString().slice(0, 8)}</time>
      <Icon className={tone ?? tones.good} aria-hidden="true" />
      <span className={`${styles.outcome} ${tone ?? ''}`}>{PressOutcomeWord.label(word)}</span>
      {ms !== null && ms > 0 && !wasOffChannel(line) && <span>{ms} ms</span>}
    </li>
  );
}

/**
 * Picks the icon and the tone by the word and the kind of test. A press ignored off the channel is
 * a warning in single10, but gets the check mark in offChannel5, where being ignored is what the
 * test asks for.
 */
function lookOf(line: PressLine, { kind }: HeadsetTest) {
  if (failures.includes(line.word)) return [ErrorIcon, tones.error] as const;
  if (wasOffChannel(line) && kind !== 'offChannel') return [WarningIcon, tones.warning] as const;
  return [CheckIcon, undefined] as const;
}
