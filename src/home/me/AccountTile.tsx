/*
 * Draws one saved account as a list item: initial, name, email and where it connects to. The
 * active account is plain text with a check mark, while another one is a button that switches to
 * it, with a second button beside it for removal. What a tap does is left to the callbacks of the
 * parent.
 */
import ActiveIcon from '~icons/material-symbols/check-circle-rounded';
import RemoveIcon from '~icons/material-symbols/close-rounded';
import type { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { Initial } from '../../ui/elements/Initial.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './AccountsSection.module.css';

interface AccountTileProps {
  account: AccountProfileEntity;
  serverLabel: string;
  active: boolean;
  onTap: () => void;
  onRemove: () => void;
}

/** The account in force is only shown: it is left by signing out. */
export function AccountTile({ account, serverLabel, active, onTap, onRemove }: AccountTileProps) {
  const name = account.displayName.trim();
  // The email gets a line of its own unless it is empty or equals the name, which would show the
  // same words twice.
  const email = account.loginEmail?.trim();
  const who = (
    <>
      <Initial name={name} size={40} />
      <span className={styles.words}>
        <span className={styles.name}>{name}</span>
        {email && email !== name && <span>{email}</span>}
        <span>{connectionLabel(account, serverLabel)}</span>
      </span>
    </>
  );
  // Returning here leaves the active account without either button, so onTap and onRemove are not
  // used for it.
  if (active) {
    return (
      <li className={styles.account} aria-current="true">
        <div className={styles.who}>{who}</div>
        <ActiveIcon className={styles.active} aria-hidden="true" />
      </li>
    );
  }
  return (
    <li className={styles.account}>
      <button type="button" className={styles.who} onClick={onTap}>
        {who}
      </button>
      <IconButton
        label={`${t('me.accounts.removeTitle')}: ${name}`}
        icon={<RemoveIcon />}
        onClick={onRemove}
      />
    </li>
  );
}

/** What was typed to get there, with the server where that alone doesn't name it. */
function connectionLabel({ connectionCode, host }: AccountProfileEntity, serverLabel: string): string {
  // Trimming comes first, or a leading space would keep the anchored pattern from matching.
  const code = connectionCode?.trim().replace(/^https:\/\//, '');
  // A host saved with the account wins over the label worked out by the parent; a blank one counts
  // as none.
  const server = host?.trim() || serverLabel;
  if (!code) return server;
  // With server "north", the code "acme" gives "acme · north", while "north/acme" already names it
  // and stays as it is.
  return code.includes(server) ? code : `${code} · ${server}`;
}
