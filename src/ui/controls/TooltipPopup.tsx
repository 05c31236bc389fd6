import { Tooltip } from '@base-ui/react/tooltip';
import styles from './Tooltip.module.css';

export interface TooltipPopupProps {
  label: string;
  anchor: Element;
  open: boolean;
  onClose(): void;
  /** The pointer comes onto the text itself. */
  onEnter(): void;
  onLeave(): void;
}

export function TooltipPopup({ label, anchor, open, onClose, onEnter, onLeave }: TooltipPopupProps) {
  return (
    <Tooltip.Root
      open={open}
      onOpenChange={(opens, change) => {
        if (!opens) onClose();
        // The same Escape closes the dialog that the control stands in.
        if (change.reason === 'escape-key') change.allowPropagation();
      }}
    >
      <Tooltip.Portal>
        <Tooltip.Positioner className={styles.positioner} anchor={anchor} sideOffset={6} collisionPadding={8}>
          <Tooltip.Popup className={styles.tooltip} onPointerEnter={onEnter} onPointerLeave={onLeave}>
            {label}
          </Tooltip.Popup>
        </Tooltip.Positioner>
      </Tooltip.Portal>
    </Tooltip.Root>
  );
}
