/*
 * Lists the people of a group call with their state, and scrolls once it outgrows the height it is
 * given. It keeps nothing itself: a new list of participants redraws the rows, which are matched
 * by user id.
 */
import VoiceIcon from '~icons/material-symbols/graphic-eq-rounded';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { initialOf } from '../../ui/elements/initialOf.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { CallParticipant } from '../records/CallParticipant.ts';
import styles from './CallParticipantList.module.css';

interface CallParticipantListProps {
  participants: readonly CallParticipant[];
  maxHeight: number;
}

export function CallParticipantList({ participants, maxHeight }: CallParticipantListProps) {
  if (participants.length === 0) return null;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and has nothing in it to take the focus
    <ul className={styles.list} style={{ maxHeight }} tabIndex={0}>
      {participants.map((participant) => (
        <ParticipantRow key={participant.userId} {...participant} />
      ))}
    </ul>
  );
}

function ParticipantRow({ name, state, isHost, isSelf }: CallParticipant) {
  // Their own row says "you" in words, while the initial still comes from the name.
  const who = isSelf ? t('call.you') : name;
  const standing = t(`call.member.${state}`);
  // A list, so that for anyone but the host it adds neither a word nor a separator.
  const role = isHost ? [t('call.member.host')] : [];
  // The label reads the row out as one sentence, so the parts inside are hidden from screen
  // readers.
  return (
    <li className={styles.row} data-state={state} aria-label={[who, standing, ...role].join(', ')}>
      <span className={styles.initial} aria-hidden="true">
        {initialOf(name)}
      </span>
      <span className={styles.words} aria-hidden="true">
        <strong>{[who, ...role].join(' · ')}</strong>
        {standing}
      </span>
      {state === 'ringing' && <Spinner size={16} />}
      {state === 'joined' && <VoiceIcon aria-hidden="true" />}
    </li>
  );
}
