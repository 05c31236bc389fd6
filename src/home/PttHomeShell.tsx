import '../ui/texts/homeTexts.ts';
import { useLocation, useNavigate } from 'react-router';
import type { AccountProfileEntity } from '../account/AccountProfileEntity.ts';
import { GuestVisit } from '../account/GuestVisit.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Button } from '../ui/controls/Button.tsx';
import { AppSectionHeader } from '../ui/elements/AppSectionHeader.tsx';
import { confirmSignOut } from '../ui/elements/confirmSignOut.tsx';
import { runWhileHolding } from '../ui/elements/runWhileHolding.tsx';
import { PageContentWidth } from '../ui/layout/AdaptiveConstrainedContent.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../ui/theme/PageBackground.tsx';
import { AccountsSection } from './AccountsSection.tsx';
import { accountsWithASession, endGuestVisit, signOut, switchToAccount } from './accountActions.ts';
import { ChannelsSection } from './ChannelsSection.tsx';
import { GuestVisitBar } from './GuestVisitBar.tsx';
import styles from './PttHomeShell.module.css';

/** The signed-in person's page: who they are, their other accounts, and the way out. */
export function PttHomeShell() {
  const navigate = useNavigate();
  const { key: visit } = useLocation();
  const store = prefs();
  const name = store.getStringValue('display_name') || t('me.signOut.thisAccount');
  const server = getIt.get('ServerProfileLocalDataSource').getActiveServer()?.name;

  // The page is drawn anew for whoever is signed in afterwards, or the guard leads to the sign-in.
  const afterwards = () => navigate('/ptt', { replace: true });

  const switchTo = async (account: AccountProfileEntity) => {
    await runWhileHolding(t('notice.switchingAccount'), () => switchToAccount(store, account));
    await afterwards();
  };

  const leave = async () => {
    const others = (await accountsWithASession(store)).length > 1;
    if (!(await confirmSignOut(name, others))) return;
    await runWhileHolding(t('me.signOut.holding'), () => signOut(store));
    await afterwards();
  };

  const remove = async ({ id, serverId }: AccountProfileEntity) => {
    await getIt.get('AccountRepository').deleteAccount(id, serverId);
    await afterwards();
  };

  const endVisit = async (byChoice: boolean) => {
    await endGuestVisit(store, { byChoice });
    await navigate('/server_setup', { replace: true });
  };

  return (
    <PageBackground>
      <GuestVisitBar onLeave={() => endVisit(true)} onExpired={() => endVisit(false)} />
      <AppSectionHeader title={server ?? t('app.title')} />
      <div className={styles.scroller}>
        <PageContentWidth>
          <main className={styles.page} key={visit}>
            <h1 className={styles.name}>{name}</h1>
            <ChannelsSection />
            {!GuestVisit.isLive && (
              <>
                <AccountsSection
                  onSwitch={switchTo}
                  onAdd={() => navigate('/server_setup?add=1')}
                  onRemove={remove}
                />
                <Button kind="text" wide onClick={leave}>
                  {t('ptt.logOut')}
                </Button>
              </>
            )}
          </main>
        </PageContentWidth>
      </div>
    </PageBackground>
  );
}
