/*
 * Lists the accounts that can be switched to and offers to add another. The list is read from
 * storage when the tab comes to the front and again after a removal, then kept in state.
 * Switching, adding and removing are done by the callbacks; the question before a removal is asked
 * here.
 */
import { useCallback, useEffect, useState } from 'react';
import AddIcon from '~icons/material-symbols/person-add-rounded';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import type { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
import { ServerProfileLocalDataSource } from '../../account/servers/ServerProfileLocalDataSource.ts';
import { readUrl } from '../../host/readers.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { ZelkActionCard } from '../../ui/elements/ZelkActionCard.tsx';
import { openModals } from '../../ui/layout/modals.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { accountsWithASession } from '../accountActions.ts';
import styles from './AccountsSection.module.css';
import { AccountTile } from './AccountTile.tsx';

interface AccountsSectionProps {
  onSwitch: (account: AccountProfileEntity) => void;
  onAdd: () => void;
  onRemove: (account: AccountProfileEntity) => Promise<void>;
}

/** The accounts of this device that still have a session; a single one needs no list. */
export function AccountsSection({ onSwitch, onAdd, onRemove }: AccountsSectionProps) {
  // Null means not read yet, and nothing is drawn, not even the card for adding. A failed read
  // becomes an empty list, which leaves that card usable.
  const [accounts, setAccounts] = useState<AccountProfileEntity[] | null>(null);
  // The empty dependency list keeps this function the same between renders, so the effect below
  // runs again for a change of isInFront and not for each render.
  const load = useCallback(
    () => void accountsWithASession(prefs()).then(setAccounts, () => setAccounts([])),
    [],
  );
  // The tab stays mounted while the sign-in page adds one.
  const isInFront = useIsInFront();
  // While a modal is open the list carries data-covered for the stylesheet; undefined leaves the
  // attribute out.
  const isCovered = useValue(openModals).length > 0;
  useEffect(() => {
    if (isInFront) load();
  }, [isInFront, load]);
  if (!accounts) return null;

  // Read anew at each render. A scope is made of the account id and the server id, so equal ids on
  // two servers are not taken for the same account.
  const activeScope = CustomerAccountScope.activeScopeId(prefs());
  // The list is read again after onRemove has finished; an earlier read could still find the
  // account.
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
          <ul className={styles.accounts} data-covered={isCovered || undefined}>
            {accounts.map((account) => (
              <AccountTile
                key={`${account.serverId} ${account.id}`}
                account={account}
                serverLabel={hostOf(account.serverId)}
                active={CustomerAccountScope.scopeId(account.id, account.serverId) === activeScope}
                onTap={() => onSwitch(account)}
                onRemove={() => remove(account)}
              />
            ))}
          </ul>
        </>
      )}
      <ZelkActionCard title={t('me.accounts.add')} icon={AddIcon} onTap={onAdd} />
    </section>
  );
}

/**
 * Prefers the host in the server's base URL, then the server's name. A server that is no longer
 * saved is shown by its bare id, so the tile still has a label.
 */
function hostOf(serverId: string): string {
  const server = getIt
    .get(ServerProfileLocalDataSource)
    .getAllServers()
    .find(({ id }) => id === serverId);
  return server ? readUrl(server.baseUrl)?.host || server.name : serverId;
}

/**
 * The question names the account, since several tiles can look much alike.
 */
const confirmRemoval = ({ displayName }: AccountProfileEntity): Promise<boolean> =>
  askQuestion({
    title: t('me.accounts.removeTitle'),
    body: t('me.accounts.removeBody', { name: displayName }),
    no: { label: t('action.cancel') },
    yes: { label: t('action.remove'), danger: true },
  });
