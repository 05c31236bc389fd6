/*
 * Opens a full-screen pager for a person's pictures and waits until it is closed. Blank addresses
 * are dropped and the start is brought into range before anything is drawn, so the viewer can
 * count on at least one page. The scroll position decides which page is current: keys and dots
 * merely scroll, and the scrolling then updates the count and the marked dot.
 */
import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef, useState } from 'react';
import Close from '~icons/material-symbols/close-rounded';
import Person from '~icons/material-symbols/person-outline-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { Zoomable } from '../../ui/elements/Zoomable.tsx';
import { type CloseModal, showFullScreen } from '../../ui/layout/modals.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PersonPicture } from '../pictures/PersonPicture.tsx';
import styles from './PictureViewer.module.css';

interface Pictures {
  subtitle: string;
  displayName: string;
  addresses: readonly string[];
  /**
   * Counted from 0, among the addresses that remain once the blank ones are gone.
   */
  startAt?: number;
}

/** A person's pictures over the whole window, one at a time. */
export const PictureViewer = {
  /** Resolves when the person has looked. Without a picture there is nothing to see. */
  async open({ addresses, startAt = 0, ...person }: Pictures): Promise<void> {
    const shown = addresses.filter((address) => address.trim() !== '');
    if (shown.length === 0) return;
    // With three pictures, a start of 5 becomes 2 and a start of -1 becomes 0.
    const first = Math.min(Math.max(startAt, 0), shown.length - 1);
    await showFullScreen((close) => <Viewer {...person} addresses={shown} startAt={first} close={close} />, {
      label: person.displayName.trim() || t('pictures.viewer'),
      barrierColor: 'rgb(0 0 0 / 87%)',
    });
  },
};

/**
 * The start is no longer optional here, as opening has filled it in.
 */
interface ViewerProps extends Required<Pictures> {
  close: CloseModal<void>;
}

function Viewer({ subtitle, displayName, addresses, startAt, close }: ViewerProps) {
  // Follows the scroll position, rounded to the nearest page: at 620 pixels with pages 400 wide,
  // 1.55 becomes page 2. Swiping therefore needs no handling of its own.
  const [at, setAt] = useState(startAt);
  const pager = useRef<HTMLDivElement>(null);
  // A page is as wide as the pager, so page 2 at a width of 400 begins at 800. The current page
  // isn't set here; the scroll events do that.
  const turnTo = (page: number, behavior: ScrollBehavior) => {
    pager.current?.scrollTo({ left: page * pager.current.clientWidth, behavior });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only before the first look
  useLayoutEffect(() => turnTo(startAt, 'instant'), []);

  const turnByKey = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
    // Otherwise the browser would scroll by its own small step as well.
    event.preventDefault();
    // Before the first page and after the last one this asks for a position out of range, which
    // the browser limits to the nearest end.
    turnTo(event.key === 'ArrowRight' ? at + 1 : at - 1, 'smooth');
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys do what swiping does
    <div className={styles.viewer} onKeyDown={turnByKey}>
      <div
        ref={pager}
        className={styles.pager}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within reach of the keyboard
        tabIndex={0}
        onScroll={({ currentTarget: { scrollLeft, clientWidth } }) =>
          setAt(Math.round(scrollLeft / clientWidth))
        }
      >
        {addresses.map((address) => (
          <Page key={address} address={address} name={displayName.trim()} close={close} />
        ))}
      </div>
      <header className={styles.bar}>
        <IconButton label={t('me.close.confirm')} icon={<Close />} onClick={() => close()} />
        <div className={styles.who}>
          {displayName.trim() && <p className={styles.name}>{displayName}</p>}
          {subtitle.trim() && <p className={styles.subtitle}>{subtitle}</p>}
        </div>
        {addresses.length > 1 && (
          <p aria-live="polite">{t('pictures.count', { at: at + 1, of: addresses.length })}</p>
        )}
      </header>
      {addresses.length > 1 && (
        <div className={styles.dots}>
          {addresses.map((address, page) => (
            <button
              key={address}
              type="button"
              aria-label={t('pictures.count', { at: page + 1, of: addresses.length })}
              aria-current={page === at || undefined}
              onClick={() => turnTo(page, 'smooth')}
            />
          ))}
        </div>
      )}
    </div>
  );
}

function Page({ address, name, close }: { address: string; name: string; close: CloseModal<void> }) {
  const { width, height } = useResponsive();
  const size = Math.min(width, height);
  // Clicks on the picture bubble up to here with another target. Closing on those would end the
  // viewer whenever somebody touches the picture to zoom.
  const closeBesideThePicture = (event: MouseEvent) => {
    if (event.target === event.currentTarget) close();
  };
  return (
    // biome-ignore lint/a11y: a short way for fingers; the button and Escape close it as well
    <div className={styles.page} onClick={closeBesideThePicture}>
      <Zoomable>
        <PersonPicture
          address={address}
          size={size}
          fit="contain"
          alt={name}
          loading={
            <div className={styles.instead} style={{ width: size, height: size }}>
              <Spinner size={36} />
            </div>
          }
          fallback={
            <div className={styles.instead} style={{ width: size, height: size }}>
              <Person aria-hidden="true" />
              {t('pictures.none')}
            </div>
          }
        />
      </Zoomable>
    </div>
  );
}
