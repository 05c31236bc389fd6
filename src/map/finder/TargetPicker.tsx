import { memo } from 'react';
import { TinyDropdownTile } from '../../ui/settingsKit/TinyDropdownTile.tsx';
import { fillIn } from '../../ui/texts/PttLocalizations.ts';
import type { FinderTarget } from './FinderTarget.ts';

interface TargetPickerProps {
  targets: readonly FinderTarget[];
  selected: FinderTarget | null;
  onSelect: (userId: number) => void;
}

/** The page around it is drawn anew with every turn of the compass; a long list must not be. */
export const TargetPicker = memo(function TargetPicker({ targets, selected, onSelect }: TargetPickerProps) {
  return (
    <TinyDropdownTile
      title="Who are you looking for"
      items={selected && !targets.includes(selected) ? [selected, ...targets] : targets}
      value={selected}
      label={({ name, scope }) => (scope ? fillIn('{name}  ·  {scope}', { name, scope }) : name)}
      keyOf={({ userId }) => userId}
      onChange={({ userId }) => onSelect(userId)}
    />
  );
});
