import SosIcon from '~icons/material-symbols/sos-rounded';
import type { SosModel } from '../../channel/records/SosModel.ts';
import { callerOf } from '../../messages/callerOf.ts';
import { whoNeedsHelp } from '../../messages/whoNeedsHelp.ts';
import { PlaceMapCard } from '../../places/cards/PlaceMapCard.tsx';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PttControlStyle } from '../PttControlStyle.ts';
import { openPlaceOfCaller } from '../sos/openPlaceOfCaller.ts';
import { placeInWords } from '../sos/placeInWords.ts';
import styles from './EmergencyBanner.module.css';

interface EmergencyBannerProps {
  calls: readonly SosModel[];
  /** The connection of whoever is said to speak. Of several callers, the way to them goes first. */
  speaker?: string | null;
  /** Given when one of them is this person's own. */
  onEnd?: (() => void) | undefined;
  /** For a watch: only who it is. */
  compact?: boolean | undefined;
}

/** Somebody on the channel calls for help. Nothing while nobody does. */
export function EmergencyBanner({ calls, speaker, onEnd, compact }: EmergencyBannerProps) {
  const who = whoNeedsHelp(calls);
  if (!who) return null;
  const speaking = calls.filter(({ socketId }) => socketId === speaker);
  const caller = !compact && [...speaking, ...calls].map(whereIs).find(Boolean);
  const openTheMap = caller
    ? () => void openPlaceOfCaller(caller.call, caller.title, caller.place)
    : undefined;
  return (
    <div
      className={styles.banner}
      style={{ background: PttControlStyle.alarm }}
      data-compact={compact || undefined}
      data-testid="ptt-emergency"
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the map is the button */}
      <div className={styles.words} onClick={onEnd ? undefined : openTheMap}>
        {/* Not the place: it would be read out over their voice at each step they take. */}
        <p className={styles.who} role="alert">
          {who}
        </p>
        {!compact && <p>{t('ptt.keepTheChannelClear')}</p>}
        {caller && (
          <p>{calls.length > 1 ? caller.inWords : <bdi dir="ltr">{placeInWords(caller.place)}</bdi>}</p>
        )}
        {onEnd && (
          <Button kind="outlined" className={styles.end} onClick={onEnd}>
            {t('sos.end')}
          </Button>
        )}
      </div>
      {/* In the place of the symbol: a taller banner would reach under the talk button. */}
      {caller ? (
        <PlaceMapCard place={caller.place} label="Map" width={80} height={84} onTap={openTheMap} />
      ) : (
        !compact && <SosIcon aria-hidden="true" />
      )}
    </div>
  );
}

function whereIs(call: SosModel) {
  const { latitude, longitude } = call;
  if (latitude === null || longitude === null) return null;
  const title = callerOf(call).name || t('ptt.someone');
  const place = { latitude, longitude };
  return { call, title, place, inWords: t('sos.theirPlace', { name: title, place: placeInWords(place) }) };
}
