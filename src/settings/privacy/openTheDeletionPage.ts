/*
 * Takes the person to the web page where an account is deleted, after a question if the account
 * comes from a workplace. Nothing is deleted by this code itself.
 */
import { buildSettings } from '../../network/buildSettings.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { openTheLink } from '../../ui/openTheLink.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** An account is deleted on the maker's web page. `system` is the workplace's that it comes from, if any. */
export async function openTheDeletionPage(system: string): Promise<void> {
  // An empty system skips the question. Otherwise anything but a yes ends here.
  if (system && !(await confirmGoingOn(system))) return;
  // Kept without the scheme, because the error message shows this address to the person.
  const place = `${buildSettings.makerHost}/account-deletion`;
  await openTheLink(`https://${place}/`, () =>
    AppNotifications.instance.error(t('privacy.deleteNotOpened', { place })),
  );
}

function confirmGoingOn(system: string): Promise<boolean> {
  return askQuestion({
    title: t('account.deleteWorkplaceTitle'),
    body: t('account.deleteWorkplace', { system }),
    no: { label: t('action.cancel'), key: 'delete-account-stay' },
    yes: { label: t('account.deleteGoOn'), key: 'delete-account-go' },
  });
}
