/*
 * Lists the accounts that can be switched to, and offers to remove one or add another. The list is
 * loaded once after mounting and again after each removal, while the active account is read from
 * the preferences at each render. Switching and removing are left to the callbacks; this section
 * only asks for confirmation before a removal.
 */
import { useCallback, useEffect, useState } from 'react';
import ActiveIcon from '~icons/material-symbols/check-circle-rounded';
import RemoveIcon from '~icons/material-symbols/close-rounded';
import AddIcon from '~icons/material-symbols/person-add-rounded';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AccountProfileEntity } from '../account/saved/AccountProfileEntity.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Button } from '../ui/controls/Button.tsx';
import { IconButton } from '../ui/controls/IconButton.tsx';
import { askQuestion } from '../ui/elements/askQuestion.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import styles from './AccountsSection.module.css';
import { accountsWithASession } from './accountActions.ts';

interface AccountsSectionProps {
  onSwitch: (account: AccountProfileEntity) => void;
  onAdd: () => void;
  onRemove: (account: AccountProfileEntity) => Promise<void>;
}

/** The accounts of this device that still have a session; a single one needs no list. */
export function AccountsSection({ onSwitch, onAdd, onRemove }: AccountsSectionProps) {
  // Null means not loaded yet, and then nothing is drawn, not even the button for adding.
  const [accounts, setAccounts] = useState<AccountProfileEntity[] | null>(null);
  // The empty dependency list keeps `load` the same function, so the effect below runs on mounting
  // and not after each render. `void` drops the promise, since an effect may return nothing but a
  // cleanup function.
  const load = useCallback(() => void accountsWithASession(prefs()).then(setAccounts), []);
  useEffect(load, [load]);
  if (!accounts) return null;

  const activeId = CustomerAccountScope.activeAccountId(prefs());
  // The list is read again only after `onRemove` has finished; read earlier, it could still hold
  // the removed account. A person who declines changes nothing.
  const remove = async (account: AccountProfileEntity) => {
    if (!(await confirmRemoval(account))) return;
    await onRemove(account);
    load();
  };

  return (
    <section className={styles.section} aria-label={t('me.accounts')}>
      {accounts.length > 1 && (
        <>
          <h2 className={styles.heading}>{t('me.accounts')}</h2>
          <ul className={styles.accounts}>
            {accounts.map((account) => {
              // A click on the active account does nothing. For the others `aria-current` becomes
              // undefined, which leaves the attribute out.
              const active = account.id === activeId;
              return (
                <li key={account.id} className={styles.account}>
                  <button
                    type="button"
                    className={styles.choose}
                    aria-current={active || undefined}
                    onClick={() => !active && onSwitch(account)}
                  >
                    <span className={styles.name}>{account.displayName}</span>
                    <span className={styles.host}>{hostOf(account.serverId)}</span>
                  </button>
                  {active && <ActiveIcon className={styles.active} aria-hidden="true" />}
                  <IconButton
                    label={`${t('me.accounts.removeTitle')}: ${account.displayName}`}
                    icon={<RemoveIcon />}
                    onClick={() => remove(account)}
                  />
                </li>
              );
            })}
          </ul>
        </>
      )}
      <Button kind="outlined" wide icon={<AddIcon />} onClick={onAdd}>
        {t('me.accounts.add')}
      </Button>
    </section>
  );
}

/**
 * Gives the host with any port that the address names. `URL.parse` returns null for an address it
 * can't read instead of throwing; then, or where the address has no host, the server's name is
 * shown. An account whose server is no longer listed shows the bare server id.
 */
function hostOf(serverId: string): string {
  const server = getIt
    .get('ServerProfileLocalDataSource')
    .getAllServers()
    .find(({ id }) => id === serverId);
  return server ? URL.parse(server.baseUrl)?.host || server.name : serverId;
}

const confirmRemoval = ({ displayName }: AccountProfileEntity): Promise<boolean> =>
  askQuestion({
    title: t('me.accounts.removeTitle'),
    body: t('me.accounts.removeBody', { name: displayName }),
    no: { label: t('action.cancel') },
    yes: { label: t('action.remove'), danger: true },
  });
