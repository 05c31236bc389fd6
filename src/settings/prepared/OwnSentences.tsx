/*
 * Lets the user add, reorder and remove prepared sentences of their own. The list lives in the
 * GlobalPreparedMessages of the current account visit, and only the text being typed is kept here.
 * Each change goes to that object, and its mine value brings the new list back to the rows.
 */
import { type SyntheticEvent, useState } from 'react';
import DownIcon from '~icons/material-symbols/arrow-downward-rounded';
import UpIcon from '~icons/material-symbols/arrow-upward-rounded';
import CloseIcon from '~icons/material-symbols/close-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { GlobalPreparedMessages, longest, mostTexts } from '../../chat/prepared/GlobalPreparedMessages.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { TextField } from '../../ui/controls/TextField.tsx';
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './prepared.module.css';

export function OwnSentences() {
  const own = GlobalPreparedMessages.of(useValue(AccountVisit.current));
  const texts = useValue(own.mine);
  const [typed, setTyped] = useState('');
  // At the limit both the field and the button are disabled, so a list that did not grow can be
  // put down to a repeated sentence.
  const isFull = texts.length >= mostTexts;
  const add = (event: SyntheticEvent) => {
    event.preventDefault();
    // A text that sanitizes to nothing is passed over without a word and stays in the field.
    if (!GlobalPreparedMessages.sanitize(typed)) return;
    void own.add(typed);
    // texts is the list as last drawn, so a longer one now means that the sentence went in. This
    // needs add() to update mine before it returns; a later update would bring up the notice for a
    // new sentence too.
    if (own.mine.value.length > texts.length) setTyped('');
    else AppNotifications.instance.info('You have this sentence already.');
  };
  return (
    <>
      {texts.length > 0 && (
        // Drawn anew with one less: the next one comes up under the finger, and takes no second tap.
        <ol key={texts.length} className={styles.list}>
          {texts.map((text, place) => (
            <MineRow key={text} own={own} text={text} place={place} isLast={place === texts.length - 1} />
          ))}
        </ol>
      )}
      <form className={styles.adding} onSubmit={add}>
        <TextField
          label="A sentence of your own"
          hideLabel
          hint={isFull ? 'That is as many of your own as you can keep' : 'Add a sentence you send often'}
          value={typed}
          onValueChange={setTyped}
          maxLength={longest}
          enterKeyHint="done"
          autoComplete="off"
          disabled={isFull}
        />
        <Button type="submit" disabled={isFull}>
          Add
        </Button>
      </form>
      <CardNote>{`${texts.length} of ${mostTexts}. Yours stay on this device and nobody else sees them.`}</CardNote>
    </>
  );
}

interface Row {
  own: GlobalPreparedMessages;
  text: string;
  place: number;
  isLast: boolean;
}

/**
 * A row is moved and removed by its place, not by its text. The move buttons are off at the ends,
 * so with three rows the target stays between 0 and 2.
 */
function MineRow({ own, text, place, isLast }: Row) {
  return (
    <li className={styles.sentence}>
      <p dir="auto">{text}</p>
      <span className={styles.actions}>
        <IconButton
          label="Move up"
          icon={<UpIcon />}
          disabled={place === 0}
          onClick={() => own.reorder(place, place - 1)}
        />
        <IconButton
          label="Move down"
          icon={<DownIcon />}
          disabled={isLast}
          onClick={() => own.reorder(place, place + 1)}
        />
        <IconButton
          label="Remove"
          icon={<CloseIcon color="var(--error)" />}
          onClick={() => own.removeAt(place)}
        />
      </span>
    </li>
  );
}
