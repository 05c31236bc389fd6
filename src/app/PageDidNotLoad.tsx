import NoConnectionIcon from '~icons/material-symbols/cloud-off-rounded';
import { GatePage } from '../entry/GatePage.tsx';
import { Button } from '../ui/controls/Button.tsx';
import { reloadThePage } from '../ui/reloadThePage.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

/** In place of a page whose script didn't come: there is no connection, or the server has a newer version. */
export function PageDidNotLoad() {
  return (
    <GatePage
      icon={NoConnectionIcon}
      title={t('entry.didNotLoad')}
      actions={
        <Button big wide onClick={reloadThePage}>
          {t('action.tryAgain')}
        </Button>
      }
    >
      <p role="alert">{t('entry.checkConnection')}</p>
    </GatePage>
  );
}
