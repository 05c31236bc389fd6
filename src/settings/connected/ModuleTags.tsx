/*
 * Draws two small labels for a module: its kind, and that it is not connected.
 */
import UnlinkedIcon from '~icons/material-symbols/link-off-rounded';
import type { ExternalModule } from '../../account/servers/ExternalModule.ts';
import { Pill } from '../../ui/settingsKit/Pill.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './connected.module.css';

/** What kind of module it is. The app connects to none of them. */
export function ModuleTags({ module, statusId }: { module: ExternalModule; statusId: string }) {
  // The second label is fixed and reads nothing from the module. The caller gives its test id,
  // since the list shows several at once.
  return (
    <div className={styles.tags}>
      <span className={styles.tag}>{t(module.kindKey)}</span>
      <Pill
        label={t('externalModules.notConnected')}
        icon={<UnlinkedIcon />}
        background="transparent"
        dense
        testId={statusId}
      />
    </div>
  );
}
