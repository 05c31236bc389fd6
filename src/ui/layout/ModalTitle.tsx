import { Dialog } from '@base-ui/react/dialog';
import type { ReactNode } from 'react';
import styles from './ModalTitle.module.css';

/** The heading inside a dialog or sheet; a screen reader names the whole modal by it. */
export function ModalTitle({
  className = styles.title,
  children,
}: {
  className?: string | undefined;
  children: ReactNode;
}) {
  return <Dialog.Title className={className}>{children}</Dialog.Title>;
}
