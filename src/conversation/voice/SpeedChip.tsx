/*
 * Lets the reader pick a playing speed from a menu, while the speed itself stays with the caller:
 * a pick goes out through onChosen and comes back as the speed prop. Only whether the menu is open
 * is kept here, shared between the menu and the back handling.
 */
import { Menu } from '@base-ui/react/menu';
import { useEffect, useState } from 'react';
import { BackStops } from '../../ui/layout/BackStops.ts';
import styles from './VoiceLine.module.css';

const speeds = [
  [0.5, 'Slow'],
  [1, 'Normal'],
  [1.2, 'Medium'],
  [1.5, 'Fast'],
  [1.7, 'Very fast'],
  [2, 'Super fast'],
] as const;

/** Shows how fast notes play, and opens the choice of speeds. */
export function SpeedChip({ speed, onChosen }: { speed: number; onChosen: (speed: number) => void }) {
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    if (!isOpen) return;
    // What add returns becomes the effect's cleanup, so the entry lasts only while the menu is
    // open.
    return BackStops.add(() => {
      setOpen(false);
      return true;
    });
  }, [isOpen]);

  // A speed outside the list still shows on the chip, but ticks no item.
  return (
    <Menu.Root open={isOpen} onOpenChange={setOpen}>
      <Menu.Trigger
        className={styles.speed}
        aria-label={`Playing speed ${speed}X`}
        data-testid="voice-bar-speed"
      >
        <span>{speed}X</span>
      </Menu.Trigger>
      <Menu.Portal>
        <Menu.Positioner align="end">
          <Menu.Popup className={styles.speeds}>
            <Menu.RadioGroup value={speed}>
              {speeds.map(([value, name]) => (
                <Menu.RadioItem key={value} value={value} closeOnClick onClick={() => onChosen(value)}>
                  <b>{value}x</b> {name}
                </Menu.RadioItem>
              ))}
            </Menu.RadioGroup>
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}
