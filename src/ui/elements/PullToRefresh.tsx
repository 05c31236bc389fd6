import { type CSSProperties, type ReactNode, type TouchEvent, useRef, useState } from 'react';
import { Spinner } from '../controls/Spinner.tsx';
import styles from './PullToRefresh.module.css';

interface PullToRefreshProps {
  onRefresh: () => Promise<unknown>;
  style?: CSSProperties;
  children: ReactNode;
}

/** How far the mark comes down before letting go counts, in pixels. It follows the finger at half its pace. */
const farEnough = 56;

/** A scrolling list that a finger can pull down from its top, to have it fetched anew. */
export function PullToRefresh({ onRefresh, style, children }: PullToRefreshProps) {
  const startedAt = useRef<number | null>(null);
  const [pulled, setPulled] = useState(0);
  const [isRefreshing, setIsRefreshing] = useState(false);

  function start({ currentTarget, touches }: TouchEvent) {
    startedAt.current = currentTarget.scrollTop <= 0 && !isRefreshing ? (touches[0]?.clientY ?? null) : null;
  }

  function move({ currentTarget, touches }: TouchEvent) {
    if (currentTarget.scrollTop > 0) return cancel();
    if (startedAt.current === null || !touches[0]) return;
    setPulled(Math.min(farEnough, Math.max(0, (touches[0].clientY - startedAt.current) / 2)));
  }

  function cancel() {
    startedAt.current = null;
    setPulled(0);
  }

  function letGo() {
    cancel();
    if (pulled < farEnough) return;
    setIsRefreshing(true);
    void onRefresh().finally(() => setIsRefreshing(false));
  }

  const down = isRefreshing ? farEnough : pulled;
  return (
    <div className={styles.frame}>
      <div
        className={styles.list}
        style={style}
        onTouchStart={start}
        onTouchMove={move}
        onTouchEnd={letGo}
        onTouchCancel={cancel}
      >
        {children}
      </div>
      {down > 0 && (
        <span className={styles.mark} style={{ translate: `-50% ${down}px`, opacity: down / farEnough }}>
          <Spinner />
        </span>
      )}
    </div>
  );
}
