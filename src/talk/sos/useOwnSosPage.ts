import { useEffect, useEffectEvent } from 'react';
import { Pages } from '../../ui/pages/Pages.ts';
import { useBackStop, useIsInFront } from '../../ui/pages/thisPage.ts';
import { showOwnSos } from './ownSosActions.ts';

/**
 * A page of the person's SOS. Back ends what it shows, as its button does; a page that is swept away with others ends
 * nothing. With nothing left to show, it makes way for the page that has something, or closes.
 */
export function useOwnSosPage(path: string, { isOver, end }: { isOver: boolean; end: () => void }): void {
  const isInFront = useIsInFront();
  const goOn = useEffectEvent(() => {
    if (!showOwnSos()) void Pages.leave(path);
  });
  useEffect(() => {
    if (isOver && isInFront) goOn();
  }, [isOver, isInFront]);

  useBackStop(() => {
    if (!isOver) end();
    return !isOver;
  });
}
