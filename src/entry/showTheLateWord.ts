import { combineLatest, filter, firstValueFrom } from 'rxjs';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { turnsOf } from '../calls/interruptions/turnOf.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { getIt } from '../services.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { stopsTheApp, theServersWord } from './theServersWord.ts';

/**
 * The entry screen takes the place of all pages, so it waits until that ends nothing. Whoever is heard on a channel all
 * the same needs no word of it.
 */
export async function showTheLateWord(): Promise<void> {
  const visit = AccountVisit.current.value;
  if (visit) {
    const link = getIt.get(SocketBloc).channelLink;
    await firstValueFrom(
      combineLatest([turnsOf('newProof'), link]).pipe(
        filter(([turn, now]) => visit.isOver || (turn === 'now' && now !== 'onTheChannel')),
      ),
    );
  }
  // By now it may be over. The entry screen takes this answer over.
  const isClosed = stopsTheApp(await theServersWord.askEarly());
  if (AccountVisit.current.value !== visit) return showTheLateWord();
  if (isClosed) await Pages.goTo('/', { replace: true });
}
