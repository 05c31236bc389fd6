/*
 * Shows a page with a countdown ring while a voice message is recorded for a call for help. The
 * button, going back and the end of the recording all lead to the same state, sending. An effect
 * then stops the recording, waits within a lower and an upper limit, and calls `close`. Nothing
 * else here closes the page.
 */
import { useEffect, useState } from 'react';
import CheckIcon from '~icons/material-symbols/check-circle-rounded';
import MicIcon from '~icons/material-symbols/mic-rounded';
import SendIcon from '~icons/material-symbols/send-rounded';
import type { AMinuteOfTheirVoice } from '../../chat/AMinuteOfTheirVoice.ts';
import { atMost } from '../../host/atMost.ts';
import { pause } from '../../network/pause.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { useBackStop } from '../../ui/pages/thisPage.ts';
import { useLockSafeScreen } from '../../ui/pages/useLockSafeScreen.ts';
import { useValue } from '../../ui/useValue.ts';
import type { SentCall } from './askForHelp.tsx';
import styles from './WhileTheyAreHeard.module.css';

/** On a dead line the first try takes two minutes. What comes of it is told without this page. */
const waitsAtMost = 3000;
/** A second tap, or one as the minute runs out, must not press what lies under this page: "All clear" in a chat. */
const staysAtLeast = 2000;

interface WhileTheyAreHeardProps {
  minute: AMinuteOfTheirVoice;
  position: SentCall['position'];
  close: () => void;
}

/** Stays up while the voice is recorded. Leaving it sends what has been said. */
export function WhileTheyAreHeard({ minute, position, close }: WhileTheyAreHeardProps) {
  useLockSafeScreen();
  const isRecording = useValue(minute.isRecording);
  const [isLeft, setIsLeft] = useState(false);
  // `isLeft` is never set back, so once sending has begun by the button or by going back, it stays
  // so.
  const isSending = isLeft || !isRecording;

  // Runs again if `minute` or `close` changes, which would call `stopEarly` a second time and
  // start the waits anew; the caller should pass the same ones at each render.
  useEffect(() => {
    if (!isSending) return;
    const sent = atMost(waitsAtMost, minute.stopEarly(), undefined);
    // Waits for both, and also closes if the sending fails. Sent after 500, the page closes at
    // 2000; after 2500, at 2500; on a dead line, at 3000.
    void Promise.allSettled([sent, pause(staysAtLeast)]).then(() => close());
  }, [isSending, minute, close]);

  // Going back does not close the page by itself: it starts the sending, and the effect closes the
  // page later.
  useBackStop(() => {
    setIsLeft(true);
    return true;
  });

  return (
    <main className={styles.page}>
      <header>
        <h1 className={styles.sent} data-testid="sos-recording-sent">
          <CheckIcon aria-hidden="true" />
          Help is on its way
        </h1>
        <p className={styles.muted}>{whatTheyHave(position)}</p>
      </header>
      <div className={styles.middle}>
        <Ring minute={minute} />
        <h2>{isSending ? 'Sending…' : 'Say what is wrong'}</h2>
        <p>It goes on the call for help when you send it, or by itself when the time runs out.</p>
      </div>
      <footer>
        <Button
          kind="danger"
          big
          wide
          icon={<SendIcon />}
          busy={isSending}
          data-testid="sos-recording-send"
          onClick={() => setIsLeft(true)}
        >
          Send it now
        </Button>
        <p className={styles.muted}>
          Nothing is lost if you leave. What you have said so far is sent either way.
        </p>
      </footer>
    </main>
  );
}

/**
 * Without a position they are asked to say where they are. A position that is not live is told as
 * where they last were.
 */
function whatTheyHave(position: SentCall['position']): string {
  if (!position)
    return 'Everybody in this conversation has it. Your position could not be sent: say where you are.';
  return `Everybody in this conversation has it, with where you ${position.isLive ? 'are' : 'last were'}.`;
}

function Ring({ minute }: { minute: AMinuteOfTheirVoice }) {
  // With 12,400 of 60,000 milliseconds gone, 12 seconds count as passed and 48 are left. The
  // circle's length is set to 60, so a dash of 12 fills a fifth of it.
  const seconds = Math.floor(useValue(minute.soFar) / 1000);
  const left = Math.max(0, Math.ceil(minute.lasts / 1000) - seconds);
  // From 5 in silence to 10 at a loudness of 1. Half of that beyond the radius of 79 makes 84,
  // just the edge of the 168 wide box.
  const strokeWidth = 5 + 5 * useValue(minute.howLoud);
  return (
    <div className={styles.ring} role="timer" data-testid="sos-recording-ring">
      <svg viewBox="0 0 168 168" strokeWidth={strokeWidth} aria-hidden="true">
        <circle cx="84" cy="84" r="79" opacity="0.14" />
        <circle cx="84" cy="84" r="79" pathLength="60" strokeDasharray={`${seconds} 60`} />
      </svg>
      <MicIcon aria-hidden="true" />
      <strong data-testid="sos-recording-seconds">{left}</strong>
      {left === 1 ? 'second left' : 'seconds left'}
    </div>
  );
}
