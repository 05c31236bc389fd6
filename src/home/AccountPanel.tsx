/*
 * Lays out the account part of the home screen and passes each choice on to its owner. It keeps no
 * state: switching, adding and signing out first call `onDone` and then the matching callback.
 * Removing goes straight through, because the person stays where they are.
 */
import type { AccountProfileEntity } from '../account/saved/AccountProfileEntity.ts';
import { Button } from '../ui/controls/Button.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import styles from './AccountPanel.module.css';
import { AccountsSection } from './AccountsSection.tsx';

export interface AccountPanelProps {
  name: string;
  server: string | undefined;
  onSwitch: (account: AccountProfileEntity) => Promise<void>;
  onAdd: () => void;
  onRemove: (account: AccountProfileEntity) => Promise<void>;
  onSignOut: () => Promise<void>;
  /** Called before anything that leads elsewhere. */
  onDone?: () => void;
}

/** Who is signed in, on which server, their other accounts, and the way out. */
export function AccountPanel(props: AccountPanelProps) {
  const { name, server, onSwitch, onAdd, onRemove, onSignOut, onDone = () => {} } = props;
  return (
    <section className={styles.panel} aria-label={t('me.account')}>
      <div>
        <h2 className={styles.name}>{name}</h2>
        <p className={styles.server}>{server}</p>
      </div>
      <AccountsSection
        onSwitch={(account) => {
          // `onDone` comes first and the switch isn't awaited, so whatever `onDone` does need not
          // wait for the switch to finish.
          onDone();
          void onSwitch(account);
        }}
        onAdd={() => {
          onDone();
          onAdd();
        }}
        onRemove={onRemove}
      />
      <Button
        kind="text"
        wide
        onClick={() => {
          // The same order as for a switch: `onDone` has run before signing out begins.
          onDone();
          void onSignOut();
        }}
      >
        {t('ptt.logOut')}
      </Button>
    </section>
  );
}
