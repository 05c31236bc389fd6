/*
 * Shows how a running microphone check is getting on and hands its verdict to whoever opened the
 * dialog. Progress flows one way: the run publishes a stage, useValue renders again, and Stage
 * picks the view for it. The dialog keeps no state of its own and doesn't stop the run; its button
 * merely calls close, and showHeadsetMicCheck ends the run after that.
 */
import { Button } from '../../ui/controls/Button.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import type { CloseModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import type { HeadsetMicCheckResult } from '../../voice/HeadsetMicCheckResult.ts';
import styles from './HeadsetMicCheckDialog.module.css';
import { type HeadsetMicCheckRun, type MicCheckProgress, tapsAsked } from './HeadsetMicCheckRun.ts';
import { TapMark } from './TapMark.tsx';

interface HeadsetMicCheckDialogProps {
  run: HeadsetMicCheckRun;
  close: CloseModal<HeadsetMicCheckResult>;
}

export function HeadsetMicCheckDialog({ run, close }: HeadsetMicCheckDialogProps) {
  const progress = useValue(run.progress);
  // Both are final stages. In `done` the button hands over the verdict; in any other stage,
  // `cannot` included, it closes with undefined, which showHeadsetMicCheck turns into null.
  const isOver = progress.stage === 'done' || progress.stage === 'cannot';
  return (
    <div className={styles.dialog}>
      <ModalTitle>{t('hotkeys.micCheck.title')}</ModalTitle>
      <div className={styles.stage} role="status">
        <Stage progress={progress} />
      </div>
      <Button
        kind="text"
        className={styles.button}
        data-testid={isOver ? 'mic-check-close' : 'mic-check-cancel'}
        onClick={() => close(progress.stage === 'done' ? progress.verdict : undefined)}
      >
        {t(isOver ? 'hotkeys.micCheck.close' : 'hotkeys.micCheck.cancel')}
      </Button>
    </div>
  );
}

function Stage({ progress }: { progress: MicCheckProgress }) {
  switch (progress.stage) {
    // The stage's name is also the last part of the text key, so the two have to be renamed
    // together.
    case 'opening':
    case 'quiet':
      return (
        <p className={styles.waiting}>
          <Spinner />
          {t(`hotkeys.micCheck.${progress.stage}`)}
        </p>
      );
    case 'tapping':
    case 'settling':
      return <Tapping taps={progress.taps} isHeard={progress.stage === 'settling'} />;
    case 'done':
      return <Verdict verdict={progress.verdict} />;
    case 'cannot':
      return <p data-testid="mic-check-cannot">{t(`hotkeys.micCheck.${progress.reason}`)}</p>;
  }
}

const places = [...Array(tapsAsked).keys()];

/**
 * With taps [1] in `tapping`, mark 0 has its result, mark 1 is current, mark 2 still waits, and
 * the step is k 2 of n 3. In `settling` no mark is current, since a press has come but isn't
 * judged yet. The run asks for another tap only while `taps` has fewer than three entries, so k
 * doesn't go past 3.
 */
function Tapping({ taps, isHeard }: { taps: readonly number[]; isHeard: boolean }) {
  const step = { k: taps.length + 1, n: tapsAsked };
  return (
    <div className={styles.tapping}>
      <p>{t(isHeard ? 'hotkeys.micCheck.wait' : 'hotkeys.micCheck.tapOnce')}</p>
      <div className={styles.marks} data-testid="mic-check-marks">
        {places.map((place) => (
          <TapMark key={place} presses={taps[place]} isCurrent={place === taps.length && !isHeard} />
        ))}
      </div>
      <strong data-testid="mic-check-step">
        {t(isHeard ? 'hotkeys.micCheck.stepHeard' : 'hotkeys.micCheck.stepWaiting', step)}
      </strong>
      <small data-testid="mic-check-count">
        {t('hotkeys.micCheck.count', { seen: taps.filter((presses) => presses === 1).length, n: tapsAsked })}
      </small>
    </div>
  );
}

function Verdict({ verdict: { ok, why } }: { verdict: HeadsetMicCheckResult }) {
  // `seen` is the one reason whose text has a different key, `ok`.
  return (
    <>
      <p data-testid="mic-check-result">{t(`hotkeys.micCheck.${why === 'seen' ? 'ok' : why}`)}</p>
      <strong data-testid="mic-check-route">
        {t(ok ? 'hotkeys.micCheck.routeHeadset' : 'hotkeys.micCheck.routeMedia')}
      </strong>
    </>
  );
}
