import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { storedAccounts } from '../../account/saved/storedAccounts.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { isCallForHelp } from '../../messages/alerts/alertKinds.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import type { SharedPrefsStorageService as Store } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import type { PhoneWakeMessage } from './PhoneWakeMessage.ts';

const keys = {
  cursor: 'wake_cursor',
  floor: 'wake_floor',
  answered: 'wake_answered',
  calls: 'wake_answered_calls',
  owner: 'wake_cursor_owner',
  leftToToasts: 'wake_left_to_toasts',
  yetToSee: 'wake_yet_to_see',
} as const;
/** Each call may silence another account's SOS of the same number, and is only kept for a push that comes late. */
const most = { answered: 300, calls: 50 } as const;
/** Nobody reads more cards on their return. Beyond them, only emergencies are kept. */
const mostNewsToSee = 100;
/** The others are for what people write. */
const mostWorkAlertsToSee = 50;

/** What each running copy has claimed, by the account's scope id. A copy has one store. */
const claims = new WeakMap<Store, Map<string, Set<number>>>();

/** It reads what is stored and writes at once, before it waits for anything. */
type Change = () => Promise<void>;

/** What each running copy does in its next turn. */
const turns = new WeakMap<Store, { changes: [AnsweredOnce, Change][]; done: Promise<void> }>();

/**
 * Which wake events this device has answered. The app, the push handler and the call watch may run side by side and
 * share nothing but the store: through this record each event is shown by one of them. It is one account's at a time.
 */
export class AnsweredOnce {
  private readonly store: Store;
  /** Made anew for each use, for the account that is in force then. Once that has gone, it writes nothing. */
  private readonly scopeId: string;

  constructor(store: Store) {
    this.store = store;
    this.scopeId = CustomerAccountScope.databaseScopeId(store);
  }

  get isInForce(): boolean {
    return CustomerAccountScope.databaseScopeId(this.store) === this.scopeId;
  }

  get hasAPlace(): boolean {
    return this.store.hasKey(keys.cursor) && !this.isAnothers;
  }

  /** How far the list was fetched: the server is asked for what is newer than this. */
  get place(): number {
    return this.hasAPlace ? this.store.getIntValue(keys.cursor) : 0;
  }

  /** What was answered though no notification showed it and nobody looked: its card comes when they do. */
  get yetToSee(): readonly number[] {
    return this.isAnothers ? [] : this.store.getStringListValue(keys.yetToSee).map(Number);
  }

  readFresh(): Promise<void> {
    return this.store.reload();
  }

  wasAnswered(wakeId: number): boolean {
    return wakeId >= 1 && (this.claimedHere.has(wakeId) || this.isRecorded(wakeId));
  }

  /**
   * A push names no account. Where there are several, an SOS may be another's, whose server counts for itself: only an SOS
   * of this very number answers it.
   */
  wasPushAnswered({ wakeId, kind }: PhoneWakeMessage): boolean {
    if (!isCallForHelp({ kind }) || !storedAccounts.areSeveral(this.store)) return this.wasAnswered(wakeId);
    return !this.isAnothers && this.store.getStringListValue(keys.calls).includes(String(wakeId));
  }

  /** True for the one caller who may show the event. A store that fails holds no event back. */
  async claim(wakeId: number, kind: unknown): Promise<boolean> {
    if (wakeId < 1) return true;
    if (this.claimedHere.has(wakeId)) return false;
    this.claimedHere.add(wakeId);
    let isGranted = true;
    await this.change(async () => {
      isGranted = !this.isRecorded(wakeId);
      if (isGranted)
        await Promise.all([this.write([wakeId]), isCallForHelp({ kind }) && this.write([wakeId], 'calls')]);
    });
    return isGranted && this.isInForce;
  }

  async remember(wakeIds: Iterable<number>): Promise<void> {
    const ids = [...wakeIds].filter((id) => id >= 1);
    for (const id of ids) this.claimedHere.add(id);
    if (ids.length > 0) await this.change(() => this.write(ids));
  }

  /** Takes a fresh place. Everything up to there counts as answered. */
  startAt(wakeId: number): Promise<void> {
    const { store } = this;
    return this.change(async () => {
      // Another copy was quicker.
      if (this.hasAPlace) return;
      await Promise.all([store.setIntValue(keys.cursor, wakeId), store.setIntValue(keys.floor, wakeId)]);
    });
  }

  /** Forward only, past what was listed. */
  moveTo(wakeId: number): Promise<void> {
    return this.change(async () => {
      if (this.hasAPlace && this.place < wakeId) await this.store.setIntValue(keys.cursor, wakeId);
    });
  }

