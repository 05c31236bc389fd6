import { useEffect, useReducer, useState } from 'react';
import { useIsInFront } from './pages/thisPage.ts';

/**
 * Code that comes when a screen first needs it. `React.lazy` would keep a failure for good, and show whatever follows
 * a `Suspense` fallback 0.3 s late. `WhenLoaded` draws it, and a page that a press opens has `openWhenLoaded`.
 */
export class LaterCode<Code> {
  /** Undefined until it is there. */
  code: Code | undefined;
  private readonly fetch: () => Promise<Code>;

  constructor(fetch: () => Promise<Code>) {
    this.fetch = fetch;
  }

  async load(): Promise<void> {
    this.code ??= await this.fetch();
  }
}

const askAgainAfter = 3_000;

/** Late is what could not be fetched. It is asked for again and again while its page is in front. */
export function useCode<Code>(later: LaterCode<Code>): { code: Code | undefined; isLate: boolean } {
  const isInFront = useIsInFront();
  const [isLate, setLate] = useState(false);
  const [, drawAnew] = useReducer((count: number) => count + 1, 0);
  const { code } = later;
  useEffect(() => {
    // It may have come since this was drawn.
    if (later.code && !code) drawAnew();
    if (later.code || !isInFront) return;
    // Whoever comes back to the page sees the new try, not how the last one ended.
    setLate(false);
    let isWanted = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const ask = async () => {
      try {
        await later.load();
        if (isWanted) drawAnew();
      } catch {
        if (!isWanted) return;
        setLate(true);
        timer = setTimeout(ask, askAgainAfter);
      }
    };
    void ask();
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [later, code, isInFront]);
  return { code, isLate };
}
