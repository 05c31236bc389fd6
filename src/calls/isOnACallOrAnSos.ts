import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { SosCountdownStore } from '../channel/sos/SosCountdownStore.ts';
import { voicesUnderWay } from '../chat/voicesUnderWay.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';

/** Neither a call nor the person's own SOS, its countdown, or their call for help makes way for anything else. */
export const isOnACallOrAnSos = (): boolean =>
  !ActiveCallGuard.instance.canStartCall ||
  voicesUnderWay.value.length > 0 ||
  ['/sos', '/sos_speak'].includes(Pages.address) ||
  SosCountdownStore.readActive(prefs()) !== null ||
  OwnSos.isOn(getIt.get(SocketBloc).ownSos.value);
