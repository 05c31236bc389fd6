import { skip } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { showOwnSos } from './ownSosActions.ts';

/**
 * An SOS that its caller has not ended outlasts the page and the session. Where the phone has kept the channel they are
 * heard again; else they are told that nobody hears them any more.
 */
export function takeUpOwnSos(visit: AccountVisit, store: SharedPrefsStorageService): void {
  const key: PlainKey = `own_sos_is_on::${visit.scopeId}`;
  const channel = getIt.get(SocketBloc);
  const following = channel.ownSos.pipe(skip(1)).subscribe((sos) => {
    const isUnended = OwnSos.isOn(sos) || sos.kind === 'stopped';
    if (isUnended === store.getBoolValue(key)) return;
    void (isUnended ? store.setBoolValue(key, true) : store.removeKey(key));
  });
  visit.add(following);

  if (!store.getBoolValue(key)) return;
  void channel.userSosStart({ wasOn: true });
  showOwnSos();
}
