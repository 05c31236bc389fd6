/*
 * Puts up to two overlays into `document.body`: a bar while a session records, and a card while a
 * request waits for an answer. What is shown follows from the shared `LiveDebug` instance alone,
 * so the buttons just call `stop` or `answer` on it and the overlay goes once that state has
 * changed. While an overlay is mounted, its ref marks the root element so that the page's styles
 * can react to it.
 */
import '../ui/texts/homeTexts.ts';
import { useId } from 'react';
import { createPortal } from 'react-dom';
import { ThePhoneIsLocked } from '../host/ThePhoneIsLocked.ts';
import { Button } from '../ui/controls/Button.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { useValue } from '../ui/useValue.ts';
import { LiveDebug } from './LiveDebug.ts';
import styles from './LiveDebugIndicator.module.css';
import type { LiveDebugSession } from './LiveDebugSession.ts';

const debug = LiveDebug.instance;

interface Opener {
  openTheCheck: () => void;
}

/** Over every page of an unlocked phone: that support is looking, or asks to. */
export function LiveDebugIndicator({ openTheCheck }: Opener) {
  // The value itself isn't needed, only the subscription: `streaming` and `asking` are plain
  // properties that React can't watch, so without this the overlays would keep their old state.
  useValue(debug.changes);
  const isLocked = useValue(ThePhoneIsLocked.instance.locked);
  if (isLocked) return null;
  const { streaming, asking } = debug;
  return createPortal(
    <>
      {streaming && <LiveBar openTheCheck={openTheCheck} />}
      {asking && <AskCard session={asking} />}
    </>,
    document.body,
  );
}

function LiveBar({ openTheCheck }: Opener) {
  // The ref is a module-level function, so it stays the same between renders: React calls it on
  // mount and its returned cleanup on unmount. An inline arrow would be undone and redone with
  // every render.
  return (
    <div ref={makeRoomForTheBar} className={styles.bar} data-testid="live-debug-bar">
      <button
        type="button"
        className={styles.open}
        aria-label={`${t('livedebug.banner')}. ${t('livedebug.open')}`}
        data-testid="live-debug-open"
        onClick={openTheCheck}
      >
        <span className={styles.dot} />
        <span className={styles.words}>{t('livedebug.banner')}</span>
      </button>
      <button
        type="button"
        className={styles.end}
        data-testid="live-debug-end"
        onClick={() => void debug.stop()}
      >
        {t('livedebug.end')}
      </button>
    </div>
  );
}

function AskCard({ session }: { session: LiveDebugSession }) {
  const title = useId();
  const who = session.askedBy.trim() || t('livedebug.someone');
  return (
    <section
      ref={makeRoomFor}
      className={styles.card}
      aria-labelledby={title}
      aria-live="polite"
      data-testid="live-debug-ask"
    >
      <h2 id={title}>{t('livedebug.consentTitle')}</h2>
      <p>{t('livedebug.consentBody', { who, minutes: session.minutes })}</p>
      <div className={styles.answers}>
        <Button kind="text" data-testid="live-debug-decline" onClick={() => void debug.answer(false)}>
          {t('livedebug.decline')}
        </Button>
        <Button data-testid="live-debug-allow" onClick={() => void debug.answer(true)}>
          {t('livedebug.allow')}
        </Button>
      </div>
    </section>
  );
}

/** The pages end above the card: it comes unasked, and must not lie on the talk button or on the SOS. */
function makeRoomFor(card: HTMLElement): () => void {
  const { style } = document.documentElement;
  // An observer also reports once when observing begins, so this sets the first height too.
  // `offsetHeight` includes padding and border; a card 180 pixels high gives `180px`.
  const size = new ResizeObserver(() => style.setProperty('--support-card', `${card.offsetHeight}px`));
  size.observe(card);
  const unmark = markTheRoot('data-support-card');
  return () => {
    unmark();
    // Still connected, the observer would report the removed card as a change of size and write
    // the property again.
    size.disconnect();
    style.removeProperty('--support-card');
  };
}

function makeRoomForTheBar(): () => void {
  return markTheRoot('data-support-bar');
}

/** With `:has()` on the root instead, the browser works out every style of the app anew whenever an element comes. */
function markTheRoot(attribute: string): () => void {
  document.documentElement.toggleAttribute(attribute, true);
  return () => document.documentElement.removeAttribute(attribute);
}
