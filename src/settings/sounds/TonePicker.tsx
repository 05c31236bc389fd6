/*
 * Shows the selected tone with a play button, and a collapsible list of choices below it. Whether
 * the list is open is the only state kept here; the selection belongs to the caller, who gets an
 * id through `onPick` and passes the new choice back in. Listening goes through `onPreview` and
 * changes no selection. A tap on a row closes the list, while moving through it by keyboard leaves
 * it open.
 */
import { Collapsible } from '@base-ui/react/collapsible';
import { type MouseEvent, useRef, useState } from 'react';
import Chevron from '~icons/material-symbols/expand-more-rounded';
import Note from '~icons/material-symbols/music-note-rounded';
import Play from '~icons/material-symbols/play-arrow-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { RingtoneRow } from '../../ui/settingsKit/RingtoneRow.tsx';
import type { CallRingtoneChoice } from '../../ui/sounds/CallRingtoneChoice.ts';
import styles from './TonePicker.module.css';

interface TonePickerProps {
  title: string;
  description: string;
  choices: readonly CallRingtoneChoice[];
  /**
   * Matched to a row by `id`, so it need not be the same object as the one in `choices`.
   */
  selected: CallRingtoneChoice;
  onPick: (id: string) => void;
  onPreview: (id: string) => void;
}

/** The chosen tone, and under it, once opened, all there are. */
export function TonePicker({ title, description, choices, selected, onPick, onPreview }: TonePickerProps) {
  const [isOpen, setOpen] = useState(false);
  const header = useRef<HTMLButtonElement>(null);

  /** The arrow keys also click a row, without a pointer: the list stays for the next one. */
  function closeAfterATap({ target, detail }: MouseEvent) {
    // `detail` counts the clicks of a pointer and is 0 for a click that came from the keyboard.
    // The label test leaves the list open after a tap beside the rows, for example on the
    // description.
    if (detail === 0 || !(target instanceof Element) || !target.closest('label')) return;
    setOpen(false);
    // The tapped row disappears with the list, so focus goes back to the header. Waiting a frame
    // lets the closing be rendered first, and the `?.` covers a picker that has gone by then.
    requestAnimationFrame(() => header.current?.focus());
  }

  return (
    <Collapsible.Root className={styles.picker} open={isOpen} onOpenChange={setOpen}>
      <div className={styles.header}>
        <Collapsible.Trigger ref={header} className={styles.trigger}>
          <Note className={styles.note} aria-hidden="true" />
          <span className={styles.words}>
            <small>{title}</small> {selected.label}
          </span>
          <Chevron className={styles.chevron} aria-hidden="true" />
        </Collapsible.Trigger>
        <IconButton label={`Play ${selected.label}`} icon={<Play />} onClick={() => onPreview(selected.id)} />
      </div>
      <Collapsible.Panel className={styles.panel} onClick={closeAfterATap}>
        <div className={styles.choices} role="radiogroup" aria-label={title}>
          {choices.map((choice) => (
            <RingtoneRow
              key={choice.id}
              group={title}
              choice={choice}
              selected={choice.id === selected.id}
              onSelect={() => onPick(choice.id)}
              onPlay={() => onPreview(choice.id)}
            />
          ))}
          <p>{description}</p>
        </div>
      </Collapsible.Panel>
    </Collapsible.Root>
  );
}
