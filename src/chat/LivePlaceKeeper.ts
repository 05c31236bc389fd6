import { BehaviorSubject, interval } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { ServerClock } from '../account/requests/ServerClock.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { Counter } from '../Counter.ts';
import { PositionFix } from '../host/PositionFix.ts';
import { readInt, readList, readObject, readText } from '../host/readers.ts';
import { readPosition } from '../host/readPosition.ts';
import { timeUntil } from '../host/timeUntil.ts';
import type { ChatMessage } from '../messages/ChatMessage.ts';
import { type ConversationId, keyOf, readConversationId } from '../messages/ConversationId.ts';
import { pause } from '../network/pause.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { ChatCache } from './ChatCache.ts';
import { type ChatResult, isPassingFailure, valueOrNull } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { SecondTries } from './SecondTries.ts';
import { storedJson } from './storedJson.ts';

interface Share {
  readonly conversationKey: string;
  /** Under which it was sent. All its tries have the same, and come to one message. */
  readonly clientKey: string;
  /** In milliseconds. */
  readonly since: number;
  readonly until: number;
  /** The person wants nobody there to follow them any more. The server has yet to take that. */
  isOver: boolean;
}

const reportedEvery = 10_000;
const minute = 60_000;

/** By the id of their message, and those without one. */
interface Shares {
  readonly named: Map<number, Share>;
  readonly unnamed: Map<Share, ConversationId>;
}

const keyFor = (scopeId: string) => CustomerAccountScope.scopedKey('chat_live_places', scopeId);

/**
 * Reports the device's position for each live place that was shared from it, whichever screen is open and also after a
 * reload. Colleagues trust a place that is shared, so only the person or the server ends that.
 */
export class LivePlaceKeeper {
  static readonly of = perVisit((visit) => new LivePlaceKeeper(visit));

