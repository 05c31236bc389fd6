/*
 * Lays out what the person sees while the channel is lost: the reason, a way to call for help, and
 * a way to leave. It decides nothing itself; ReconnectingDialog opens and hides it.
 */
import type { ReactNode } from 'react';
import { Button } from '../../ui/controls/Button.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useFewToasts } from '../../ui/toasts/useFewToasts.ts';
import styles from './ReconnectingPanel.module.css';

interface ReconnectingPanelProps {
  /**
   * A node and not a string: the dialog passes a component that changes its own words, so they can
   * change without the panel being opened again.
   */
  reason: ReactNode;
  onSos: () => void;
  /**
   * The dialog's handler closes the panel before it disconnects.
   */
  onDisconnect: () => void;
}

export function ReconnectingPanel({ reason, onSos, onDisconnect }: ReconnectingPanelProps) {
  useFewToasts();
  return (
    <div className={styles.panel}>
      <Spinner size={32} />
      <ModalTitle className={styles.title}>{t('ptt.reconnecting')}</ModalTitle>
      {/* The button is not focused: the space bar, with which people talk, would press it. */}
      <p className={styles.reason} role="status" data-first-focus>
        {reason}
      </p>
      <Button kind="danger" wide data-sure-press="sos" onClick={onSos}>
        {t('ptt.sos')}
      </Button>
      <Button kind="outlined" wide data-testid="ptt-reconnecting-disconnect" onClick={onDisconnect}>
        {t('ptt.disconnect')}
      </Button>
    </div>
  );
}
