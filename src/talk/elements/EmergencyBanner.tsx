import SosIcon from '~icons/material-symbols/sos-rounded';
import type { SosModel } from '../../channel/records/SosModel.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PttControlStyle } from '../PttControlStyle.ts';
import styles from './EmergencyBanner.module.css';

/** Somebody on the channel calls for help. Nothing while nobody does. */
export function EmergencyBanner({ calls }: { calls: readonly SosModel[] }) {
  if (calls.length === 0) return null;
  const names = [...new Set(calls.map(({ name }) => name.trim()).filter(Boolean))].join(', ');
  return (
    <div
      className={styles.banner}
      style={{ background: PttControlStyle.alarm }}
      role="alert"
      data-testid="ptt-emergency"
    >
      <SosIcon aria-hidden="true" />
      <div>
        <p className={styles.who}>{names ? t('ptt.needsHelp', { names }) : t('ptt.emergency')}</p>
        <p>{t('ptt.keepTheChannelClear')}</p>
      </div>
    </div>
  );
}
