import ForwardIcon from '~icons/material-symbols/chevron-right-rounded';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { getIt } from '../../services.ts';
import { openPages } from '../../ui/pages/openPages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { PttControlStyle } from '../PttControlStyle.ts';
import styles from './OwnSosBar.module.css';
import { showOwnSos } from './ownSosActions.ts';
import { sosInWords } from './sosInWords.ts';

/** Over every page but its own: how the person's SOS stands, and the way back to it. */
export function OwnSosBar() {
  const channel = getIt.get(SocketBloc);
  const sos = useValue(channel.ownSos);
  const isAnotherOn = useValue(channel.sosCalls).length > 1;
  const microphoneWorks = useValue(getIt.get(SocketRepository).microphoneWorks);
  const voiceWay = useValue(channel.voiceWay);
  const front = useValue(openPages).at(-1);

  const isItsPage = front?.kind === 'addressed' && front.path.startsWith('/sos');
  if (sos.kind === 'none' || isItsPage) return null;
  const isHeard = sos.kind === 'live' && microphoneWorks && voiceWay === 'open';
  const words =
    sos.kind === 'counting'
      ? t('sos.goesOutSoon')
      : isHeard
        ? t('sos.everybodyHears')
        : sosInWords(sos, { microphoneWorks, voiceWay, isAnotherOn })?.title;
  return (
    <button
      type="button"
      className={styles.bar}
      style={{ background: PttControlStyle.alarm }}
      data-testid="own-sos-bar"
      onClick={showOwnSos}
    >
      <SosIcon aria-hidden="true" />
      <span>{words}</span>
      <ForwardIcon aria-hidden="true" />
    </button>
  );
}
