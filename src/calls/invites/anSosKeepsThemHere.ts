import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { getIt } from '../../services.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** On another channel nobody would hear them. Asked before the colleague is told that they come. */
export function anSosKeepsThemHere(): boolean {
  if (!OwnSos.isUnderWay(getIt.get(SocketBloc).ownSos.value)) return false;
  AppNotifications.instance.warning('Your SOS is on. End it before you join another channel.', {
    dedupeKey: 'invite-during-sos',
    whenLocked: true,
    waitsForThem: false,
  });
  return true;
}
