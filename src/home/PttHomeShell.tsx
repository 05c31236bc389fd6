import '../ui/texts/homeTexts.ts';
import { useNavigate } from 'react-router';
import AccountIcon from '~icons/material-symbols/account-circle-outline';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import type { AccountProfileEntity } from '../account/saved/AccountProfileEntity.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { PttScreen } from '../talk/PttScreen.tsx';
import { IconButton } from '../ui/controls/IconButton.tsx';
import { AppSectionHeader } from '../ui/elements/AppSectionHeader.tsx';
import { confirmSignOut } from '../ui/elements/confirmSignOut.tsx';
import { runWhileHolding } from '../ui/elements/runWhileHolding.tsx';
import { showAdaptiveModal } from '../ui/layout/modals.ts';
import { useResponsive } from '../ui/layout/useResponsive.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../ui/theme/PageBackground.tsx';
import { AccountPanel, type AccountPanelProps } from './AccountPanel.tsx';
import {
  accountsWithASession,
  endGuestVisit,
  proofPageFor,
  signOut,
  switchToAccount,
} from './accountActions.ts';
import { GuestVisitBar } from './GuestVisitBar.tsx';
import styles from './PttHomeShell.module.css';

/** The signed-in person's page: the talk screen, and behind a button their accounts and the way out. */
export function PttHomeShell() {
  const navigate = useNavigate();
  const { isWatch } = useResponsive();
  const store = prefs();
  const name = store.getStringValue('display_name') || t('me.signOut.thisAccount');

  // The guard looks at whoever is signed in afterwards, and leads to the sign-in if nobody is.
  const afterwards = () => navigate('/ptt', { replace: true });

  const account: AccountPanelProps = {
    name,
    server: getIt.get('ServerProfileLocalDataSource').getActiveServer()?.name,
    async onSwitch(other: AccountProfileEntity) {
      const proofPage = proofPageFor(other);
      if (proofPage) return navigate(proofPage);
      await runWhileHolding(t('notice.switchingAccount'), () => switchToAccount(store, other));
      await afterwards();
    },
    onAdd: () => void navigate('/server_setup?add=1'),
    async onRemove({ id, serverId }: AccountProfileEntity) {
      await getIt.get('AccountRepository').deleteAccount(id, serverId);
      await afterwards();
    },
    async onSignOut() {
      const others = (await accountsWithASession(store)).length > 1;
      if (!(await confirmSignOut(name, others))) return;
      await runWhileHolding(t('me.signOut.holding'), () => signOut(store));
      await afterwards();
    },
  };
  const endVisit = async (byChoice: boolean) => {
    await endGuestVisit(store, { byChoice });
    await navigate('/server_setup', { replace: true });
  };
  const openAccount = () =>
    showAdaptiveModal((close) => <AccountPanel {...account} onDone={close} />, { maxWidth: 420 });

  // A guest has no account here, and the bar above leads them out.
  const hasAccount = !GuestVisit.isLive;
  return (
    <PageBackground>
      <GuestVisitBar onLeave={() => endVisit(true)} onExpired={() => endVisit(false)} />
      {!isWatch && (
        <AppSectionHeader
          title={name}
          trailing={
            hasAccount && (
              <IconButton
                label={t('me.account')}
                icon={<AccountIcon aria-hidden="true" />}
                onClick={openAccount}
              />
            )
          }
        />
      )}
      <main className={styles.pages}>
        <PttScreen />
        {/* There is no room for a header on a watch: the account is below. */}
        {isWatch && hasAccount && <AccountPanel {...account} />}
      </main>
    </PageBackground>
  );
}