  /** For a claim that came to nothing: the next catch-up may take the event. */
  giveBack(wakeId: number): Promise<void> {
    this.claimedHere.delete(wakeId);
    return this.change(async () => {
      const writing = [keys.answered, keys.calls].map((key) => {
        const others = this.store.getStringListValue(key).filter((id) => id !== String(wakeId));
        return this.store.setStringList(key, others);
      });
      await Promise.all(writing);
    });
  }

  /** What the app on screen has claimed and not told yet. */
  leaveToToasts(alerts: readonly AppAlert[]): Promise<void> {
    const ids = alerts.map(({ wakeId }) => parseInteger(wakeId.trim()) ?? 0).filter((id) => id >= 1);
    return this.change(() => this.store.setStringList(keys.leftToToasts, ids.map(String)));
  }

  /** For whoever answers in the place of an app that was killed before its toasts had their time. */
  async giveBackWhatNoToastTold(): Promise<void> {
    await this.readFresh();
    const left = this.isAnothers ? [] : this.store.getStringListValue(keys.leftToToasts).map(Number);
    if (left.length === 0) return;
    for (const id of left) await this.giveBack(id);
    // To a device without a place, all that is listed would be news from then on.
    if (this.hasAPlace) await this.putBack(Math.min(this.place, ...left.map((id) => id - 1)));
    await this.leaveToToasts([]);
  }

  async leaveToSee(alert: AppAlert): Promise<void> {
    const id = parseInteger(alert.wakeId.trim()) ?? 0;
    // Whatever was written on their own channel is found there once they look.
    const isElsewhere = alert.scope === 'channel' && alert.channelId !== joinedChannelId(this.store);
    if (id < 1 || !(isElsewhere || AppAlert.hasACard(alert))) return;
    const most = AppAlert.isInNoChat(alert) ? mostWorkAlertsToSee : mostNewsToSee;
    await this.change(async () => {
      const { yetToSee } = this;
      if (yetToSee.includes(id) || (yetToSee.length >= most && !AppAlert.isEmergency(alert))) return;
      await this.store.setStringList(keys.yetToSee, [...yetToSee, id].map(String));
    });
  }

  wasSeen(wakeIds: readonly number[]): Promise<void> {
    return this.change(() => {
      const others = this.yetToSee.filter((id) => !wakeIds.includes(id));
      return this.store.setStringList(keys.yetToSee, others.map(String));
    });
  }

  putBack(wakeId: number): Promise<void> {
    return this.change(() => this.store.setIntValue(keys.cursor, Math.max(0, wakeId)));
  }

  async forget(): Promise<void> {
    claims.delete(this.store);
    await this.store.removeKeys(Object.values(keys));
  }

  private get isAnothers(): boolean {
    return (this.store.getStringValue(keys.owner) || this.scopeId) !== this.scopeId;
  }

  private get claimedHere(): Set<number> {
    const byScope = claims.get(this.store) ?? new Map<string, Set<number>>();
    const claimed = byScope.get(this.scopeId) ?? new Set();
    claims.set(this.store, byScope.set(this.scopeId, claimed));
    return claimed;
  }

  private isRecorded(wakeId: number): boolean {
    if (this.isAnothers) return false;
    const answered = this.store.getStringListValue(keys.answered);
    return (
      wakeId <= this.store.getIntValue(keys.floor) || answered.some((one) => parseInteger(one) === wakeId)
    );
  }

  private write(wakeIds: number[], list: keyof typeof most = 'answered'): Promise<void> {
    const ids = wakeIds.map(String);
    const others = this.store.getStringListValue(keys[list]).filter((id) => !ids.includes(id));
    return this.store.setStringList(keys[list], [...others, ...ids].slice(-most[list]));
  }

  /**
   * One copy at a time, on what the others have written. Whatever comes while the copy waits for its turn is done in the
   * same one: where messages pour in, a slow phone has no time to read and write the store for each.
   */
  private change(work: Change): Promise<void> {
    const waiting = turns.get(this.store);
    if (waiting) {
      waiting.changes.push([this, work]);
      return waiting.done;
    }
    const changes: [AnsweredOnce, Change][] = [[this, work]];
    const done = withLock('answered_once', async () => {
      await this.readFresh();
      turns.delete(this.store);
      const wanted = changes.filter(([{ isInForce }]) => isInForce);
      await wanted[0]?.[0].adopt();
      await Promise.all(wanted.map(([, change]) => change()));
    }).catch(() => void turns.delete(this.store));
    turns.set(this.store, { changes, done });
    return done;
  }

  /** Another account's numbers mean nothing here. */
  private async adopt(): Promise<void> {
    const { store, scopeId } = this;
    if (store.getStringValue(keys.owner) === scopeId) return;
    const dropped = this.isAnothers ? Object.values(keys).filter((key) => key !== keys.owner) : [];
    await Promise.all([store.removeKeys(dropped), store.setStringValue(keys.owner, scopeId)]);
  }
}
