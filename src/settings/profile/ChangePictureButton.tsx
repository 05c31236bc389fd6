/*
 * Wraps whatever picture it is given in a button that asks for a new one.
 */
import type { ReactNode } from 'react';
import CameraIcon from '~icons/material-symbols/photo-camera-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './ChangePictureButton.module.css';

/** The own picture, with a small camera at its corner. */
export function ChangePictureButton({ onTap, children }: { onTap: () => void; children: ReactNode }) {
  // The type matters inside the profile form, where a plain button would submit it. The label
  // speaks for the camera, which is hidden from screen readers.
  return (
    <button type="button" className={styles.button} aria-label={t('me.changePicture')} onClick={onTap}>
      {children}
      <CameraIcon className={styles.camera} aria-hidden="true" />
    </button>
  );
}
