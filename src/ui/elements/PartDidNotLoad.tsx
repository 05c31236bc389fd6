import NoConnectionIcon from '~icons/material-symbols/cloud-off-rounded';
import { Button } from '../controls/Button.tsx';
import { reloadThePage } from '../reloadThePage.ts';
import { t } from '../texts/PttLocalizations.ts';
import { CenteredNote } from './CenteredNote.tsx';

/**
 * In place of a part of the signed-in app whose code is late. It comes by itself once it can be fetched. Where the server
 * has only a newer version's, the page must be loaded again.
 */
export function PartDidNotLoad() {
  return (
    <CenteredNote icon={NoConnectionIcon} body={t('home.tabFailed')}>
      <Button onClick={reloadThePage}>{t('action.tryAgain')}</Button>
    </CenteredNote>
  );
}
