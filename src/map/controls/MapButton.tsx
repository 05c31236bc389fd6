import type { ReactNode } from 'react';
import { Tooltip } from '../../ui/controls/Tooltip.tsx';
import styles from './MapButton.module.css';

interface MapButtonProps {
  /** Spoken, and shown as its tooltip. */
  label: string;
  icon: ReactNode;
  /** `plain` takes the map's day or night, `ringed` the app's theme. */
  kind?: 'plain' | 'ringed';
  onTap: () => void;
}

export function MapButton({ label, icon, kind = 'plain', onTap }: MapButtonProps) {
  return (
    <Tooltip label={label}>
      <button type="button" className={styles.button} data-kind={kind} aria-label={label} onClick={onTap}>
        {icon}
      </button>
    </Tooltip>
  );
}
