import { useEffect, useEffectEvent } from 'react';
import { Pages } from '../../ui/pages/Pages.ts';

/** Not when the page is only drawn anew: the address is then still its own. */
export function useWhenClosed(path: string, closed: () => void): void {
  const run = useEffectEvent(closed);
  useEffect(
    () => () => {
      if (Pages.address !== path) run();
    },
    [path],
  );
}
