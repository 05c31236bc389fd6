import { useEffect, useState } from 'react';
import { interval, merge } from 'rxjs';
import { appCameBack } from '../host/appLifecycle.ts';

/** The time, for texts such as "5 minutes left": the component is drawn anew as it goes on, and after a sleep. */
export function useNow(everyMs = 15_000): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const looking = merge(interval(everyMs), appCameBack).subscribe(() => setNow(Date.now()));
    return () => looking.unsubscribe();
  }, [everyMs]);
  return now;
}
