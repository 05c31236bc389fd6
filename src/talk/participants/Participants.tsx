/*
 * Frames the list of participants as a page with a header and a way back; the list fetches its own
 * people from the shared bloc, so nothing is passed down and no state is kept here.
 */
import { AppSectionHeader } from '../../ui/elements/AppSectionHeader.tsx';
import { PageContentWidth } from '../../ui/layout/AdaptiveConstrainedContent.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../../ui/theme/PageBackground.tsx';
import styles from './Participants.module.css';
import { ParticipantsList } from './ParticipantsList.tsx';

/** Who is on the channel, as a page of its own. */
export function Participants() {
  return (
    <PageBackground>
      <AppSectionHeader title={t('ptt.participants')} onBack={Pages.back} />
      <main className={styles.page}>
        <PageContentWidth>
          <ParticipantsList />
        </PageContentWidth>
      </main>
    </PageBackground>
  );
}
