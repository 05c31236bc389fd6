import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { getIt } from '../services.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

/** For each question before somebody leaves their channel: an SOS there is what they must know of first. */
export const whatLeavingEnds = (channel: string, withoutAnSos: string): string =>
  OwnSos.isUnderWay(getIt.get(SocketBloc).ownSos.value)
    ? t('sos.endsWithTheChannel', { channel })
    : withoutAnSos;
