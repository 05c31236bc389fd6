import type { ReactNode } from 'react';
import styles from './RowBlock.module.css';

/** Some rows that the browser may pass over while they are far from the screen. */
export function RowBlock({ mayRest, children }: { mayRest: boolean; children: ReactNode }) {
  return (
    <div className={styles.block} ref={mayRest ? restOnceMeasured : undefined}>
      {children}
    </div>
  );
}

/** Not before it has been laid out: it rests with the height that it had, so the list doesn't jump when it is reached. */
function restOnceMeasured(block: HTMLDivElement): () => void {
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(() => block.toggleAttribute('data-rests', true));
  });
  return () => {
    cancelAnimationFrame(frame);
    block.removeAttribute('data-rests');
  };
}
