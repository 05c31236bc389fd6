/*
 * Draws the top row of a modal: its title, a smaller line under it if there is one, and the close
 * button. `Dialog.Close` and the title both work through the dialog around them, so this has to be
 * drawn inside one.
 */
import { Dialog } from '@base-ui/react/dialog';
import Close from '~icons/material-symbols/close-rounded';
import { IconButton } from '../controls/IconButton.tsx';
import { ModalTitle } from './ModalTitle.tsx';
import styles from './SheetHeading.module.css';

export interface SheetHeadingProps {
  title: string;
  /**
   * Null, undefined or nothing but spaces draws no paragraph. Other text is shown untrimmed.
   */
  subtitle?: string | null | undefined;
}

/** Names the sheet or dialog that it stands in, and closes it. */
export function SheetHeading({ title, subtitle }: SheetHeadingProps) {
  return (
    <div className={styles.heading}>
      <div className={styles.texts}>
        <ModalTitle className={styles.title}>{title}</ModalTitle>
        {subtitle?.trim() && <p className={styles.subtitle}>{subtitle}</p>}
      </div>
      <Dialog.Close
        data-testid="sheet-close"
        render={<IconButton label="Close" icon={<Close className={styles.close} aria-hidden="true" />} />}
      />
    </div>
  );
}
