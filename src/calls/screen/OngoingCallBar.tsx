/*
 * Keeps an answered call within reach of the other pages, with one button that leads back to it
 * and one that hangs up. Three components decide in turn: whether there is an answered call,
 * whether this place has been in front since, and what the bar then says. Mute and the clock are
 * read in the innermost, so a passing second does not redraw the outer two.
 */
import { useState } from 'react';
import CallIcon from '~icons/material-symbols/call';
import MutedIcon from '~icons/material-symbols/mic-off-rounded';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { callClockText } from '../callClockText.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { CallState } from '../records/CallState.ts';
import { CallPage } from './CallPage.tsx';
import { CallPalette } from './CallPalette.ts';
import { callTitle } from './callInWords.ts';
import styles from './OngoingCallBar.module.css';
import { useTalkTime } from './useTalkTime.ts';

/** What stays of a call on screen once its page is left, and the way back to it. */
export function OngoingCallBar() {
  const call = useValue(OngoingCall.instance.current);
  // Once no answered call is current, `OnceUncovered` unmounts and forgets, so the bar of a later
  // call waits again until its page is left.
  return call && CallState.isAnswered(call) && <OnceUncovered name={callTitle(call)} />;
}

/** Making room for the bar lays the whole frame out anew. Under the call's page, that would only delay the voice. */
function OnceUncovered({ name }: { name: string }) {
  const isInFront = useIsInFront();
  const [wasInFront, setWasInFront] = useState(isInFront);
  // Setting state while rendering makes React render again at once; the check of `wasInFront`
  // keeps that from going round for ever. It is never set back, so the bar keeps its room when a
  // page covers it again.
  if (isInFront && !wasInFront) setWasInFront(true);
  return wasInFront && <Bar name={name} />;
}

function Bar({ name }: { name: string }) {
  const muted = useValue(OngoingCall.instance.muted);
  const clock = callClockText(useTalkTime());
  return (
    <section className={`${CallPalette.colours} ${styles.bar}`} aria-label={t('notice.call.title')}>
      <button
        type="button"
        className={styles.back}
        data-testid="ongoing-call-bar"
        onClick={CallPage.returnToTheCall}
      >
        {muted ? <MutedIcon aria-hidden="true" /> : <CallIcon aria-hidden="true" />}
        <span className={styles.title}>{muted ? t('call.mutedTitle', { name }) : name}</span>
        {clock}
      </button>
      <button
        type="button"
        className={styles.hangUp}
        data-testid="ongoing-call-hang-up"
        onClick={() => OngoingCall.instance.hangUp()}
      >
        {t('call.hangUp')}
      </button>
    </section>
  );
}
