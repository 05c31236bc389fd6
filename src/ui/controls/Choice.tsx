import type { ReactNode } from 'react';
import styles from './Choice.module.css';

interface ChoiceProps {
  /** The same for all of which one is chosen. */
  group: string;
  label: string;
  isChosen: boolean;
  onChoose: () => void;
  disabled?: boolean;
  icon?: ReactNode;
}

/** One of a few answers, each with a line that explains it. */
export function ChoiceCard({ about, icon, ...choice }: ChoiceProps & { about: string }) {
  return (
    <label className={styles.card}>
      {icon}
      <span>
        <strong>{choice.label}</strong>
        <small>{about}</small>
      </span>
      <input {...radio(choice)} aria-label={`${choice.label}. ${about}`} />
    </label>
  );
}

/** One of several short answers that stand side by side. */
export function ChoiceChip({ onChooseAgain, icon, ...choice }: ChoiceProps & { onChooseAgain?: () => void }) {
  return (
    <label className={styles.chip}>
      <input {...radio(choice)} onClick={choice.isChosen ? onChooseAgain : undefined} />
      {icon}
      {choice.label}
    </label>
  );
}

const radio = ({ group, isChosen, onChoose, disabled = false }: ChoiceProps) => ({
  type: 'radio',
  name: group,
  checked: isChosen,
  onChange: onChoose,
  disabled,
});
