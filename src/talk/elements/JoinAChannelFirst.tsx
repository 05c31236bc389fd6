import TalkIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './JoinAChannelFirst.module.css';

interface JoinAChannelFirstProps {
  compact?: boolean;
  /** Somebody is on their way to the channel already. */
  busy: boolean;
  onJoin: () => void;
}

/** Stands where the talk button will be, and leads there. */
export function JoinAChannelFirst({ compact = false, busy, onJoin }: JoinAChannelFirstProps) {
  return (
    <Button
      className={styles.pill}
      big={!compact}
      busy={busy}
      icon={<TalkIcon />}
      data-testid="join-a-channel-first"
      onClick={onJoin}
    >
      {busy ? t('ptt.connecting') : t(compact ? 'ptt.joinAChannelFirstShort' : 'ptt.joinAChannelFirst')}
    </Button>
  );
}
