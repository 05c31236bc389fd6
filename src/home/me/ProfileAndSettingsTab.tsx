/*
 * Puts the whole "me" tab together: the person's card, rows that lead to other pages, the other
 * accounts and signing out. It subscribes to the person's standing and to the guest state, so both
 * redraw the page when they change. Whether there is an account decides what is offered: a guest
 * can't edit the profile and sees no call history, accounts or sign-out. The work behind the
 * account buttons is in meActions.
 */
import { useEffect } from 'react';
import ReportsIcon from '~icons/material-symbols/fact-check-outline-rounded';
import FlagIcon from '~icons/material-symbols/flag-outline-rounded';
import HistoryIcon from '~icons/material-symbols/history-rounded';
import SignOutIcon from '~icons/material-symbols/logout-rounded';
import NoticesIcon from '~icons/material-symbols/notifications-rounded';
import SettingsIcon from '~icons/material-symbols/settings-outline-rounded';
import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { openCallHistory } from '../../calls/history/openCallHistory.tsx';
import { versionToRead } from '../../host/versionToRead.ts';
import { useHasUnreadNotices } from '../../notices/useHasUnreadNotices.ts';
import { ReachRows } from '../../settings/reach/ReachRows.tsx';
import { UpdateCard } from '../../settings/updates/UpdateCard.tsx';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { ZelkActionCard } from '../../ui/elements/ZelkActionCard.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { openMyReports } from '../../userReports/openMyReports.tsx';
import { writeAReport } from '../../userReports/writeAReport.tsx';
import { AccountsSection } from './AccountsSection.tsx';
import { meActions } from './meActions.tsx';
import { OwnCard } from './OwnCard.tsx';
import styles from './ProfileAndSettingsTab.module.css';

/** The "me" tab: who is signed in, what is theirs to look at and to set, their other accounts, and the way out. */
export function ProfileAndSettingsTab() {
  // One subscription serves both the card and the effect, so what is marked as seen is the
  // standing that was drawn.
  const standing = useValue(MyAccount.instance.standing);
  const isInFront = useIsInFront();
  // The tab stays mounted behind the others, so being rendered doesn't mean being looked at. The
  // standing is marked as seen when the tab is in front and the rank is above 0. The effect runs
  // again when a new standing arrives while the tab is open, and when somebody comes back to it.
  useEffect(() => {
    if (isInFront && standing.rank > 0) MyAccount.instance.markSeen(prefs());
  }, [isInFront, standing]);

  // Puts the news mark on the notices row; without unread notices the mark is undefined.
  const hasUnreadNotices = useHasUnreadNotices();
  // A guest has no account here, and the bar above leads them out.
  const hasAccount = useValue(GuestVisit.live) === null;
  // Settings, notices and both report rows stay outside the hasAccount checks, so guests reach
  // them too. The actions are handed over as bare functions, which works because none of them uses
  // "this".
  return (
    <div className={styles.page}>
      <OwnCard standing={standing} canEdit={hasAccount} />
      <div>
        <UpdateCard />
        <ZelkActionCard
          title={t('settings.title')}
          icon={SettingsIcon}
          chevron
          onTap={() => Pages.goTo('/settings')}
        />
        <ZelkActionCard
          title="Notices"
          icon={NoticesIcon}
          chevron
          mark={hasUnreadNotices ? t('home.news') : undefined}
          onTap={() => Pages.goTo('/notices')}
        />
        {hasAccount && (
          <ZelkActionCard title="Call history" icon={HistoryIcon} chevron onTap={openCallHistory} />
        )}
        <ReachRows />
        <ZelkActionCard title={t('me.report.title')} icon={FlagIcon} chevron onTap={() => writeAReport()} />
        <ZelkActionCard
          title={t('reports.title')}
          hint={t('me.reportsHint')}
          icon={ReportsIcon}
          chevron
          onTap={openMyReports}
        />
      </div>
      {hasAccount && (
        <>
          <AccountsSection onSwitch={meActions.switchTo} onAdd={meActions.add} onRemove={meActions.remove} />
          <Button kind="text" wide icon={<SignOutIcon aria-hidden="true" />} onClick={meActions.logout}>
            {t('ptt.logOut')}
          </Button>
        </>
      )}
      <p className={styles.version}>{`${t('app.title')} ${versionToRead}`}</p>
    </div>
  );
}