  /** Counts up when a share has begun or ended. */
  readonly changes = new Counter();
  /** The app may not read the position, so that nothing is sent. */
  readonly isRefused = new BehaviorSubject(false);
  private readonly visit: AccountVisit;
  private readonly service: CustomerChatService;
  /** By the id of their message. */
  private readonly shares: Map<number, Share>;
  /** Those that are being sent, and that the server took, or may have taken, without naming their message. */
  private readonly unnamed: Map<Share, ConversationId>;
  /** Those of them that the server may have, and that nobody has looked for yet. */
  private readonly lost: Set<Share>;
  /** Those of them whose page was killed before their answer came. */
  private readonly cutOff: ReadonlySet<Share>;
  /** The last place that went out for each, or is on its way. */
  private readonly told = new WeakMap<Share, PositionFix>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.service = new CustomerChatService(visit);
    // It goes on with what was shared when the app was last left.
    const { named, unnamed } = readShares(visit.scopeId);
    this.shares = named;
    this.unnamed = unnamed;
    this.lost = new Set(unnamed.keys());
    this.cutOff = new Set(unnamed.keys());
    visit.add(interval(reportedEvery).subscribe(() => this.lookAfterThem()));
    visit.add(ChatCache.of(visit).deletions.subscribe((id) => this.endedByItself(id)));
    void this.report();
  }

  /** Whoever signs out is followed by nobody, also where the page was killed before it could say so. */
  static async forget(scopeId: string): Promise<void> {
    if (!prefs().hasKey(keyFor(scopeId))) return;
    const shares = readShares(scopeId);
    for (const share of [...shares.named.values(), ...shares.unnamed.keys()]) share.isOver = true;
    await writeShares(scopeId, shares);
  }

  /** Also where the server has yet to name its message. */
  get isSharing(): boolean {
    return this.running.length > 0 || this.mayRunUnnamed();
  }

  /** The message of each share that runs, and until when. */
  get running(): { messageId: number; until: number }[] {
    return [...this.shares].flatMap(([messageId, { until, isOver }]) =>
      isOver ? [] : [{ messageId, until }],
    );
  }

  /** A conversation shows the person's shares from all their devices. One that it doesn't list goes on. */
  follow(conversation: ConversationId, messages: readonly ChatMessage[]): void {
    for (const { id, mine, deleted, liveLocation } of messages) {
      if (deleted) this.endedByItself(id);
      if (deleted || !mine || !liveLocation) continue;
      if (!liveLocation.sharing) this.hasEnded(id);
      else if (!this.shares.has(id)) this.name(id, keyOf(conversation), liveLocation.secondsLeft);
    }
  }

  /** The person shares on this device. Whoever is blocked before the server has answered doesn't follow them either. */
  begin(conversation: ConversationId, forSeconds: number, clientKey: string): Share {
    // They have just been found.
    this.isRefused.next(false);
    const isIt = (one: Share) => one.clientKey === clientKey;
    // An earlier try whose answer was lost has been found since.
    const running = [...this.shares.values()].find((one) => isIt(one) && !one.isOver);
    if (running) return running;
    // Whoever shares it again wants it to go on.
    for (const one of this.unnamed.keys()) one.isOver &&= !isIt(one);
    const share: Share = {
      conversationKey: keyOf(conversation),
      clientKey,
      since: Date.now(),
      until: Date.now() + forSeconds * 1000,
      isOver: false,
    };
    this.unnamed.set(share, conversation);
    this.save();
    return share;
  }

  /** `messageId` is 0 where the server named none or its answer was lost, and null where it took none. */
  sent(share: Share, messageId: number | null): void {
    if (messageId === 0) this.lost.add(share);
    // The conversation may have listed it meanwhile.
    else if (this.unnamed.delete(share)) this.nowKnown(messageId, share);
  }

  /** For good, there or everywhere: the server is told until it takes that, also when the account comes back. */
  async end(conversation?: ConversationId): Promise<ChatResult> {
    // It can be told of those only once they are found.
    const maySomeGoOn = this.mayRunUnnamed(conversation);
    const shares = [...this.unnamed.keys(), ...this.shares.values()].filter(
      (share) => !share.isOver && isIn(share, conversation),
    );
    for (const share of shares) {
      share.isOver = true;
      if (!this.unnamed.has(share)) this.nextIsANewOne(share);
    }
    if (shares.length > 0) this.save();
    const result = await this.stopAll(conversation);
    return maySomeGoOn ? { kind: 'offline' } : result;
  }

  /** Ends them for everybody. One that can't be stopped keeps none of the others going. */
  async stop(messageIds: readonly number[]): Promise<ChatResult> {
    const results = await Promise.all(messageIds.map((messageId) => this.stopOne(messageId)));
    const failed = results.filter(({ kind }) => kind !== 'ok');
    return failed.find(isPassingFailure) ?? failed[0] ?? { kind: 'ok', value: undefined };
  }

  /** All of the account, or those in one conversation. */
  stopAll(conversation?: ConversationId): Promise<ChatResult> {
    const shares = [...this.shares].filter(([, share]) => isIn(share, conversation));
    return this.stop(shares.map(([messageId]) => messageId));
  }

  private mayRunUnnamed(conversation?: ConversationId): boolean {
    return [...this.unnamed.keys()].some(
      (share) => !share.isOver && isIn(share, conversation) && timeUntil(share.until) > 0,
    );
  }

  /** An unnamed one is known by where it is, and when it ends. */
  private name(messageId: number, conversationKey: string, secondsLeft: number): void {
    const share = [...this.unnamed.keys()].find(
      (one) =>
        one.conversationKey === conversationKey &&
        Math.abs(timeUntil(one.until) - secondsLeft * 1000) < minute,
    );
    if (share) this.nowKnown(messageId, share);
  }

  private nowKnown(messageId: number | null, share: Share): void {
    if (messageId !== null) {
      this.shares.set(messageId, share);
      for (const one of this.unnamed.keys()) if (one.clientKey === share.clientKey) this.unnamed.delete(one);
    }
    this.save();
  }

  private async stopOne(messageId: number): Promise<ChatResult> {
    const result = await this.service.stopSharing(messageId);
    if (result.kind === 'ok') this.hasEnded(messageId);
    return result;
  }

  private hasEnded(messageId: number): void {
    const share = this.shares.get(messageId);
    if (!share) return;
    this.shares.delete(messageId);
    this.save();
    this.nextIsANewOne(share);
  }

  /** And no second try of this one, which nobody can follow any more. */
  private nextIsANewOne({ clientKey }: Share): void {
    SecondTries.of(this.visit).forget(clientKey);
  }

  private save(): void {
    this.changes.countUp();
    if (!this.visit.isOver)
      void writeShares(this.visit.scopeId, { named: this.shares, unnamed: this.unnamed });
  }

  private tellWhatIsOver(): void {
    for (const [messageId, { until, isOver }] of this.shares) {
      if (isOver && timeUntil(until) <= 0) this.hasEnded(messageId);
      else if (isOver) void this.stopOne(messageId);
    }
  }

  /** They may have left the conversation, which would list it. */
  private async lookFor(share: Share): Promise<void> {
    const conversation = this.unnamed.get(share);
    this.lost.delete(share);
    if (!conversation) return;
    const result = await this.service.history(conversation, { peek: true });
    if (result.kind === 'ok') {
      this.follow(conversation, result.value);
      if (this.cutOff.has(share) && this.unnamed.delete(share)) this.isMissing(share, result.value[0]);
      return;
    }
    // The right to read may come back, and until then nobody can follow them. That is no matter of seconds.
    if (result.kind === 'refused') await pause(minute, this.visit.signal);
    if (timeUntil(share.until) > 0) this.lost.add(share);
  }

  /**
   * The latest messages, which begin with `oldest`, don't have it. It stays stored until they have read that: this page may
   * be killed, too.
   */
  private isMissing(share: Share, oldest: ChatMessage | undefined): void {
    if (share.isOver || this.visit.isOver) return void this.save();
    this.changes.countUp();
    const mayLieFurtherBack = oldest?.at && ServerClock.here(oldest.at).getTime() > share.since;
    const news = { isKnown: () => false, wasSeen: () => this.save() };
    AppNotifications.instance.warning(
      t(mayLieFurtherBack ? 'chat.livePlacesMayGoOn' : 'chat.livePlaceNeverArrived'),
      { news },
    );
  }

  /** A search for the position that takes long doesn't hold back the next. */
  private lookAfterThem(): void {
    this.tellWhatIsOver();
    for (const share of this.lost) void this.lookFor(share);
    void this.report();
  }

  private async report(): Promise<void> {
    if (this.running.length === 0) return;
    const { fix, why } = await readPosition({ accuracy: 'high' });
    this.isRefused.next(why === 'refused');
    for (const [messageId, share] of this.shares) {
      if (share.isOver) continue;
      void this.goesOn(messageId, share, fix).then((goesOn) => {
        // Far from any network, the position is not searched for all day.
        if (!(goesOn ?? timeUntil(share.until) > 0)) this.endedByItself(messageId);
      });
    }
  }

  /** What the server says; null where it doesn't. A refusal may be over in a minute, with the right or the team back. */
  private async goesOn(messageId: number, share: Share, fix: PositionFix | null): Promise<boolean | null> {
    // Its people read how old a place is. One from before, told again, would pass for a new one.
    if (!fix || fix === this.told.get(share) || !PositionFix.isNew(fix)) return null;
    this.told.set(share, fix);
    const result = await this.service.stillSharing(messageId, fix.latitude, fix.longitude);
    // It may stay the best that is known, and is told again while it is new.
    if (result.kind !== 'ok' && this.told.get(share) === fix) this.told.delete(share);
    return valueOrNull(result);
  }

  /** Its owner counts on being followed. They may have ended it meanwhile. */
  private endedByItself(messageId: number): void {
    const isNews = this.running.some((one) => one.messageId === messageId);
    this.hasEnded(messageId);
    if (!isNews || this.visit.isOver) return;
    AppNotifications.instance.info(
      t(this.running.length > 0 ? 'chat.livePlaceEnded' : 'chat.livePlacesEnded'),
    );
  }
}

