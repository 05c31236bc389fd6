import { quietly } from '../../network/quietly.ts';
import { StoredItems } from '../../speech/queue/StoredItems.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { speechOfThisCopy } from './speechOfThisCopy.ts';

/** Reads what the app or another page queued and did not get to. Never fails. */
export async function sayWhatWasLeftBehind(store: SharedPrefsStorageService): Promise<void> {
  await quietly(async () => {
    if (new StoredItems(store).read().length > 0) speechOfThisCopy(store).pickUpWhatWasLeft();
  });
}
