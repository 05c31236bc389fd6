import { useEffect, useState } from 'react';
import type { ThreadState } from '../ThreadState.ts';

const takesToComeUp = 1_000;

type Shown = Pick<ThreadState, 'loading' | 'messages' | 'anchor'>;

/**
 * For a moment after a conversation's messages have come up, or older ones before them, or others in their place: a screen
 * reader would read them all out. Where the service gives only the latest, each new one makes another the first. That is no reason.
 */
export function useIsNoNews({ loading, messages, anchor }: Shown): boolean {
  const first = loading ? null : (messages[0]?.id ?? 0);
  const [known, setKnown] = useState<number | null>(null);
  const [knownAnchor, setKnownAnchor] = useState(anchor);
  const isNoNews = first !== null && (known === null || first < known || anchor !== knownAnchor);
  useEffect(() => {
    const know = () => {
      setKnown(first);
      setKnownAnchor(anchor);
    };
    const timer = setTimeout(know, isNoNews ? takesToComeUp : 0);
    return () => clearTimeout(timer);
  }, [first, anchor, isNoNews]);
  return isNoNews;
}
