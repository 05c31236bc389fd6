/*
 * Draws a round picture button that shows a spinner while busy, the picture when there is an
 * address, and a person icon otherwise.
 */
import type { ComponentProps } from 'react';
import PersonIcon from '~icons/material-symbols/person-outline-rounded';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import styles from './PictureTile.module.css';

interface PictureTileProps extends ComponentProps<'button'> {
  address: string | null | undefined;
  isChosen: boolean;
  isBusy: boolean;
  isFaint?: boolean;
}

/** A round picture to tap. Its children lie at its corner. */
export function PictureTile({ address, isChosen, isBusy, isFaint, children, ...button }: PictureTileProps) {
  const blank = <PersonIcon width={32} height={32} aria-hidden="true" />;
  // A null, undefined or empty address shows the icon directly; with an address the same icon is
  // handed on as the fallback.
  const picture = address ? <PersonPicture address={address} size={64} fallback={blank} /> : blank;
  return (
    <button {...button} type="button" className={styles.tile} data-chosen={isChosen || undefined}>
      <span className={styles.face} data-faint={isFaint || undefined}>
        {isBusy ? <Spinner /> : picture}
      </span>
      {children}
    </button>
  );
}
