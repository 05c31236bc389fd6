/*
 * Names the server in use and offers the way to the address view. An empty name leaves the address
 * alone on the line, so it is not shown twice.
 */
import ServerIcon from '~icons/material-symbols/apartment-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './ServerLine.module.css';
import type { SignInFlow } from './SignInFlow.ts';

/** Where the person is signing in, and the way to another place. */
export function ServerLine({ flow }: { flow: SignInFlow }) {
  const server = useValue(flow.server);
  const { busy } = useValue(flow.state);
  // Null until a remembered or a proven server is there; then nothing is drawn, not even the
  // button.
  if (!server) return null;
  return (
    <div className={styles.line}>
      <ServerIcon aria-hidden="true" />
      <div className={styles.words}>
        <p className={styles.name}>{server.name || server.address}</p>
        {server.name && <p className={styles.address}>{server.address}</p>}
      </div>
      <Button kind="text" disabled={busy} onClick={() => flow.open('address')}>
        {t('address.change')}
      </Button>
    </div>
  );
}
