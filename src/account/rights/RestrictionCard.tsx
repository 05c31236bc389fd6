/*
 * Draws one restriction twice: as a single hidden text for screen readers, and as a visible block
 * that they skip. Both take the same label, reason and time line. The time left is worked out from
 * the time passed in, so it moves on when the caller renders the card again.
 */
import Block from '~icons/material-symbols/block';
import Report from '~icons/material-symbols/report-rounded';
import Warning from '~icons/material-symbols/warning-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { ActiveRestriction } from './ActiveRestriction.ts';
import styles from './RestrictionCard.module.css';
import { restrictionTimeLine } from './restrictionTimeLine.ts';

interface RestrictionCardProps {
  restriction: ActiveRestriction;
  /**
   * In milliseconds, as it is subtracted from the time of the end.
   */
  now: number;
}

/** Tells people what is closed to them, why and until when, and what goes on as usual. */
export function RestrictionCard({ restriction, now }: RestrictionCardProps) {
  const { level, label, reason } = restriction;
  // Any level but orange and red, such as account, gets the block sign.
  const Icon = level === 'orange' ? Warning : level === 'red' ? Report : Block;
  const timeLine = restrictionTimeLine(restriction, now);
  const cannot = ActiveRestriction.plainRestrictions(restriction);
  // Blank parts drop out, so a reason of one space leaves the label alone, with no stray full
  // stop.
  const spoken = [label, reason].filter((text) => text.trim()).join('. ');

  return (
    <section className={styles.card} data-level={level}>
      {/* One text for the ear. The time goes on without being announced each minute. */}
      <p className="visually-hidden" role="status">
        {spoken}
        {timeLine && <span aria-live="off">{`. ${timeLine}`}</span>}
      </p>
      <div className={styles.seen} aria-hidden="true">
        <p className={styles.label}>
          <Icon />
          {label}
        </p>
        {reason.trim() && <p className={styles.reason}>{reason}</p>}
        {timeLine && <p>{timeLine}</p>}
      </div>
      {cannot.length > 0 && (
        <>
          <p>{t('restriction.cannot', { what: cannot.join(', ') })}</p>
          <p>{t('restriction.restWorks')}</p>
        </>
      )}
    </section>
  );
}
