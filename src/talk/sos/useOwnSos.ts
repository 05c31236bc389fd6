import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { callerOf, namesOfCallers } from '../../messages/callerOf.ts';
import { getIt } from '../../services.ts';
import { useValue } from '../../ui/useValue.ts';
import { sosInWords } from './sosInWords.ts';

/** How the person's call for help stands, and what they read of it; null where there is none. */
export function useOwnSos() {
  const channel = getIt.get(SocketBloc);
  const sos = useValue(channel.ownSos);
  // By names, since another device of their own is nobody else.
  const isAnotherOn = namesOfCallers(useValue(channel.sosCalls).map(callerOf)).length > 1;
  const voiceWay = useValue(channel.voiceWay);
  // Whoever comes back to its channel can tell them there, and is on the air again.
  const channelLink = useValue(channel.channelLink);
  const isAlone = useValue(channel.isAlone);
  const { leavesItsAlert, endsWithThePage, isOnTheAir } = getIt.get(SocketRepository).sos;
  return {
    sos,
    isAlone,
    /** By anybody else. */
    isHeard: isOnTheAir && voiceWay === 'open' && !isAlone,
    leavesItsAlert,
    endsWithThePage,
    words: sosInWords(sos, { channelLink, voiceWay, isAnotherOn, isAlone, isOnTheAir }),
  };
}
