import { parseInteger } from '../../network/contractReaders.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import type { SharedPrefsStorageService as Store } from '../../storage/SharedPrefsStorageService.ts';
import { WakeServiceClient } from './WakeServiceClient.ts';

/** False without an answer. Of a call for help on their own channel, the channel tells. */
export async function sosIsOver(wakeId: string, store: Store): Promise<boolean> {
  const id = parseInteger(wakeId) ?? 0;
  return id > 0 && (await new WakeServiceClient(store).stillHolds(id)) === false;
}

/** No push tells of the end, so a notification of somebody's SOS stands only as long as this is asked again and again. */
export async function withdrawAnSosThatIsOver(store: Store): Promise<void> {
  const shown = await SystemNotices.instance.shownCalls();
  const isOver = await Promise.all(shown.map(({ alert }) => sosIsOver(alert, store)));
  const over = shown.filter((_one, at) => isOver[at]).map(({ alert }) => alert);
  await SystemNotices.instance.clearCalls((wakeId) => over.includes(wakeId));
}
