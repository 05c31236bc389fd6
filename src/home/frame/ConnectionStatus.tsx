import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { getIt } from '../../services.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './ConnectionStatus.module.css';

const words = {
  notOnAChannel: 'home.notOnAChannel',
  connecting: 'home.joining',
  onTheChannel: 'home.onAChannel',
  reconnecting: 'home.linkLost',
} as const;

/** Whether the person is on a channel, for where the talk screen can't be seen. */
export function ConnectionStatus({ stacked = false }: { stacked?: boolean }) {
  const link = useValue(getIt.get(SocketBloc).channelLink);
  return (
    <p className={styles.status} data-link={link} data-stacked={stacked || undefined}>
      {t(words[link])}
    </p>
  );
}
