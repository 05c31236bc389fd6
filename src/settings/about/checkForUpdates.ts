/*
 * Asks the update service on demand and turns its answer into one of three toasts: a newer
 * version, the newest already, or a service that could not be reached.
 */
import { AnUpdateOnOffer } from '../../reporting/updates/AnUpdateOnOffer.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

export const updateServiceIsAway = 'Could not reach the update service. Try again in a moment.';

/** Asks now, and tells what came of it to somebody who still waits. */
export async function checkForUpdates(isStillWanted: () => boolean): Promise<void> {
  const answer = await AnUpdateOnOffer.ask(true);
  // This has to come after the wait, because the page may be left during it.
  if (!isStillWanted()) return;
  const { needed, version, heardNow } = answer.fields;
  const toasts = AppNotifications.instance;
  if (needed && version) {
    // The toast points to the offer just when there is one: under the mustUpdate gate, or when it
    // is worth offering.
    const isThere = answer.gate === 'mustUpdate' || AnUpdateOnOffer.worthOffering;
    const where = isThere ? ' It is offered on your own page.' : '';
    toasts.info(`Version ${version} is out.${where}`);
  } else if (heardNow) toasts.success('This is the newest version.');
  else toasts.warning(updateServiceIsAway);
}
