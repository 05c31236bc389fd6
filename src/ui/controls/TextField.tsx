import { type ComponentProps, type ReactNode, useId } from 'react';
import styles from './TextField.module.css';

export interface TextFieldProps
  extends Pick<
    ComponentProps<'input'>,
    | 'autoCapitalize'
    | 'autoComplete'
    | 'autoCorrect'
    | 'autoFocus'
    | 'disabled'
    | 'inputMode'
    | 'maxLength'
    | 'name'
    | 'onBlur'
    | 'onFocus'
    | 'onKeyDown'
    | 'readOnly'
    | 'spellCheck'
    | 'type'
  > {
  label: string;
  /** For a field whose purpose its surroundings show; the label is then only spoken. */
  hideLabel?: boolean;
  value: string;
  onValueChange: (value: string) => void;
  hint?: string | undefined;
  helper?: ReactNode;
  /** What is wrong with the value. An empty text is no error. */
  error?: string | null | undefined;
  leading?: ReactNode;
  trailing?: ReactNode;
  /** Before another field there is none: Chromium then shows "Next" and goes there. Asked for it, it sends Enter. */
  enterKeyHint?: 'done' | 'go' | 'search' | 'send' | undefined;
  /** More than one makes it a field of several lines. */
  lines?: number;
}

export function TextField({
  label,
  hideLabel = false,
  hint,
  helper,
  error,
  leading,
  trailing,
  lines = 1,
  onValueChange,
  ...control
}: TextFieldProps) {
  const id = useId();
  const note = error || helper;
  const noteId = `${id}note`;
  // Both take the same properties, but for the number of lines.
  const Control = (lines > 1 ? 'textarea' : 'input') as 'input';
  return (
    <div className={styles.field}>
      <label htmlFor={id} className={hideLabel ? 'visually-hidden' : styles.label}>
        {label}
      </label>
      <div className={styles.box}>
        {leading}
        <Control
          {...control}
          {...(lines > 1 && { rows: lines })}
          id={id}
          className={styles.control}
          placeholder={hint}
          onChange={({ currentTarget }) => onValueChange(currentTarget.value)}
          aria-invalid={Boolean(error)}
          aria-describedby={note ? noteId : undefined}
        />
        {trailing}
      </div>
      {note && (
        <div id={noteId} className={error ? styles.error : styles.helper}>
          {note}
        </div>
      )}
    </div>
  );
}
