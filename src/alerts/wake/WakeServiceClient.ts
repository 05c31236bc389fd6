import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { askTheServer } from '../../account/requests/askTheServer.ts';
import { readObject } from '../../host/readers.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { InFlight } from '../../network/InFlight.ts';
import { bodyOfSuccess } from '../../network/ServerAnswer.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AnsweredOnce } from './AnsweredOnce.ts';
import { nameWhoCalls } from './nameWhoCalls.ts';
import { TakenBack } from './TakenBack.ts';
import { wakeIdOf } from './wakeIdOf.ts';

const mostPages = 40;
const timeout = 12_000;

const catchingUp = new InFlight<number>();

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
   * call that comes meanwhile shares the run.
   */
  catchUp(centre: RaisesAlerts): Promise<number> {
    return catchingUp.share(CustomerAccountScope.databaseScopeId(this.store), async () => {
      const { answered } = this;
      const raising: Promise<void>[] = [];
      const raise = (event: JsonObject) => {
        const alert = TakenBack.applies(event) ? null : AppAlert.tryParse(event);
        if (alert) raising.push(centre.raise(alert));
      };
      const events = await this.unanswered();
      for (const event of events) {
        if (await answered.claim(wakeIdOf(event), event.kind)) raise(event);
        else void nameWhoCalls(event);
      }
      if (centre.somebodyIsLooking) for (const event of await this.takeWhatWaits()) raise(event);
      await Promise.all(raising);
      if (events.length > 0) await answered.moveTo(Math.max(...events.map(wakeIdOf)));
      return raising.length;
    });
  }

  /** All that is newer than the device's place, as far as the server can be asked. Each is still to be claimed. */
  async unanswered(): Promise<JsonObject[]> {
    await this.answered.readFresh();
    const { answered } = this;
    return answered.hasAPlace ? (await this.listSince(answered.place)).events : this.startFromNow(answered);
  }

  /** Null when the server could not be asked. */
  async stillHolds(wakeId: number, kind: string): Promise<boolean | null> {
    const events = wakeId >= 1 ? await this.ask(wakeId - 1) : null;
    return events?.some((event) => wakeIdOf(event) === wakeId && event.kind === kind) ?? null;
  }

  async markSeen(wakeIds: Iterable<number>): Promise<void> {
    const wake_ids = [...wakeIds];
    if (wake_ids.length === 0) return;
    await askTheServer('/wake/seen', { store: this.store, token: 'bearer', body: { wake_ids } });
  }

  /** To a device that is new here, all that is listed is old, but for an SOS. */
  private async startFromNow(answered: AnsweredOnce): Promise<JsonObject[]> {
    const { events, upTo, isWhole } = await this.listSince(0);
    if (!isWhole) return [];
    const calls = events.filter(({ kind }) => kind === 'sos');
    const floor = Math.min(upTo, ...calls.map(wakeIdOf).flatMap((id) => (id >= 1 ? id - 1 : [])));
    const passedOver = events.filter(({ kind }) => kind !== 'sos').map(wakeIdOf);
    await answered.startAt(upTo, floor);
    await answered.remember(passedOver.filter((id) => id > floor));
    return calls;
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
  private async listSince(since: number): Promise<{ events: JsonObject[]; upTo: number; isWhole: boolean }> {
    const events: JsonObject[] = [];
    let upTo = since;
    for (let page = 0; page < mostPages; page++) {
      const more = await this.ask(upTo);
      if (!more) return { events, upTo, isWhole: false };
      events.push(...more);
      const highest = Math.max(upTo, ...more.map(wakeIdOf));
      if (highest === upTo) break;
      upTo = highest;
    }
    return { events, upTo, isWhole: true };
  }

  private async ask(since: number): Promise<JsonObject[] | null> {
    const { store } = this;
    const answer = await askTheServer('/wake/pending', { store, method: 'GET', query: { since }, timeout });
    const events = readObject(bodyOfSuccess(answer)?.data)?.events;
    return Array.isArray(events) ? events.map(readObject).filter((event) => event !== null) : null;
  }
}