const isIn = ({ conversationKey }: Share, conversation?: ConversationId): boolean =>
  !conversation || conversationKey === keyOf(conversation);

function readShares(scopeId: string): Shares {
  const { unnamed, ...named } = readObject(storedJson(keyFor(scopeId))) ?? {};
  return {
    named: new Map(
      Object.entries(named).flatMap(([messageId, value]) => {
        const share = readShare(value);
        return share ? [[Number(messageId), share]] : [];
      }),
    ),
    unnamed: new Map(
      readList(unnamed).flatMap((value) => {
        const [share, conversation] = [readShare(value), readConversationId(readObject(value)?.conversation)];
        return share && conversation && timeUntil(share.until) > 0 ? [[share, conversation]] : [];
      }),
    ),
  };
}

function readShare(value: unknown): Share | null {
  const json = readObject(value);
  const conversationKey = readText(json?.conversationKey);
  const [since, until] = [readInt(json?.since) ?? 0, readInt(json?.until) ?? 0];
  if (!conversationKey) return null;
  // Earlier versions stored none.
  const clientKey = readText(json?.clientKey) ?? crypto.randomUUID();
  return { conversationKey, clientKey, since, until, isOver: json?.isOver === true };
}

function writeShares(scopeId: string, { named, unnamed }: Shares): Promise<void> {
  const unnamedOnes = [...unnamed].map(([share, conversation]) => ({ ...share, conversation }));
  const json = JSON.stringify({ ...Object.fromEntries(named), unnamed: unnamedOnes });
  return prefs().setStringValue(keyFor(scopeId), json);
}
