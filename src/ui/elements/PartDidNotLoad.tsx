import NoConnectionIcon from '~icons/material-symbols/cloud-off-rounded';
import { t } from '../texts/PttLocalizations.ts';
import { CenteredNote } from './CenteredNote.tsx';

/** In place of a part of the signed-in app whose code is late. It comes by itself once it can be fetched. */
export function PartDidNotLoad() {
  return <CenteredNote icon={NoConnectionIcon} body={t('home.tabFailed')} />;
}
