import { Select } from '@base-ui/react/select';
import Check from '~icons/material-symbols/check-rounded';
import ExpandMore from '~icons/material-symbols/expand-more-rounded';
import row from './SettingsRow.module.css';
import styles from './TinyDropdownTile.module.css';

interface TinyDropdownTileProps<T> {
  items: readonly T[];
  /** One that is not among the items shows as nothing chosen. */
  value: T | null;
  label: (item: T) => string;
  onChange: (item: T) => void;
}

/** Chooses the language that is read aloud. */
export function TinyDropdownTile<T>({ items, value, label, onChange }: TinyDropdownTileProps<T>) {
  const known = items.find((item) => item === value) ?? null;
  return (
    <Select.Root
      value={known}
      onValueChange={(item) => item !== null && onChange(item)}
      itemToStringLabel={label}
    >
      <div className={styles.tile}>
        <Select.Label className={row.title}>Language</Select.Label>
        <p className={row.caption}>The voices this device has, and the ones it can fetch.</p>
        <Select.Trigger className={styles.field}>
          <Select.Value className={styles.value} />
          <Select.Icon className={styles.arrow}>
            <ExpandMore />
          </Select.Icon>
        </Select.Trigger>
      </div>
      <Select.Portal>
        <Select.Positioner className={styles.positioner} alignItemWithTrigger={false} sideOffset={4}>
          <Select.Popup className={styles.list}>
            {items.map((item) => (
              <Select.Item key={label(item)} value={item} className={styles.item}>
                <Select.ItemText className={styles.value}>{label(item)}</Select.ItemText>
                <Select.ItemIndicator>
                  <Check />
                </Select.ItemIndicator>
              </Select.Item>
            ))}
          </Select.Popup>
        </Select.Positioner>
      </Select.Portal>
    </Select.Root>
  );
}
