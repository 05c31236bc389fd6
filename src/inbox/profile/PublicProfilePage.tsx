/*
 * Shows one person's public card, either in a dialog frame or as a whole page with the same body.
 * The page makes a PublicProfile for the user id; Body listens to its state, starts a load when it
 * mounts, and draws a spinner, a note or the card. A tap on block goes back to that PublicProfile,
 * whose next state redraws the body.
 */
import { useEffect, useMemo } from 'react';
import Close from '~icons/material-symbols/close-rounded';
import PersonOff from '~icons/material-symbols/person-off-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { AppSectionHeader } from '../../ui/elements/AppSectionHeader.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { AdaptiveConstrainedContent } from '../../ui/layout/AdaptiveConstrainedContent.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../../ui/theme/PageBackground.tsx';
import { useValue } from '../../ui/useValue.ts';
import { ProfileActions, type WaysToReach } from './ProfileActions.tsx';
import { ProfileFacts } from './ProfileFacts.tsx';
import { ProfileSummary } from './ProfileSummary.tsx';
import { PublicProfile } from './PublicProfile.ts';
import styles from './PublicProfilePage.module.css';

interface PublicProfilePageProps {
  userId: number;
  ways: WaysToReach;
  asDialog: boolean;
  close: () => void;
}

export function PublicProfilePage({ userId, asDialog, close, ways }: PublicProfilePageProps) {
  // It stays that of the account which opened it.
  const profile = useMemo(() => {
    // The value is read once instead of through useValue, so a change of account does not rebuild
    // the profile. Without a visit there is no profile, and the frame stands with an empty body.
    const visit = AccountVisit.current.value;
    return visit && new PublicProfile(visit, userId);
  }, [userId]);
  const body = profile && <Body profile={profile} ways={ways} close={close} />;

  if (asDialog) {
    return (
      <div className={styles.dialog}>
        <header className={styles.header}>
          <IconButton label={t('me.close.confirm')} icon={<Close />} onClick={() => close()} />
          <ModalTitle className={styles.title}>{t('profile.title')}</ModalTitle>
        </header>
        <div className={styles.body}>{body}</div>
      </div>
    );
  }
  return (
    <PageBackground>
      <AppSectionHeader title={t('profile.title')} onBack={() => close()} />
      <main className={styles.body}>{body}</main>
    </PageBackground>
  );
}

function Body({ profile, ways, close }: { profile: PublicProfile; ways: WaysToReach; close: () => void }) {
  const { card, loading, busy } = useValue(profile.state);
  // A cached card is drawn at once and refreshed by this load. void also keeps the promise from
  // being returned to React, which expects a cleanup function or nothing.
  useEffect(() => void profile.load(), [profile]);

  // Asked before the card: at the first load the card is null too, and the other order would call
  // the person unavailable while the answer is on its way. Later loads never set loading to true
  // again, so a shown card does not give way to the spinner.
  if (loading) {
    return (
      <div className={styles.loading} role="status" aria-label={t('profile.loading')}>
        <Spinner size={36} />
      </div>
    );
  }
  if (!card) {
    return (
      <CenteredNote icon={PersonOff} title={t('profile.unavailable')} body={t('profile.unavailableWhy')} />
    );
  }
  return (
    <AdaptiveConstrainedContent maxWidth={620}>
      <div className={styles.profile}>
        <ProfileSummary card={card} />
        <ProfileActions
          {...ways}
          card={card}
          busy={busy}
          close={close}
          onToggleBlock={() => void profile.toggleBlock()}
        />
        <ProfileFacts card={card} />
      </div>
    </AdaptiveConstrainedContent>
  );
}
