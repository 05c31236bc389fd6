import { firstValueFrom, race, skip } from 'rxjs';
import { Counter } from '../../Counter.ts';
import { InFlight } from '../../network/InFlight.ts';
import { pause } from '../../network/pause.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { CustomerProfileService } from './CustomerProfileService.ts';

type Store = SharedPrefsStorageService;

/** Whether the person takes whispers, and calls while they are on a channel. */
const choices = ['whisper', 'calls_on_channel'] as const;

type Choice = (typeof choices)[number];

const triesAgainAfter = 5_000;
const longestPause = 60_000;

const telling = new InFlight<boolean>();
/** The choices that the server was told in vain so far. */
const untold = new Set<string>();

/** When somebody chose on this device, or the server took it: what was asked before may know nothing of it. */
let lastChoiceAt = Number.NEGATIVE_INFINITY;

const own = (store: Store, key: PlainKey): PlainKey =>
  CustomerAccountScope.scopedKey(key, CustomerAccountScope.databaseScopeId(store));

/** As far as this device has heard. Until then, what was chosen here came from there. */
const isOnOnTheServer = (store: Store, choice: Choice): boolean =>
  store.getBoolValue(own(store, `${choice}_on_server`), AccountChoices.isOn(store, choice));

/**
 * What the server keeps for the account. So its news counts on each of the person's devices, but for a choice that it has
 * yet to take.
 */
export const AccountChoices = {
  /** Counts each change, be it made here or on another device. */
  changes: new Counter(),

  isOn: (store: Store, choice: Choice): boolean => store.getBoolValue(own(store, choice), true),

  /** It may be out of reach, or something before it lets nothing through. */
  waitsForTheServer: (store: Store, choice: Choice): boolean => untold.has(own(store, choice)),

  /**
   * It holds here at once, and the server is told until it has said yes or no: after a lost answer, nobody knows what it
   * holds. False when it says no.
   */
  async choose(store: Store, choice: Choice, isOn: boolean): Promise<boolean> {
    lastChoiceAt = performance.now();
    await Promise.all([
      store.setBoolValue(own(store, `${choice}_on_server`), isOnOnTheServer(store, choice)),
      store.setBoolValue(own(store, `${choice}_to_tell`), true),
      change(store, own(store, choice), isOn),
    ]);
    return tellTheServer(store, choice);
  },

  /** What the server answered to a question of then. Null where it tells nothing of it. */
  heard(store: Store, told: Readonly<Record<Choice, boolean | null>>, askedAt: number): void {
    if (askedAt < lastChoiceAt) return;
    for (const choice of choices) {
      const isOn = told[choice] ?? isOnOnTheServer(store, choice);
      const isNews = isOn !== isOnOnTheServer(store, choice);
      if (isNews) void store.setBoolValue(own(store, `${choice}_on_server`), isOn);
      if (store.getBoolValue(own(store, `${choice}_to_tell`))) void tellTheServer(store, choice);
      else if (isNews) void change(store, own(store, choice), isOn);
    }
  },

  /** With what was chosen before this page began, and the server has yet to take. */
  goOn(store: Store): void {
    for (const choice of choices)
      if (store.getBoolValue(own(store, `${choice}_to_tell`))) void tellTheServer(store, choice);
  },
};

function change(store: Store, key: PlainKey, isOn: boolean): Promise<void> {
  const writing = store.setBoolValue(key, isOn);
  AccountChoices.changes.countUp();
  return writing;
}

const tellTheServer = (store: Store, choice: Choice): Promise<boolean> =>
  telling.share(own(store, choice), () => tellUntilDecided(store, choice));

/** Always what was chosen last. Once its account has left, it is told when they come back. */
async function tellUntilDecided(store: Store, choice: Choice): Promise<boolean> {
  const visit = AccountVisit.current.value;
  const [key, toTell] = [own(store, choice), own(store, `${choice}_to_tell`)];
  const onServer = own(store, `${choice}_on_server`);
  for (let wait = triesAgainAfter; ; wait = Math.min(1.5 * wait, longestPause)) {
    const isOn = store.getBoolValue(key, true);
    const wasTaken = await new CustomerProfileService(store).setChoice(choice, isOn);
    if (untold.has(key) !== (wasTaken === null)) {
      if (wasTaken === null) untold.add(key);
      else untold.delete(key);
      AccountChoices.changes.countUp();
    }
    // Whoever chooses anew, be it during the try, wants it told now.
    if (wasTaken === null && store.getBoolValue(key, true) === isOn)
      await firstValueFrom(race(AccountChoices.changes.pipe(skip(1)), pause(wait, visit?.signal)));
    if (wasTaken) await store.setBoolValue(onServer, isOn);
    if (wasTaken !== null && store.getBoolValue(key, true) === isOn) {
      lastChoiceAt = performance.now();
      await store.removeKey(toTell);
      // Whispers are closed on the channel, too. But only the server turns calls away.
      const goesBack = !wasTaken && choice === 'calls_on_channel';
      if (goesBack) await change(store, key, store.getBoolValue(onServer, true));
      return wasTaken;
    }
    if (visit?.isOver) return true;
  }
}
