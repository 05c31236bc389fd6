import { Tooltip } from '@base-ui/react/tooltip';
import styles from './Tooltip.module.css';

export interface TooltipPopupProps {
  label: string;
  anchor: Element;
  open: boolean;
  onClose(): void;
}

export function TooltipPopup({ label, anchor, open, onClose }: TooltipPopupProps) {
  return (
    <Tooltip.Root
      open={open}
      // It may lie on another control, which is to be pressed.
      disableHoverablePopup
      onOpenChange={(opens, change) => {
        if (!opens) onClose();
        // The same Escape closes the dialog that the control stands in.
        if (change.reason === 'escape-key') change.allowPropagation();
      }}
    >
      <Tooltip.Portal>
        <Tooltip.Positioner className={styles.positioner} anchor={anchor} sideOffset={6} collisionPadding={8}>
          <Tooltip.Popup className={styles.tooltip}>{label}</Tooltip.Popup>
        </Tooltip.Positioner>
      </Tooltip.Portal>
    </Tooltip.Root>
  );
}
