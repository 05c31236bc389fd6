import { useEffect, useState } from 'react';
import type { ThreadState } from '../ThreadState.ts';

const takesToComeUp = 1_000;

/**
 * For a moment after a conversation's messages have come up, or older ones before them: a screen reader would read them all
 * out. Where the service gives only the latest, each new one makes another the first. That is no reason.
 */
export function useIsNoNews({ loading, messages }: Pick<ThreadState, 'loading' | 'messages'>): boolean {
  const first = loading ? null : (messages[0]?.id ?? 0);
  const [known, setKnown] = useState<number | null>(null);
  const isNoNews = first !== null && (known === null || first < known);
  useEffect(() => {
    const timer = setTimeout(() => setKnown(first), isNoNews ? takesToComeUp : 0);
    return () => clearTimeout(timer);
  }, [first, isNoNews]);
  return isNoNews;
}
