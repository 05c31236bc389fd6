import { Select } from '@base-ui/react/select';
import { memo } from 'react';
import Check from '~icons/material-symbols/check-rounded';
import ExpandMore from '~icons/material-symbols/expand-more-rounded';
import dropdown from '../../ui/settingsKit/TinyDropdownTile.module.css';
import type { FinderTarget } from './FinderTarget.ts';
import styles from './TeammateFinderScreen.module.css';

interface TargetPickerProps {
  targets: readonly FinderTarget[];
  selected: FinderTarget;
  onSelect: (userId: number) => void;
}

const labelOf = ({ name, scope }: FinderTarget) => (scope ? `${name}  ·  ${scope}` : name);

/** The page around it is drawn anew with every turn of the compass; a long list must not be. */
export const TargetPicker = memo(function TargetPicker({ targets, selected, onSelect }: TargetPickerProps) {
  return (
    <Select.Root value={selected.userId} onValueChange={(userId) => userId !== null && onSelect(userId)}>
      <div>
        <Select.Label className={styles.question}>Who are you looking for</Select.Label>
        <Select.Trigger className={dropdown.field}>
          <Select.Value className={styles.name}>{labelOf(selected)}</Select.Value>
          <Select.Icon className={dropdown.arrow}>
            <ExpandMore />
          </Select.Icon>
        </Select.Trigger>
      </div>
      <Select.Portal>
        <Select.Positioner className={dropdown.positioner} alignItemWithTrigger={false} sideOffset={4}>
          <Select.Popup className={dropdown.list}>
            {targets.map((target) => (
              <Select.Item key={target.userId} value={target.userId} className={dropdown.item}>
                <Select.ItemText className={styles.name}>{labelOf(target)}</Select.ItemText>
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
});
