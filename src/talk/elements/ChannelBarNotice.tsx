/*
 * Shows one status text: the loading one goes before a failure, and a failure before the notice
 * that there are no channels.
 */
import { Button } from '../../ui/controls/Button.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './ChannelBarNotice.module.css';

interface ChannelBarNoticeProps {
  loading: boolean;
  /**
   * Shown word for word.
   */
  failure: string | null;
  /**
   * Its button is left out while loading, so a second try can't be started meanwhile, and in the
   * compact form.
   */
  retry?: (() => void) | undefined;
  compact?: boolean;
}

/** Stands in for the channel dial while there are no channels, and says why. */
export function ChannelBarNotice({ loading, failure, retry, compact = false }: ChannelBarNoticeProps) {
  return (
    <div className={styles.notice} role="status" data-compact={compact || undefined}>
      {loading && <Spinner />}
      <p>{loading ? t('ptt.channels.looking') : (failure ?? t('ptt.channels.none'))}</p>
      {retry && !loading && !compact && (
        <Button kind="text" onClick={retry}>
          {t('ptt.channels.tryAgain')}
        </Button>
      )}
    </div>
  );
}
