import { MapBloc } from '../../channel/bloc/MapBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import type { ReceiveUsersLocations } from '../../channel/records/ReceiveUsersLocations.ts';
import type { SosModel } from '../../channel/records/SosModel.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { getIt } from '../../services.ts';
import { useValue } from '../../ui/useValue.ts';
import { EmergencyBanner } from '../elements/EmergencyBanner.tsx';
import { endOwnSos } from './ownSosActions.ts';

/** Who calls for help, and from where. */
export function SosOnTheChannel({ compact }: { compact?: boolean }) {
  const calls = useValue(getIt.get(SocketBloc).sosCalls);
  const shared = useValue(getIt.get(MapBloc).locations);
  // The service keeps a call whose page has gone with a restart. It must still have an end.
  const isOneMine = calls.some(({ socketId }) => socketId === getIt.get(SocketRepository).socketId);
  return (
    <EmergencyBanner
      calls={calls.map((call) => located(call, shared))}
      compact={compact}
      onEnd={isOneMine ? endOwnSos : undefined}
    />
  );
}

/** A caller's device looks for its position once the call is out, and tells it afterwards. */
function located(call: SosModel, shared: readonly ReceiveUsersLocations[]): SosModel {
  const { latitude = 0, longitude = 0 } =
    shared.find(({ socketId }) => socketId === call.socketId)?.location ?? {};
  // News without a position reads as zero.
  return latitude === 0 && longitude === 0 ? call : { ...call, latitude, longitude };
}
