import { type ReactNode, useContext, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { UNSAFE_LocationContext as LocationContext, useOutlet } from 'react-router';
import { BuildErrorBoundary } from '../elements/BuildErrorBoundary.tsx';
import { useValue } from '../useValue.ts';
import { type OpenPage, openPages } from './openPages.ts';
import styles from './PageStack.module.css';
import { IsInFront } from './thisPage.ts';

const slideTakes = 300;

interface Drawn {
  readonly page: OpenPage;
  readonly content: ReactNode;
}

/** For a layout route: its children are the ground, and the open pages lie over it. What is covered stays mounted. */
export function PageStack({ children }: { children: ReactNode }) {
  const wanted = useValue(openPages);
  const outlet = useOutlet();
  const here = useContext(LocationContext);
  const [drawn, setDrawn] = useState<readonly Drawn[]>([]);

  // The router draws an address some time after it has changed. Until then, the page that makes way for it stays.
  const [last, setLast] = useState(wanted);
  const top = wanted.at(-1);
  const canBeDrawn =
    top?.kind !== 'addressed' || top.key === here.location.key || drawn.some(({ page }) => page === top);
  const open = canBeDrawn ? wanted : last;
  if (open !== last) setLast(open);

  const added = open.flatMap((page): Drawn[] => {
    if (drawn.some((one) => one.page === page)) return [];
    if (page.kind === 'pushed') return [{ page, content: page.content }];
    // The router draws only its latest page. So each is kept as it came, with the address that it had then.
    const content = (
      <LocationContext key={page.key} value={here}>
        {outlet}
      </LocationContext>
    );
    return page.key === here.location.key ? [{ page, content }] : [];
  });
  // A closed one stays until it has slid away, unless Forward brings it anew before that.
  const kept = drawn.filter(
    ({ page }) => open.includes(page) || (page.slides && !open.some(({ key }) => key === page.key)),
  );
  if (added.length > 0 || kept.length < drawn.length) setDrawn([...kept, ...added]);

  const front = open.findLast((page) => drawn.some((one) => one.page === page));
  return (
    <div className={styles.stack}>
      <Layer height={0} isInFront={!front}>
        {children}
      </Layer>
      {drawn.map(({ page, content }) => (
        <Layer
          key={page.key}
          page={page}
          height={open.indexOf(page) + 1}
          isInFront={page === front}
          onGone={open.includes(page) ? undefined : setDrawn}
        >
          {content}
        </Layer>
      ))}
    </div>
  );
}

interface LayerProps {
  /** None for the ground. */
  page?: OpenPage;
  height: number;
  isInFront: boolean;
  /** Given once the page is closed. */
  onGone?: ((without: (drawn: readonly Drawn[]) => readonly Drawn[]) => void) | undefined;
  children: ReactNode;
}

function Layer({ page, height, isInFront, onGone, children }: LayerProps) {
  const layer = useRef<HTMLDivElement>(null);
  const hadTheFocus = useRef<Element | null>(null);

  useLayoutEffect(() => {
    const hasTheFocus = () => layer.current?.contains(document.activeElement);
    if (!isInFront) hadTheFocus.current = hasTheFocus() ? document.activeElement : null;
    else if (!hasTheFocus()) {
      if (hadTheFocus.current instanceof HTMLElement) hadTheFocus.current.focus({ preventScroll: true });
      if (!hasTheFocus()) layer.current?.focus({ preventScroll: true });
    }
  }, [isInFront]);

  const isCovered = !isInFront && !onGone;
  useLayoutEffect(() => {
    if (!isCovered) return;
    const timer = setTimeout(() => layer.current?.setAttribute('data-covered', ''), slideTakes);
    return () => {
      clearTimeout(timer);
      layer.current?.removeAttribute('data-covered');
    };
  }, [isCovered]);

  useEffect(() => {
    if (!onGone) return;
    const timer = setTimeout(() => onGone((all) => all.filter((one) => one.page !== page)), slideTakes);
    return () => clearTimeout(timer);
  }, [onGone, page]);

  // A closed page slides away at the height where it lay.
  const [lastHeight, setLastHeight] = useState(height);
  if (!onGone && height !== lastHeight) setLastHeight(height);

  return (
    <div
      ref={layer}
      className={styles.layer}
      style={{ zIndex: lastHeight }}
      tabIndex={page && -1}
      inert={!isInFront}
      aria-hidden={!isInFront || undefined}
      data-slides={page?.slides ? (onGone ? 'out' : 'in') : undefined}
    >
      <IsInFront value={isInFront}>
        <BuildErrorBoundary>{children}</BuildErrorBoundary>
      </IsInFront>
    </div>
  );
}
