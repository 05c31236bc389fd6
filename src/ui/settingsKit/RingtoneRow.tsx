import Play from '~icons/material-symbols/play-arrow-rounded';
import RadioChecked from '~icons/material-symbols/radio-button-checked';
import RadioUnchecked from '~icons/material-symbols/radio-button-unchecked';
import { IconButton } from '../controls/IconButton.tsx';
import styles from './RingtoneRow.module.css';
import { RowWords } from './RowWords.tsx';

interface RingtoneRowProps {
  choice: { id: string; label: string; description: string };
  /** The rows of one list share this name, and the arrow keys move among them. */
  group: string;
  selected: boolean;
  onSelect: () => void;
  onPlay: () => void;
}

/** One ringtone to choose, and to listen to first. */
export function RingtoneRow({ choice, group, selected, onSelect, onPlay }: RingtoneRowProps) {
  const { id, label, description } = choice;
  const Mark = selected ? RadioChecked : RadioUnchecked;
  return (
    <div className={styles.row} data-selected={selected || undefined}>
      <label className={styles.choice}>
        <input
          className="visually-hidden"
          type="radio"
          name={group}
          value={id}
          checked={selected}
          onChange={onSelect}
          // Nothing changes there, and it is to be heard again.
          onClick={() => selected && onSelect()}
          aria-label={description ? `${label}, ${description}` : label}
        />
        <Mark className={styles.mark} aria-hidden="true" />
        <RowWords title={label} subtitle={description} />
      </label>
      <IconButton label={`Play ${label}`} icon={<Play />} onClick={onPlay} />
    </div>
  );
}
