import { asapScheduler, combineLatest, filter, firstValueFrom, map, observeOn } from 'rxjs';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { turnsOf } from '../calls/interruptions/turnOf.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { getIt } from '../services.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { anSosIsStored } from './anSosIsStored.ts';
import { stopsTheApp, theServersWord } from './theServersWord.ts';

/**
 * The entry screen takes the place of all pages, so it waits until that ends nothing. As long as an SOS is stored,
 * that screen would only let them in again. Whoever is heard on a channel all the same needs no word of it.
 */
export async function showTheLateWord(): Promise<void> {
  const visit = AccountVisit.current.value;
  if (visit) {
    const { channelLink, ownSos } = getIt.get(SocketBloc);
    // How an SOS stands is told before it is stored.
    const sosIsStored = ownSos.pipe(observeOn(asapScheduler), map(anSosIsStored));
    await firstValueFrom(
      combineLatest([turnsOf('newProof'), channelLink, sosIsStored]).pipe(
        filter(([turn, link, sos]) => visit.isOver || (turn === 'now' && link !== 'onTheChannel' && !sos)),
      ),
    );
  }
  // By now it may be over. The entry screen takes this answer over.
  const isClosed = stopsTheApp(await theServersWord.askEarly());
  if (AccountVisit.current.value !== visit) return showTheLateWord();
  if (isClosed) await Pages.goTo('/', { replace: true });
}
