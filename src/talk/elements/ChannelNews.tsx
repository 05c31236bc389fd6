/*
 * Puts calls for help above the raised hands, and works out the names of those waiting anew in
 * each render.
 */
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useValue } from '../../ui/useValue.ts';
import { whoWantsToBeHeard } from '../raisedHands.ts';
import { SosOnTheChannel } from '../sos/SosOnTheChannel.tsx';
import { RaisedHandsPanel } from './RaisedHandsPanel.tsx';

/** Who calls for help, and who wants to be heard. */
export function ChannelNews() {
  const people = useValue(getIt.get(ParticipantsBloc).state);
  // The names are the directory's.
  useValue(DirectoryNames.instance.changes);
  // whoWantsToBeHeard runs during the render, so the two subscriptions above are what keeps its
  // names up to date.
  return (
    <>
      <SosOnTheChannel />
      <RaisedHandsPanel names={whoWantsToBeHeard(people, prefs().getStringValue('socket_id') ?? '')} />
    </>
  );
}
