/*
 * Lays a title and caption beside a switch whose state the caller owns: `value` comes in, and a
 * change goes out through `onChange`. The words are hidden from screen readers here, so the switch
 * repeats them as its own label.
 */
import { Switch } from '../controls/Switch.tsx';
import { RowWords } from './RowWords.tsx';
import styles from './SettingsRow.module.css';

export interface TinySwitchTileProps {
  title: string;
  subtitle: string;
  value: boolean;
  /** Without it the switch can't be moved. */
  onChange?: ((value: boolean) => void) | undefined;
  className?: string | undefined;
  testId?: string;
}

export function TinySwitchTile(props: TinySwitchTileProps) {
  // Empty by default, since the template string below would otherwise write undefined as a class.
  const { title, subtitle, value, onChange, className = '', testId } = props;
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch inside is the control
    <label className={`${styles.row} ${className}`} data-testid={testId}>
      <RowWords title={title} subtitle={subtitle} />
      <Switch
        label={subtitle ? `${title}, ${subtitle}` : title}
        checked={value}
        onCheckedChange={onChange}
        disabled={!onChange}
      />
    </label>
  );
}
