/*
 * Opens the page of a caller's place on a stream of positions and feeds that stream until
 * openPlace resolves. SOS calls and shared locations are watched together; when either changes,
 * the caller is looked up afresh and their place is worked out from both.
 */
import { BehaviorSubject, combineLatest } from 'rxjs';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { MapBloc } from '../../channel/bloc/MapBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import type { SosModel } from '../../channel/records/SosModel.ts';
import { callerOf, isFromTheSame } from '../../messages/callerOf.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { GeoPoint } from '../../places/GeoPoint.ts';
import { openPlace } from '../../places/page/openPlace.tsx';
import type { ShownPlace } from '../../places/page/PlaceScreen.tsx';
import { getIt } from '../../services.ts';
import { whereCallerIs } from './whereCallerIs.ts';

/** Whoever is on the way there must hear of a better place, also when their caller has come back after a break. */
export async function openPlaceOfCaller(caller: SosModel, title: string, place: GeoPoint): Promise<void> {
  const shown = new BehaviorSubject<ShownPlace>(place);
  const news = combineLatest([getIt.get(SocketBloc).sosCalls, getIt.get(MapBloc).locations]);
  const following = news.subscribe(([calls, shared]) => {
    const call = calls.find((one) => isFromTheSame(one, caller));
    const { latitude, longitude } = call ? whereCallerIs(call, shared) : { latitude: null, longitude: null };
    // While the call is missing or has no coordinates nothing is pushed, so the page keeps the
    // last place it had. The comparison is with null because 0 is a real latitude and longitude.
    if (latitude !== null && longitude !== null) shown.next({ latitude, longitude });
  });
  const userId = callerOf(caller).userId ?? 0;
  await openPlace({
    title,
    place: shown,
    senderHandle: DirectoryNames.instance.handleOf(userId),
    // Whoever has none keeps their initial.
    senderAvatarUrl: avatarUrlOf({ userId, hasAvatar: true }),
  });
  following.unsubscribe();
}
