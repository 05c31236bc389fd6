import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { whoNeedsHelp } from '../messages/whoNeedsHelp.ts';
import { getIt } from '../services.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

/**
 * For each question before somebody leaves their channel: an SOS there is what they must know of first. Where nothing else
 * is to be asked, a colleague's is no reason to ask.
 */
export function whatLeavingEnds(channel: string, withoutAnSos: string): string {
  const { ownSos, sosCalls, isAlone } = getIt.get(SocketBloc);
  if (ownSos.value.kind === 'live' && isAlone.value) return t('sos.endsAlone', { channel });
  if (OwnSos.isUnderWay(ownSos.value)) return t('sos.endsWithTheChannel', { channel });
  const whoIsLeft = withoutAnSos && whoNeedsHelp(sosCalls.value);
  return NoticeWords.join(whoIsLeft || '', withoutAnSos);
}
