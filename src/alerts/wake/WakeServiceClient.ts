import { firstValueFrom, timer } from 'rxjs';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { askTheServer } from '../../account/requests/askTheServer.ts';
import { readObject } from '../../host/readers.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { isCallForHelp } from '../../messages/alerts/alertKinds.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { InFlight } from '../../network/InFlight.ts';
import { bodyOfSuccess } from '../../network/ServerAnswer.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AnsweredOnce } from './AnsweredOnce.ts';
import { nameWhoCalls } from './nameWhoCalls.ts';
import { TakenBack } from './TakenBack.ts';
import { wakeIdOf } from './wakeIdOf.ts';

const mostPages = 1000;
const timeout = 12_000;
/** Until a server that has had too many requests is asked on. */
const asksOnAfter = 30_000;

const catchingUp = new InFlight<number>();
/** A phone in a pocket asks anew every few seconds: side by side, lists of thousands would never come to their end. */
const listing = new InFlight<void>();

/** Claims events and tells of them. */
type Take = (events: readonly JsonObject[]) => Promise<void>;

interface Listed {
  readonly events: JsonObject[];
  readonly upTo: number;
  readonly isWhole: boolean;
}

function isEmergency(event: JsonObject): boolean {
  const alert = AppAlert.tryParse(event);
  return alert !== null && AppAlert.isEmergency(alert);
}

export interface RaisesAlerts {
  readonly somebodyIsLooking: boolean;
  raise(alert: AppAlert): Promise<void>;
}

/** The server's list of everything that this device should be told of. A push only says that it has grown. */
export class WakeServiceClient {
  readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  get answered(): AnsweredOnce {
    return new AnsweredOnce(this.store);
  }

  /**
   * Raises each unanswered event and, for somebody who looks, what they have yet to see. Gives the number of alerts. A
   * call that comes meanwhile shares the run. It doesn't wait until all are shown: what a push tells of is asked for then.
   */
  catchUp(centre: RaisesAlerts): Promise<number> {
    return catchingUp.share(CustomerAccountScope.databaseScopeId(this.store), async () => {
      const { answered } = this;
      let count = 0;
      const raise = (event: JsonObject, more: Partial<AppAlert> = {}) => {
        const alert = TakenBack.applies(event) ? null : AppAlert.tryParse(event);
        if (!alert) return;
        count += 1;
        void centre.raise({ ...alert, ...more });
      };
      const { upTo } = await this.unanswered(async (events) => {
        const areOurs = await Promise.all(events.map((one) => answered.claim(wakeIdOf(one), one.kind)));
        for (const [at, event] of events.entries()) {
          if (areOurs[at]) raise(event);
          else void nameWhoCalls(event);
        }
      });
      // Whatever waits to be seen was offered to be read aloud as it came.
      const isOffered = { speakRequested: false };
      if (centre.somebodyIsLooking) for (const event of await this.takeWhatWaits()) raise(event, isOffered);
      await answered.moveTo(upTo);
      return count;
    });
  }

  /**
   * Hands over all that is newer than the device's place, as far as the server can be asked: the emergencies of each page
   * as it comes, and the rest after them. To a device that is new here, all that is listed is old, but for an SOS.
   */
  async unanswered(take: Take): Promise<{ events: JsonObject[]; upTo: number }> {
    await this.answered.readFresh();
    const { answered } = this;
    const isNew = !answered.hasAPlace;
    const comesFirst = isNew ? isCallForHelp : isEmergency;
    // Whoever comes while it is listed has nothing to take.
    let listed: Listed = { events: [], upTo: 0, isWhole: false };
    await listing.share(CustomerAccountScope.databaseScopeId(this.store), async () => {
      listed = await this.listSince(answered.place, (page) => take(page.filter(comesFirst)));
    });
    const { events, upTo, isWhole } = listed;
    const first = events.filter(comesFirst);
    if (isNew) {
      if (isWhole) await answered.startAt(upTo);
      return { events: first, upTo };
    }
    await take(events.filter((event) => !first.includes(event)));
    // So many others may have come after them that the record has lost them, and a push would tell of them again.
    await answered.remember(first.map(wakeIdOf));
    return { events, upTo };
  }

  /** Null when the server could not be asked. Without a `kind`, it is any call for help. */
  async stillHolds(wakeId: number, kind?: string): Promise<boolean | null> {
    const events = wakeId >= 1 ? await this.ask(wakeId - 1) : null;
    const isMeant = (event: JsonObject) => (kind ? event.kind === kind : isCallForHelp(event));
    return events?.some((event) => wakeIdOf(event) === wakeId && isMeant(event)) ?? null;
  }

  async markSeen(wakeIds: Iterable<number>): Promise<void> {
    const wake_ids = [...wakeIds];
    if (wake_ids.length === 0) return;
    await askTheServer('/wake/seen', { store: this.store, token: 'bearer', body: { wake_ids } });
  }

  /** What the person has yet to see, and the server still lists. From now on it counts as seen. */
  private async takeWhatWaits(): Promise<JsonObject[]> {
    const { answered } = this;
    const waiting = answered.yetToSee;
    if (waiting.length === 0) return [];
    const { events, upTo, isWhole } = await this.listSince(Math.min(...waiting) - 1);
    await answered.wasSeen(waiting.filter((id) => isWhole || id <= upTo));
    return answered.isInForce ? events.filter((event) => waiting.includes(wakeIdOf(event))) : [];
  }

  /** The list comes in pages: it asks on until one brings nothing new, or the server can't be asked. */
  private async listSince(since: number, take?: Take): Promise<Listed> {
    const events: JsonObject[] = [];
    let upTo = since;
    for (let page = 0; page < mostPages; page++) {
      // Whoever has no place yet would begin anew, and never come to the end.
      const more = await this.ask(upTo, since === 0 && upTo > 0);
      if (!more) return { events, upTo, isWhole: false };
      events.push(...more);
      await take?.(more);
      const highest = Math.max(upTo, ...more.map(wakeIdOf));
      if (highest === upTo) break;
      upTo = highest;
    }
    return { events, upTo, isWhole: true };
  }

  private async ask(since: number, isPatient = false): Promise<JsonObject[] | null> {
    const { store, answered } = this;
    const answer = await askTheServer('/wake/pending', { store, method: 'GET', query: { since }, timeout });
    // The limit of a proxy may answer with a page.
    const isPutOff = answer.kind === 'busy' || (answer.kind === 'offline' && answer.why === 'notTheServer');
    if (isPatient && isPutOff) {
      await firstValueFrom(timer(asksOnAfter));
      return answered.isInForce ? this.ask(since) : null;
    }
    const events = readObject(bodyOfSuccess(answer)?.data)?.events;
    return Array.isArray(events) ? events.map(readObject).filter((event) => event !== null) : null;
  }
}
