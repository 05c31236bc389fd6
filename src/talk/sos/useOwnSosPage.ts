import { useEffect, useEffectEvent } from 'react';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { getIt } from '../../services.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { useBackStop, useIsInFront } from '../../ui/pages/thisPage.ts';
import { endOwnSos, showOwnSos } from './ownSosActions.ts';

/**
 * A page of the person's SOS. Back ends the SOS as it stands by then, as the button does; a page that is swept away with
 * others ends nothing. With nothing left to show, it makes way for the page that has something, or closes.
 */
export function useOwnSosPage(path: string, { isOver }: { isOver: boolean }): void {
  const isInFront = useIsInFront();
  const goOn = useEffectEvent(() => {
    if (!showOwnSos()) void Pages.leave(path);
  });
  useEffect(() => {
    if (isOver && isInFront) goOn();
  }, [isOver, isInFront]);

  useBackStop(() => {
    // Not what the page shows: one that is over may wait a moment for the next.
    if (getIt.get(SocketBloc).ownSos.value.kind === 'none') return false;
    endOwnSos();
    return true;
  });
}
