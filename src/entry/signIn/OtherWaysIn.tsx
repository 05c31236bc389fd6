/*
 * Lists the ways in for somebody without a password, as rows that each open another form of the
 * flow. Which rows appear follows from what flow.ways says about the server, so the list can
 * change while it is on screen. The section itself signs nobody in.
 */
import type { ComponentType, SVGProps } from 'react';
import GuestIcon from '~icons/material-symbols/badge-rounded';
import GoOnIcon from '~icons/material-symbols/chevron-right-rounded';
import JoinIcon from '~icons/material-symbols/person-add-rounded';
import CodeIcon from '~icons/material-symbols/vpn-key-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { guestTitle, visitLength } from './guestTerms.ts';
import styles from './OtherWaysIn.module.css';
import type { SignInFlow } from './SignInFlow.ts';

/** For whoever has no password here: only the ways that this server has. Those that it must name first come last. */
export function OtherWaysIn({ flow }: { flow: SignInFlow }) {
  // Joining and passwordsFromWorkplace exclude each other: where passwords come from the
  // workplace, a plain line stands in place of the row. The rows for a code and for guests appear
  // only once the server has named them.
  const { activationCodes, passwordsFromWorkplace, guestDoor } = useValue(flow.ways);
  // While goBackTo is set, the guest row is left out even if the server takes guests. A door
  // without a free place keeps its row, which can still be pressed; only the caption changes.
  const { goBackTo } = useValue(flow.state);
  return (
    <section className={styles.ways} aria-label={t('guest.noAccount')}>
      <h2 className={styles.title}>{t('guest.noAccount')}</h2>
      {passwordsFromWorkplace ? (
        <p className={styles.fromWorkplace}>{t('join.fromWorkplace')}</p>
      ) : (
        <WayIn icon={JoinIcon} title={t('join.tab')} onPress={() => flow.open('join')} />
      )}
      {activationCodes && (
        <WayIn icon={CodeIcon} title={t('signIn.haveCode')} onPress={() => flow.open('activate')} />
      )}
      {guestDoor && !goBackTo && (
        <WayIn
          icon={GuestIcon}
          title={guestTitle(guestDoor)}
          caption={
            guestDoor.placeFree
              ? [t('guest.noAccountNeeded'), upTo(guestDoor.visitMinutes)].filter(Boolean).join(' · ')
              : t('guest.allTaken')
          }
          onPress={() => flow.open('guest')}
        />
      )}
    </section>
  );
}

interface WayInProps {
  icon: ComponentType<SVGProps<SVGSVGElement>>;
  title: string;
  caption?: string;
  onPress: () => void;
}

/**
 * The whole row is one button, with both icons hidden from screen readers, so its name is made of
 * the title and the caption.
 */
function WayIn({ icon: Icon, title, caption, onPress }: WayInProps) {
  return (
    <button type="button" className={styles.way} onClick={onPress}>
      <Icon aria-hidden="true" />
      <span className={styles.words}>
        <span className={styles.name}>{title}</span>
        {caption && <span className={styles.caption}>{caption}</span>}
      </span>
      <GoOnIcon className={styles.goOn} aria-hidden="true" />
    </button>
  );
}

/**
 * Only a length above 0 is put into words. For 0 or less, filter(Boolean) in the caption drops
 * this part, and no separator is left hanging after the first.
 */
const upTo = (minutes: number): string =>
  minutes > 0 ? t('guest.upTo', { length: visitLength(minutes) }) : '';
