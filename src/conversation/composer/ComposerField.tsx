import { type ClipboardEvent, type KeyboardEvent, useEffect } from 'react';
import { chatTextDirection } from '../../messages/chatTextDirection.ts';
import { picksAWord } from '../../ui/picksAWord.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './ComposerField.module.css';
import type { Writing } from './Writing.ts';

interface ComposerFieldProps {
  writing: Writing;
  mayWrite: boolean;
  onPictures: (pictures: File[]) => void;
}

/** Grows with its text. Enter sends, and with Shift begins a new line. */
export function ComposerField({ writing, mayWrite, onPictures }: ComposerFieldProps) {
  const text = useValue(writing.text.written);
  const { edit, sending } = useValue(writing.state);
  const isOpen = mayWrite || edit !== null;
  const name = edit ? 'Edit this message' : 'Message';
  // A field that is taken off the page reports no blur.
  useEffect(() => () => writing.panels.focusMoved(false), [writing]);

  /** A keyboard inserts its pictures in this way too. Copied text often brings a picture of itself, which is not meant. */
  function paste(event: ClipboardEvent) {
    const { files, types } = event.clipboardData;
    const pictures = [...files].filter(({ type }) => type.startsWith('image/'));
    if (pictures.length === 0 || types.includes('text/plain')) return;
    event.preventDefault();
    onPictures(pictures);
  }

  function keyDown(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.shiftKey || picksAWord(event)) return;
    event.preventDefault();
    if (isOpen) void writing.send();
    else writing.sayTheyCannotWrite();
  }

  return (
    <textarea
      ref={writing.text.attach}
      className={styles.field}
      data-testid="chat-composer-field"
      aria-label={name}
      placeholder={isOpen ? name : writing.whyTheyCannotWrite()}
      rows={1}
      dir={chatTextDirection(text)}
      enterKeyHint={edit ? 'done' : 'send'}
      value={text}
      // Never disabled: it would lose the focus, and what is typed next would be written nowhere.
      readOnly={sending || !isOpen}
      onChange={(event) => writing.text.written.next(event.target.value)}
      onKeyDown={keyDown}
      onPaste={paste}
      onClick={() => isOpen || writing.sayTheyCannotWrite()}
      onFocus={() => writing.panels.focusMoved(isOpen)}
      onBlur={() => writing.panels.focusMoved(false)}
    />
  );
}
