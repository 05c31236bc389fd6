import { Tooltip } from '@base-ui/react/tooltip';
import styles from './Tooltip.module.css';

export function TooltipPopup({ label }: { label: string }) {
  return (
    <Tooltip.Portal>
      <Tooltip.Positioner className={styles.positioner} sideOffset={6} collisionPadding={8}>
        <Tooltip.Popup className={styles.tooltip}>{label}</Tooltip.Popup>
      </Tooltip.Positioner>
    </Tooltip.Portal>
  );
}
