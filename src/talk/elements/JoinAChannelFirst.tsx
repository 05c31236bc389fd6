import TalkIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './JoinAChannelFirst.module.css';

interface JoinAChannelFirstProps {
  compact?: boolean;
  /** Somebody is on their way to the channel already. */
  busy: boolean;
  /** Without it, it is only a note. */
  onJoin?: () => void;
}

/** Stands where the talk button will be, and leads there. */
export function JoinAChannelFirst({ compact = false, busy, onJoin }: JoinAChannelFirstProps) {
  const words = busy
    ? t('ptt.connecting')
    : t(compact ? 'ptt.joinAChannelFirstShort' : 'ptt.joinAChannelFirst');
  if (!onJoin) {
    return (
      <p className={styles.note} data-testid="join-a-channel-first">
        <TalkIcon aria-hidden="true" />
        {words}
      </p>
    );
  }
  return (
    <Button
      className={styles.pill}
      big={!compact}
      busy={busy}
      icon={<TalkIcon />}
      data-testid="join-a-channel-first"
      onClick={onJoin}
    >
      {words}
    </Button>
  );
}
