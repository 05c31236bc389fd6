import { useEffect, useEffectEvent } from 'react';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { getIt } from '../../services.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { useBackStop, useIsInFront } from '../../ui/pages/thisPage.ts';
import { useValue } from '../../ui/useValue.ts';
import { endOwnSos, pageOf, showOwnSos } from './ownSosActions.ts';

/**
 * A page of the person's SOS. Back ends the SOS as it stands by then, as the button does; a page that is swept away with
 * others ends nothing. Once the SOS belongs on the other page, this one shows how it stands until that one is drawn.
 */
export function useOwnSosPage(path: '/sos' | '/sos_speak', end = endOwnSos): void {
  const isOver = pageOf(useValue(getIt.get(SocketBloc).ownSos)) !== path;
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
    end();
    return true;
  });
}
