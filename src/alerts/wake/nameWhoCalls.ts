import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { isCallForHelp } from '../../messages/alerts/alertKinds.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';

/** Without a sound: a slow server names them when their SOS has been told in the app's own words. */
export async function nameWhoCalls(event: JsonObject): Promise<void> {
  const alert = isCallForHelp(event) ? AppAlert.tryParse(event) : null;
  if (!alert) return;
  const { wakeId, title, body } = alert;
  await quietly(() =>
    SystemNotices.instance.clearCalls(
      (id, shown) => id === wakeId && (shown.title !== title || shown.body !== body),
      [alert],
    ),
  );
}
