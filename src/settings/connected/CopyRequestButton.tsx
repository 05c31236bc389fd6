/*
 * Puts a ready message to the branch's manager on the clipboard and says so for a while. The area
 * picks the texts and the test ids, so one button serves both connected apps and external modules.
 * A successful copy stores its time, which switches icon, label and hint until a timer clears it.
 */
import { useEffect, useState } from 'react';
import CheckIcon from '~icons/material-symbols/check-rounded';
import CopyIcon from '~icons/material-symbols/content-copy-outline-rounded';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { withoutDirectionControls } from '../../ui/texts/withoutDirectionControls.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import styles from './connected.module.css';

/**
 * In milliseconds, as setTimeout takes it.
 */
const saysCopiedFor = 4000;

const testIds = { connectedApps: 'connected-apps', externalModules: 'external-module' };

/** Copies a message that asks the branch's manager for the app or module of this name. */
export function CopyRequestButton({
  area,
  name,
}: {
  area: 'connectedApps' | 'externalModules';
  name: string;
}) {
  // A time instead of a flag: a second copy stores a new value, so the effect runs again and the
  // four seconds start over.
  const [copiedAt, setCopiedAt] = useState<number | null>(null);
  useEffect(() => {
    if (copiedAt === null) return;
    const timer = setTimeout(() => setCopiedAt(null), saysCopiedFor);
    // Stops the old timer before a newer copy starts its own, and when the button goes away.
    return () => clearTimeout(timer);
  }, [copiedAt]);

  const copy = async () => {
    const code = prefs().getStringValue('active_customer_panel_code')?.trim();
    // Without a code the message simply leaves out the part about the branch.
    const branch = code ? t(`${area}.messageBranch`, { code }) : '';
    try {
      // The code in it will be copied on, into a field that takes nothing else.
      const message = withoutDirectionControls(t(`${area}.message`, { name, branch }));
      // Browsers may refuse this, or have no clipboard on a page without a secure context. Both
      // end in the catch, and the button does not claim a copy.
      await navigator.clipboard.writeText(message);
      setCopiedAt(Date.now());
    } catch {
      AppNotifications.instance.error('That could not be copied.');
    }
  };
  const isCopied = copiedAt !== null;
  return (
    <div className={styles.copy}>
      <Button
        wide
        icon={isCopied ? <CheckIcon /> : <CopyIcon />}
        data-testid={`${testIds[area]}-copy`}
        onClick={copy}
      >
        {t(`${area}.${isCopied ? 'copied' : 'copy'}`)}
      </Button>
      <div role="status">
        {isCopied && <CardNote testId={`${testIds[area]}-copied-hint`}>{t(`${area}.copiedHint`)}</CardNote>}
      </div>
    </div>
  );
}
