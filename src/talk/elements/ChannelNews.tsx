import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useValue } from '../../ui/useValue.ts';
import { raisedHandNames } from '../raisedHands.ts';
import { EmergencyBanner } from './EmergencyBanner.tsx';
import { RaisedHandsPanel } from './RaisedHandsPanel.tsx';

/** Who calls for help, and who wants to be heard. */
export function ChannelNews() {
  const people = useValue(getIt.get('ParticipantsBloc').state);
  const calls = useValue(getIt.get('SocketBloc').sosCalls);
  return (
    <>
      <EmergencyBanner calls={calls} />
      <RaisedHandsPanel names={raisedHandNames(people, prefs().getStringValue('socket_id') ?? '')} />
    </>
  );
}
