import { Field } from '@base-ui/react/field';
import type { ComponentProps, ReactNode } from 'react';
import styles from './TextField.module.css';

export interface TextFieldProps
  extends Pick<
    ComponentProps<'input'>,
    | 'autoCapitalize'
    | 'autoComplete'
    | 'autoCorrect'
    | 'autoFocus'
    | 'disabled'
    | 'enterKeyHint'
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
  disabled = false,
  ...control
}: TextFieldProps) {
  return (
    <Field.Root className={styles.field} disabled={disabled} invalid={Boolean(error)}>
      <Field.Label className={hideLabel ? 'visually-hidden' : styles.label}>{label}</Field.Label>
      <div className={styles.box}>
        {leading}
        <Field.Control
          {...control}
          className={styles.control}
          placeholder={hint}
          {...(lines > 1 && { render: <textarea rows={lines} /> })}
        />
        {trailing}
      </div>
      {error ? (
        <Field.Error className={styles.error} match>
          {error}
        </Field.Error>
      ) : (
        helper && <Field.Description className={styles.helper}>{helper}</Field.Description>
      )}
    </Field.Root>
  );
}
