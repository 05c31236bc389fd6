import { useLocation, useNavigate } from 'react-router';
import { AppSectionHeader } from '../../ui/elements/AppSectionHeader.tsx';
import { PageContentWidth } from '../../ui/layout/AdaptiveConstrainedContent.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../../ui/theme/PageBackground.tsx';
import styles from './Participants.module.css';
import { ParticipantsList } from './ParticipantsList.tsx';

/** Who is on the channel, as a page of its own. */
export function Participants() {
  const navigate = useNavigate();
  const opensTheApp = useLocation().key === 'default';
  const close = () => (opensTheApp ? navigate('/ptt', { replace: true }) : navigate(-1));
  return (
    <PageBackground>
      <AppSectionHeader title={t('ptt.participants')} onBack={close} />
      <main className={styles.page}>
        <PageContentWidth>
          <ParticipantsList />
        </PageContentWidth>
      </main>
    </PageBackground>
  );
}
