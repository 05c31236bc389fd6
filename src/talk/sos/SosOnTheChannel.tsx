import { useState } from 'react';
import { MapBloc } from '../../channel/bloc/MapBloc.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import type { SosModel } from '../../channel/records/SosModel.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { getIt } from '../../services.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { EmergencyBanner } from '../elements/EmergencyBanner.tsx';
import { endOwnSos } from './ownSosActions.ts';
import { whereCallerIs } from './whereCallerIs.ts';

/** Who calls for help, and from where. */
export function SosOnTheChannel({ compact }: { compact?: boolean }) {
  const calls = useValue(getIt.get(SocketBloc).sosCalls);
  const isOn = calls.length > 0;
  const [hasBeenOn, setHasBeenOn] = useState(isOn);
  if (isOn && !hasBeenOn) setHasBeenOn(true);
  return (
    <>
      {isOn && <CallsForHelp calls={calls} compact={compact} />}
      {/* For screen readers: the banner goes without a word. */}
      <span className="visually-hidden" role="status">
        {hasBeenOn && !isOn && t('sos.noneShown')}
      </span>
    </>
  );
}

function CallsForHelp({ calls, compact }: { calls: readonly SosModel[]; compact: boolean | undefined }) {
  // The directory may name a caller only now.
  useValue(DirectoryNames.instance.changes);
  const shared = useValue(getIt.get(MapBloc).locations);
  const { holderSocketId } = useValue(getIt.get(SocketBloc).floor);
  // A caller's device may have left the channel.
  useValue(getIt.get(ParticipantsBloc).state);
  const { socketId: here, sos } = getIt.get(SocketRepository);
  // The service keeps a call whose page has gone with a restart. It must still have an end.
  const isOneMine = calls.some(({ socketId }) => socketId === here);
  const endTheOther = sos.isLeftElsewhere ? () => void sos.endTheOneElsewhere() : undefined;
  return (
    <EmergencyBanner
      calls={calls.map((call) => whereCallerIs(call, shared))}
      speaker={holderSocketId}
      compact={compact}
      onEnd={isOneMine ? endOwnSos : endTheOther}
    />
  );
}
