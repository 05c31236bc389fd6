import SosIcon from '~icons/material-symbols/sos-rounded';
import type { SosModel } from '../../channel/records/SosModel.ts';
import { notBuiltYet } from '../../notBuiltYet.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PttControlStyle } from '../PttControlStyle.ts';
import { placeInWords } from '../sos/placeInWords.ts';
import styles from './EmergencyBanner.module.css';

interface EmergencyBannerProps {
  calls: readonly SosModel[];
  /** Given when one of them is this person's own. */
  onEnd?: (() => void) | undefined;
  /** For a watch: only who it is. */
  compact?: boolean | undefined;
}

/** Somebody on the channel calls for help. Nothing while nobody does. */
export function EmergencyBanner({ calls, onEnd, compact }: EmergencyBannerProps) {
  if (calls.length === 0) return null;
  const names = [...new Set(calls.map(({ name }) => name.trim()).filter(Boolean))].join(', ');
  const place = !compact && calls.map(whereIs).find(Boolean);
  if (place) notBuiltYet('map');
  return (
    <div
      className={styles.banner}
      style={{ background: PttControlStyle.alarm }}
      data-compact={compact || undefined}
      role="alert"
      data-testid="ptt-emergency"
    >
      {!compact && <SosIcon aria-hidden="true" />}
      <div>
        <p className={styles.who}>{names ? t('ptt.needsHelp', { names }) : t('ptt.emergency')}</p>
        {!compact && <p>{t('ptt.keepTheChannelClear')}</p>}
        {place && <p>{place}</p>}
        {onEnd && (
          <Button kind="outlined" className={styles.end} onClick={onEnd}>
            {t('sos.end')}
          </Button>
        )}
      </div>
    </div>
  );
}

function whereIs({ name, latitude, longitude }: SosModel): string | null {
  if (latitude === null || longitude === null) return null;
  return t('sos.theirPlace', {
    name: name.trim() || t('ptt.someone'),
    place: placeInWords({ latitude, longitude }),
  });
}
