/*
 * Shows a title, an optional caption and a field that opens a popup of items to choose one from.
 * The caller owns the choice: `value` comes in, is looked up among `items` and goes to the Base UI
 * select, and a new choice goes out through `onChange` and shows once the caller passes it back. A
 * null from the select is held back, so `onChange` is never called with one.
 */
import { Select } from '@base-ui/react/select';
import type { Key } from 'react';
import Check from '~icons/material-symbols/check-rounded';
import ExpandMore from '~icons/material-symbols/expand-more-rounded';
import row from './SettingsRow.module.css';
import styles from './TinyDropdownTile.module.css';

interface TinyDropdownTileProps<T> {
  title: string;
  text?: string;
  items: readonly T[];
  /** One that is not among the items shows as nothing chosen. */
  value: T | null;
  label: (item: T) => string;
  /** Needed where two items may have the same label. */
  keyOf?: (item: T) => Key;
  onChange: (item: T) => void;
}

/** One of a list that is too long to be shown whole. */
export function TinyDropdownTile<T>(props: TinyDropdownTileProps<T>) {
  const { title, text, items, value, label, keyOf = label, onChange } = props;
  // Compared by identity, so an object must be the very one in the list, not a copy of it. With
  // the items en, de and fa, a value of tlh becomes null. Left undefined, it would make the select
  // keep a choice of its own.
  const known = items.find((item) => item === value) ?? null;
  return (
    <Select.Root
      value={known}
      onValueChange={(item) => item !== null && onChange(item)}
      itemToStringLabel={label}
    >
      <div className={styles.tile}>
        <Select.Label className={row.title}>{title}</Select.Label>
        {text && <p className={row.caption}>{text}</p>}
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
              <Select.Item key={keyOf(item)} value={item} className={styles.item}>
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
