import { MapBloc } from '../../channel/bloc/MapBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { getIt } from '../../services.ts';
import { useValue } from '../../ui/useValue.ts';
import { EmergencyBanner } from '../elements/EmergencyBanner.tsx';
import { endOwnSos } from './ownSosActions.ts';
import { whereCallerIs } from './whereCallerIs.ts';

/** Who calls for help, and from where. */
export function SosOnTheChannel({ compact }: { compact?: boolean }) {
  const calls = useValue(getIt.get(SocketBloc).sosCalls);
  // It may name somebody only now.
  useValue(DirectoryNames.instance.changes);
  const shared = useValue(getIt.get(MapBloc).locations);
  // The service keeps a call whose page has gone with a restart. It must still have an end.
  const isOneMine = calls.some(({ socketId }) => socketId === getIt.get(SocketRepository).socketId);
  return (
    <EmergencyBanner
      calls={calls.map((call) => whereCallerIs(call, shared))}
      compact={compact}
      onEnd={isOneMine ? endOwnSos : undefined}
    />
  );
}
