import { Input } from '@base-ui/react/input';
import styles from './CompactNumberField.module.css';

interface CompactNumberFieldProps {
  /** What is counted, for a screen reader. */
  label: string;
  value: string;
  onValueChange: (value: string) => void;
  /** Enter was pressed, or the field was left. */
  onEditingComplete?: () => void;
  /** Turns the border red; who shows the field shows the text beside it. */
  errorText?: string | null | undefined;
  hint?: string;
  disabled?: boolean;
}

/** A small field for a number of seconds. */
export function CompactNumberField({
  label,
  errorText,
  hint = '5–60',
  onEditingComplete,
  ...rest
}: CompactNumberFieldProps) {
  return (
    <Input
      {...rest}
      className={styles.field}
      inputMode="numeric"
      autoComplete="off"
      placeholder={hint}
      onBlur={onEditingComplete}
      onKeyDown={({ key }) => key === 'Enter' && onEditingComplete?.()}
      aria-label={label}
      aria-invalid={Boolean(errorText)}
    />
  );
}
