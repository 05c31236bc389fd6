import { Counter } from '../../Counter.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { inTurn } from '../../storage/withLock.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { CustomerProfileService } from './CustomerProfileService.ts';

type Store = SharedPrefsStorageService;

/** Whether the person takes whispers, and calls while they are on a channel. */
const choices = ['whisper', 'calls_on_channel'] as const;

type Choice = (typeof choices)[number];

/** When somebody chose on this device, or the server took it: what was asked before may know nothing of it. */
let lastChoiceAt = Number.NEGATIVE_INFINITY;

const own = (store: Store, key: PlainKey): PlainKey =>
  CustomerAccountScope.scopedKey(key, CustomerAccountScope.databaseScopeId(store));

/**
 * What the server keeps for the account. So what it tells counts on each of the person's devices, but for a choice that
 * it has yet to take.
 */
export const AccountChoices = {
  /** Counts what came from another device. */
  changes: new Counter(),

  keyOf: (store: Store, choice: Choice): PlainKey => own(store, choice),

  isOn: (store: Store, choice: Choice): boolean => store.getBoolValue(own(store, choice), true),

  /** For the account that it was made for, which may have left since. */
  keep(store: Store, key: PlainKey, isOn: boolean): Promise<void> {
    lastChoiceAt = performance.now();
    return store.setBoolValue(key, isOn);
  },

  /** The channel is told too, so it holds at once. The server is told until it has taken it. */
  async takeWhispers(store: Store, isOn: boolean): Promise<void> {
    const [key, toTell] = [own(store, 'whisper'), own(store, 'whisper_to_tell')];
    await Promise.all([AccountChoices.keep(store, key, isOn), store.setBoolValue(toTell, true)]);
    // One that is slow to arrive would undo the choice after it.
    await inTurn(toTell, async () => {
      if (key !== own(store, 'whisper') || !store.getBoolValue(toTell)) return;
      const chosen = store.getBoolValue(key, true);
      const wasTaken = await new CustomerProfileService(store).setAcceptsWhisper(chosen);
      if (!wasTaken || store.getBoolValue(key, true) !== chosen) return;
      lastChoiceAt = performance.now();
      await store.removeKey(toTell);
    });
  },

  /** What the server answered to a question of then. Null where it tells nothing of it. */
  heard(store: Store, told: Readonly<Record<Choice, boolean | null>>, askedAt: number): void {
    if (askedAt < lastChoiceAt) return;
    const isUntold = store.getBoolValue(own(store, 'whisper_to_tell'));
    if (isUntold) void AccountChoices.takeWhispers(store, AccountChoices.isOn(store, 'whisper'));
    for (const choice of choices) {
      const isOn = told[choice];
      if (isOn === null || (isUntold && choice === 'whisper')) continue;
      if (isOn === AccountChoices.isOn(store, choice)) continue;
      void store.setBoolValue(own(store, choice), isOn);
      AccountChoices.changes.countUp();
    }
  },
};
