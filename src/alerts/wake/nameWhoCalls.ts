import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import type { CallForHelp } from '../../notifications/CallForHelp.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';

/** Without a sound: a slow server names them when their SOS has been told in the app's own words. */
export async function nameWhoCalls(event: JsonObject): Promise<void> {
  const alert = event.kind === 'sos' ? AppAlert.tryParse(event) : null;
  if (!alert) return;
  const notices = SystemNotices.instance;
  const { wakeId, title, body } = alert;
  const isOutdated = (one: CallForHelp) => one.alert === wakeId && (one.title !== title || one.body !== body);
  await quietly(async () => {
    if ((await notices.shownCalls()).some(isOutdated))
      await notices.clearCalls((id) => id === wakeId, [alert]);
  });
}
