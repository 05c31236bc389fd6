import { useEffect, useState } from 'react';

/** The time, for texts such as "5 minutes left": the component is drawn anew as it goes on. */
export function useNow(everyMs = 15_000): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
  return now;
}
