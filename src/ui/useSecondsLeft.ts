import { useEffect, useState } from 'react';
import { ago } from '../host/ago.ts';

/** Counts down from what the server said last. By the clock, since the timers of a hidden page fall behind. */
export function useSecondsLeft(said: number): number {
  const [counted, setCounted] = useState({ from: said, left: said });
  useEffect(() => {
    if (said <= 0) return;
    const since = Date.now();
    const timer = setInterval(() => {
      const left = Math.max(0, said - Math.round(ago(since) / 1000));
      setCounted({ from: said, left });
      if (left === 0) clearInterval(timer);
    }, 1000);
    return () => clearInterval(timer);
  }, [said]);
  return counted.from === said ? counted.left : said;
}
