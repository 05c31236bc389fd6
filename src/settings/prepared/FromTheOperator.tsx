/*
 * Lists the sentences set by the manager, numbered and locked, or a note when there are none. The
 * messages object belongs to the current account visit; it is asked to bring itself up to date,
 * and the list follows its general value.
 */
import { useEffect } from 'react';
import LockIcon from '~icons/material-symbols/lock-outline';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { OperatorPreparedMessages } from '../../chat/prepared/OperatorPreparedMessages.ts';
import { mostChips } from '../../chat/prepared/PreparedMessage.ts';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { useValue } from '../../ui/useValue.ts';
import styles from './prepared.module.css';

/**
 * Only printed in the count at the bottom; the list itself is not cut to it.
 */
const mostOfTheOperator = 10;

/** The sentences that the branch hands out. Only a manager changes them. */
export function FromTheOperator() {
  const operators = OperatorPreparedMessages.of(useValue(AccountVisit.current));
  // Runs on mounting, and again when another visit brings another object. The void keeps the
  // effect from returning anything, which React would take for a cleanup.
  useEffect(() => void operators.ensureFresh(), [operators]);
  const texts = useValue(operators.general);
  if (texts.length === 0) {
    return (
      <SettingsCard>
        <CardNote>
          Your manager has not set any yet. When they do, they appear here and in every conversation straight
          away.
        </CardNote>
      </SettingsCard>
    );
  }
  // Stays empty while the texts all fit on the bar, so the note then ends after the count.
  const behindMore =
    texts.length > mostChips ? ` The first ${mostChips} are on the bar and the rest are behind More.` : '';
  return (
    <SettingsCard>
      <CardNote>
        Everybody on your branch has these, and they are always shown first. Only your manager can change
        them.
      </CardNote>
      <ol className={styles.list}>
        {texts.map((text, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a manager may set the same sentence twice
          <li key={place} className={styles.sentence} data-locked>
            <b>{place + 1}</b>
            <p dir="auto">{text}</p>
            <LockIcon aria-hidden="true" />
          </li>
        ))}
      </ol>
      <CardNote>{`${texts.length} of ${mostOfTheOperator}.${behindMore}`}</CardNote>
    </SettingsCard>
  );
}
