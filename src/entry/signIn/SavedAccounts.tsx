/*
 * Lists the saved logins as buttons that hand the chosen one to flow.pick(). An entry shows its
 * address only where that differs from the one in the form.
 */
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './SavedAccounts.module.css';
import type { SignInFlow } from './SignInFlow.ts';

/** One press signs in. The only one is not listed where it stands in the form already. */
export function SavedAccounts({ flow }: { flow: SignInFlow }) {
  // While the flow is busy, all the buttons are disabled, so that a second press cannot start
  // another sign-in. One name can be saved for several addresses, so the key of a row is made of
  // both.
  const { savedLogins, fields, busy } = useValue(flow.state);
  const [first, second] = savedLogins;
  // A single login for the address in the form gives no list, while a single one for another
  // address does. From two on, all are listed, including the one that the form already shows.
  if (!first || (!second && first.address === fields.address)) return null;
  return (
    <section className={styles.accounts} aria-label={t('signIn.savedAccounts')}>
      <h2 className={styles.title}>{t('signIn.savedAccounts')}</h2>
      <div className={styles.rows}>
        {savedLogins.map((login) => (
          <button
            key={`${login.address} ${login.username}`}
            type="button"
            className={styles.account}
            disabled={busy}
            onClick={() => flow.pick(login)}
          >
            <span className={styles.face} aria-hidden="true">
              {login.username.charAt(0).toUpperCase()}
            </span>
            <span className={styles.words}>
              <span className={styles.name}>{login.username}</span>
              {login.address !== fields.address && <span className={styles.address}>{login.address}</span>}
            </span>
          </button>
        ))}
      </div>
    </section>
  );
}
