/*
 * Shows a chat's pictures in a sideways pager with a strip of thumbnails below. The pager's scroll
 * position decides which page is current: keys and thumbnails only scroll it through `goTo`, and
 * its scroll event then sets `at`. From `at` follow the title, the save button, the marked
 * thumbnail and which pictures are drawn in full size. Meanwhile the page closes itself if the
 * picture being shown is taken back.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { maySavePicture, mediaOf } from '../../messages/mediaOf.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { ChatMediaImage } from '../bubbles/media/ChatMediaImage.tsx';
import type { ChatThread } from '../thread/ChatThread.ts';
import { PictureFrame } from './PictureFrame.tsx';
import styles from './PicturesInThisChat.module.css';
import { UntilTakenBack } from './UntilTakenBack.tsx';
import { WholePicture } from './WholePicture.tsx';

interface PicturesInThisChatProps {
  thread: ChatThread;
  pictures: readonly ChatMessage[];
  /**
   * Read only when the pager first appears; a later change does not move it.
   */
  start: number;
  onSave: (message: ChatMessage) => void;
  onClose: () => void;
}

const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

/** A conversation's pictures, one to a page. Only the one shown and its neighbours are fetched whole. */
export function PicturesInThisChat(props: PicturesInThisChatProps) {
  const { thread, pictures, start, onSave, onClose } = props;
  const [at, setAt] = useState(start);
  const pager = useRef<HTMLDivElement>(null);
  // Undefined when `at` points outside the list. Then there is no save button, and no message can
  // count as taken back.
  const shown = pictures[at];

  // Leaves `at` alone, because the scroll event sets it. In a pager 400 pixels wide, page 3
  // scrolls to 1200. A page before the first or after the last needs no check, since the browser
  // keeps scrolling within its range.
  function goTo(page: number) {
    // Sliding further would fetch every picture on the way.
    const behavior = Math.abs(page - at) === 1 ? 'smooth' : 'instant';
    pager.current?.scrollTo({ left: page * pager.current.clientWidth, behavior });
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only before the first look
  useLayoutEffect(() => goTo(start), []);

  const isInFront = useIsInFront();
  // Sees the current `at` and `isInFront` at each key press, so the window listener below is added
  // only once.
  const turnByKey = useEffectEvent((event: KeyboardEvent) => {
    const step = steps[event.key];
    if (!step || !isInFront || event.altKey) return;
    // Otherwise the browser would scroll a focused pager by its own step as well.
    event.preventDefault();
    goTo(at + step);
  });
  useEffect(() => {
    const pressed = (event: KeyboardEvent) => turnByKey(event);
    window.addEventListener('keydown', pressed);
    return () => window.removeEventListener('keydown', pressed);
  }, []);

  return (
    <PictureFrame
      title={`${at + 1} of ${pictures.length}`}
      onClose={onClose}
      onSave={shown && maySavePicture(shown) ? () => onSave(shown) : undefined}
    >
      <UntilTakenBack thread={thread} messageId={shown?.id} close={onClose} />
      <div
        ref={pager}
        className={styles.pager}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: whatever scrolls can be reached by keyboard
        tabIndex={0}
        onScroll={({ currentTarget: { scrollLeft, clientWidth } }) =>
          setAt(Math.round(scrollLeft / Math.max(1, clientWidth)))
        }
      >
        {pictures.map((message, page) => (
          <div key={message.id} className={styles.page} aria-hidden={page !== at}>
            {Math.abs(page - at) < 2 ? (
              <WholePicture message={message} />
            ) : (
              <ChatMediaImage media={mediaOf(message)} variant="thumb" fit="contain" />
            )}
          </div>
        ))}
      </div>
      <Filmstrip pictures={pictures} at={at} onPick={goTo} />
    </PictureFrame>
  );
}

interface FilmstripProps {
  pictures: readonly ChatMessage[];
  at: number;
  onPick: (page: number) => void;
}

/**
 * Only the current thumbnail gets the ref, so React calls it when `at` moves to another one. The
 * function is the same at each render, so other renders do not scroll the strip again.
 */
function Filmstrip({ pictures, at, onPick }: FilmstripProps) {
  return (
    <div className={styles.strip}>
      {pictures.map((message, page) => (
        <button
          key={message.id}
          ref={page === at ? bringToTheMiddle : undefined}
          type="button"
          aria-label={`Picture ${page + 1}`}
          aria-current={page === at || undefined}
          onClick={() => onPick(page)}
        >
          <ChatMediaImage media={mediaOf(message)} variant="thumb" />
        </button>
      ))}
    </div>
  );
}

/**
 * React also passes null when the ref leaves a thumbnail, and then nothing scrolls. An item at 600
 * in a strip 354 wide scrolls it to 600 - 150 = 450.
 */
function bringToTheMiddle(item: HTMLElement | null): void {
  const strip = item?.parentElement;
  strip?.scrollTo({ left: (item?.offsetLeft ?? 0) - (strip.clientWidth - 54) / 2, behavior: 'smooth' });
}
