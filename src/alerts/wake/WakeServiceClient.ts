import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { askTheServer } from '../../account/requests/askTheServer.ts';
import { bodyOfSuccess } from '../../account/requests/ServerAnswer.ts';
import { readObject } from '../../host/readers.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { InFlight } from '../../network/InFlight.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AnsweredOnce } from './AnsweredOnce.ts';
import { TakenBack } from './TakenBack.ts';
import { wakeIdOf } from './wakeIdOf.ts';

const mostPages = 40;
const timeout = 12_000;

const catchingUp = new InFlight<number>();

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
   * Hands each unanswered event to `raise`, which says whether the person was told, and gives their number. A call that
   * comes meanwhile shares the run.
   */
  catchUp(raise: (alert: AppAlert) => Promise<boolean>): Promise<number> {
    return catchingUp.share(CustomerAccountScope.databaseScopeId(this.store), async () => {
      const { answered } = this;
      const events = await this.unanswered();
      const raising: Promise<number | null>[] = [];
      for (const event of events) {
        if (!(await answered.claim(wakeIdOf(event))) || TakenBack.applies(event)) continue;
        const alert = AppAlert.tryParse(event);
        if (!alert) continue;
        raising.push(raise(alert).then((isTold) => (isTold ? null : wakeIdOf(event))));
      }
      const untold = (await Promise.all(raising)).filter((id) => id !== null);
      if (events.length > 0) await answered.moveTo(Math.max(...events.map(wakeIdOf)), untold);
      return raising.length;
    });
  }

  /** What is newer than the device's place; nothing when the server can't be asked. Each is still to be claimed. */
  async unanswered(): Promise<JsonObject[]> {
    await this.answered.readFresh();
    const { answered } = this;
    return answered.hasAPlace ? ((await this.ask(answered.place)) ?? []) : this.startFromNow(answered);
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
    const listed: JsonObject[] = [];
    let since = 0;
    for (let page = 0; page < mostPages; page++) {
      const events = await this.ask(since);
      if (!events) return [];
      listed.push(...events);
      const highest = Math.max(since, ...events.map(wakeIdOf));
      if (highest === since) break;
      since = highest;
    }
    const calls = listed.filter(({ kind }) => kind === 'sos');
    const floor = Math.min(since, ...calls.map(wakeIdOf).flatMap((id) => (id >= 1 ? id - 1 : [])));
    const passedOver = listed.filter(({ kind }) => kind !== 'sos').map(wakeIdOf);
    await answered.startAt(since, floor);
    await answered.remember(passedOver.filter((id) => id > floor));
    return calls;
  }

  private async ask(since: number): Promise<JsonObject[] | null> {
    const { store } = this;
    const answer = await askTheServer('/wake/pending', { store, method: 'GET', query: { since }, timeout });
    const events = readObject(bodyOfSuccess(answer)?.data)?.events;
    return Array.isArray(events) ? events.map(readObject).filter((event) => event !== null) : null;
  }
}
