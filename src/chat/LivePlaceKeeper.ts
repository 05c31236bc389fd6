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

/**
 * `sending`: no answer has come. `cutOff`: its page was killed before that. `lost`: the server may have it, and hasn't
 * named its message. `missed`: the conversation didn't list it either. `lookedFor`: it is being looked for, or may lie
 * further back than the list. Else the id of its message.
 */
type Progress = 'sending' | 'cutOff' | 'lost' | 'missed' | 'lookedFor' | number;

interface Share {
  /** How far it has come. */
  progress: Progress;
  /** Null for one that was stored with its message. */
  readonly conversation: ConversationId | null;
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
const stopped: ChatResult = { kind: 'ok', value: undefined };

const isNamed = (share: Share): share is Share & { progress: number } => typeof share.progress === 'number';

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
  /** Each try to send one is a share of its own, until the server has named the message of any. */
  private readonly shares: Set<Share>;
  /** The last place that went out for each, or is on its way. */
  private readonly told = new WeakMap<Share, PositionFix>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.service = new CustomerChatService(visit);
    // It goes on with what was shared when the app was last left.
    this.shares = readShares(visit.scopeId);
    visit.add(interval(reportedEvery).subscribe(() => this.lookAfterThem()));
    visit.add(ChatCache.of(visit).deletions.subscribe((id) => this.endedByItself(id)));
    void this.report();
  }

  /** Whoever signs out is followed by nobody, also where the page was killed before it could say so. */
  static async forget(scopeId: string): Promise<void> {
    if (!prefs().hasKey(keyFor(scopeId))) return;
    const shares = readShares(scopeId);
    for (const share of shares) share.isOver = true;
    await writeShares(scopeId, shares);
  }

  /** For all that colleagues know: also where the server has yet to name its message, or to take its end. */
  get isSharing(): boolean {
    return this.named.length > 0 || this.mayRunUnnamed();
  }

  /** The message of each share that runs, and until when. */
  get running(): { messageId: number; until: number }[] {
    const running = this.named.filter(({ isOver }) => !isOver);
    return running.map(({ progress: messageId, until }) => ({ messageId, until }));
  }

  private get named() {
    return [...this.shares].filter(isNamed);
  }

  private get unnamed(): Share[] {
    return [...this.shares].filter((share) => !isNamed(share));
  }

  /** A conversation shows the person's shares from all their devices. One that it doesn't list goes on. */
  follow(conversation: ConversationId, messages: readonly ChatMessage[]): void {
    for (const { id, mine, deleted, liveLocation } of messages) {
      if (deleted) this.endedByItself(id);
      if (deleted || !mine || !liveLocation) continue;
      if (!liveLocation.sharing) this.hasEnded(id);
      else if (!this.withId(id)) this.name(id, keyOf(conversation), liveLocation.secondsLeft);
    }
  }

  /** The person shares on this device. Whoever is blocked before the server has answered doesn't follow them either. */
  begin(conversation: ConversationId, forSeconds: number, clientKey: string): Share {
    // Their position was read just now.
    this.isRefused.next(false);
    const isIt = (one: Share) => one.clientKey === clientKey;
    // An earlier try whose answer was lost has been found since.
    const running = this.named.find((one) => isIt(one) && !one.isOver);
    if (running) return running;
    // Whoever shares it again wants it to go on.
    for (const one of this.unnamed) one.isOver &&= !isIt(one);
    const share: Share = {
      progress: 'sending',
      conversation,
      conversationKey: keyOf(conversation),
      clientKey,
      since: Date.now(),
      until: Date.now() + forSeconds * 1000,
      isOver: false,
    };
    this.shares.add(share);
    this.save();
    return share;
  }

  /** `messageId` is 0 where the server named none or its answer was lost, and null where it took none. */
  sent(share: Share, messageId: number | null): void {
    // The conversation may have listed it meanwhile.
    if (isNamed(share) || !this.shares.has(share)) return;
    if (messageId === 0) share.progress = 'lost';
    else if (messageId === null) this.drop(share);
    else this.nowKnown(messageId, share);
  }

  /** For good, there or everywhere: the server is told until it takes that, also when the account comes back. */
  async end(conversation?: ConversationId): Promise<ChatResult> {
    // Shares without a known message can be ended only once that is found.
    const maySomeGoOn = this.mayRunUnnamed(conversation);
    this.areOver([...this.shares].filter((share) => isIn(share, conversation)));
    const result = await this.stopAll(conversation);
    return maySomeGoOn ? { kind: 'offline' } : result;
  }

  /** Ends them for everybody. Whatever the server answers, this device sends no place for them any more. */
  stop(messageIds: readonly number[]): Promise<ChatResult> {
    this.areOver(this.named.filter(({ progress }) => messageIds.includes(progress)));
    return this.askToStop(messageIds);
  }

  /** All of the account, or those in one conversation. One that can't be stopped goes on. */
  stopAll(conversation?: ConversationId): Promise<ChatResult> {
    const shares = this.named.filter((share) => isIn(share, conversation));
    return this.askToStop(shares.map(({ progress: messageId }) => messageId));
  }

  /** The server has yet to take their end, and is asked until it does. Those of another device are asked for once. */
  isBeingStopped(messageIds: readonly number[]): boolean {
    return messageIds.every((messageId) => this.withId(messageId)?.isOver);
  }

  private areOver(shares: readonly Share[]): void {
    const running = shares.filter(({ isOver }) => !isOver);
    for (const share of running) {
      share.isOver = true;
      if (isNamed(share)) this.nextIsANewOne(share);
    }
    if (running.length > 0) this.save();
  }

  /** One that can't be stopped keeps none of the others going. */
  private async askToStop(messageIds: readonly number[]): Promise<ChatResult> {
    const results = await Promise.all(messageIds.map((messageId) => this.stopOne(messageId)));
    const failed = results.filter(({ kind }) => kind !== 'ok');
    return failed.find(isPassingFailure) ?? failed[0] ?? stopped;
  }

  private mayRunUnnamed(conversation?: ConversationId): boolean {
    return this.unnamed.some(
      (share) => !share.isOver && isIn(share, conversation) && timeUntil(share.until) > 0,
    );
  }

  /** Finds the share of a listed message by its conversation and by when it ends. */
  private name(messageId: number, conversationKey: string, secondsLeft: number): void {
    const share = this.unnamed.find(
      (one) =>
        one.conversationKey === conversationKey &&
        Math.abs(timeUntil(one.until) - secondsLeft * 1000) < minute,
    );
    if (share) this.nowKnown(messageId, share);
  }

  private nowKnown(messageId: number, share: Share): void {
    const tries = this.unnamed.filter(({ clientKey }) => clientKey === share.clientKey);
    for (const one of [...tries, this.withId(messageId)]) if (one) this.shares.delete(one);
    share.progress = messageId;
    this.shares.add(share);
    this.save();
  }

  private withId(messageId: number): Share | undefined {
    return this.named.find(({ progress }) => progress === messageId);
  }

  private drop(share: Share): void {
    this.shares.delete(share);
    this.save();
  }

  private async stopOne(messageId: number): Promise<ChatResult> {
    const isKept = this.withId(messageId) !== undefined;
    const result = await this.service.stopSharing(messageId);
    if (result.kind === 'ok') this.hasEnded(messageId);
    // A later try may have been taken before this one failed.
    return isKept && !this.withId(messageId) ? stopped : result;
  }

  private hasEnded(messageId: number): void {
    const share = this.withId(messageId);
    if (!share) return;
    this.drop(share);
    this.nextIsANewOne(share);
    // One may say that it could not be stopped.
    AppNotifications.instance.lookAgain();
  }

  /** Otherwise the server would take the next share for a second try of this one, which nobody can follow any more. */
  private nextIsANewOne({ clientKey }: Share): void {
    SecondTries.of(this.visit).forget(clientKey);
  }

  private save(): void {
    this.changes.countUp();
    if (!this.visit.isOver) void writeShares(this.visit.scopeId, this.shares);
  }

  private tellWhatIsOver(): void {
    for (const { progress: messageId, until, isOver } of this.named) {
      if (isOver && timeUntil(until) <= 0) this.hasEnded(messageId);
      else if (isOver) void this.stopOne(messageId);
    }
  }

  /** Looks for the message of a share that got no answer. Only an open conversation would list it by itself. */
  private async lookFor(share: Share, conversation: ConversationId): Promise<void> {
    const before = share.progress;
    share.progress = 'lookedFor';
    const result = await this.service.history(conversation, { peek: true });
    if (result.kind === 'ok') this.follow(conversation, result.value);
    if (!this.shares.has(share) || isNamed(share)) return;
    if (result.kind === 'ok') {
      const oldest = result.value[0]?.at;
      const mayLieFurtherBack = oldest ? ServerClock.here(oldest).getTime() > share.since : false;
      if (before === 'cutOff') return this.neverCame(share, conversation, mayLieFurtherBack);
      if (mayLieFurtherBack) return;
      if (before === 'missed') return this.drop(share);
    }
    // A slow server may still take it, or the right to read come back. That is no matter of seconds.
    if (result.kind === 'ok' || result.kind === 'refused') await pause(minute, this.visit.signal);
    if (!isNamed(share)) share.progress = result.kind === 'ok' ? 'missed' : before;
  }

  /** The share stays stored until they have read that it never arrived: this page may be killed, too. */
  private neverCame(share: Share, conversation: ConversationId, mayLieFurtherBack: boolean): void {
    this.shares.delete(share);
    const isFollowedThere = this.named.some((one) => !one.isOver && isIn(one, conversation));
    if (share.isOver || isFollowedThere || this.visit.isOver) return void this.save();
    this.changes.countUp();
    const news = { isKnown: () => false, wasSeen: () => this.save() };
    const noMore = this.running.length > 0 ? 'chat.livePlaceEnded' : 'chat.livePlaceNeverArrived';
    AppNotifications.instance.warning(t(mayLieFurtherBack ? 'chat.livePlacesMayGoOn' : noMore), { news });
  }

  /** A search for the position that takes long doesn't hold back the next. */
  private lookAfterThem(): void {
    this.tellWhatIsOver();
    for (const share of this.unnamed) {
      const { progress, conversation, until } = share;
      const isToBeLookedFor = progress !== 'sending' && progress !== 'lookedFor' && timeUntil(until) > 0;
      if (conversation && isToBeLookedFor) void this.lookFor(share, conversation);
    }
    void this.report();
  }

  private async report(): Promise<void> {
    if (this.running.length === 0) return;
    const { fix, why } = await readPosition({ accuracy: 'high' });
    this.isRefused.next(why === 'refused');
    for (const share of this.named) {
      const { progress: messageId, isOver } = share;
      if (isOver) continue;
      void this.goesOn(messageId, share, fix).then((goesOn) => {
        // Without an answer it ends in its time: far from any network, the position is not searched for all day.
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

  /** They are told, since they count on being followed, unless they have ended it themselves. */
  private endedByItself(messageId: number): void {
    const isNews = this.running.some((one) => one.messageId === messageId);
    this.hasEnded(messageId);
    if (!isNews || this.visit.isOver) return;
    const words = t(this.running.length > 0 ? 'chat.livePlaceEnded' : 'chat.livePlacesEnded');
    AppNotifications.instance.info(words, { waitsForThem: true });
  }
}

const isIn = ({ conversationKey }: Share, conversation?: ConversationId): boolean =>
  !conversation || conversationKey === keyOf(conversation);

function readShares(scopeId: string): Set<Share> {
  const { unnamed, ...named } = readObject(storedJson(keyFor(scopeId))) ?? {};
  return new Set([
    ...Object.entries(named).flatMap(([messageId, value]) => readShare(value, Number(messageId)) ?? []),
    ...readList(unnamed)
      .flatMap((value) => readShare(value, 'cutOff') ?? [])
      .filter(({ conversation, until }) => conversation && timeUntil(until) > 0),
  ]);
}

function readShare(value: unknown, progress: Progress): Share | null {
  const json = readObject(value);
  const conversationKey = readText(json?.conversationKey);
  const [since, until] = [readInt(json?.since) ?? 0, readInt(json?.until) ?? 0];
  if (!conversationKey) return null;
  const conversation = readConversationId(json?.conversation);
  // Earlier versions stored none.
  const clientKey = readText(json?.clientKey) ?? crypto.randomUUID();
  return { progress, conversation, conversationKey, clientKey, since, until, isOver: json?.isOver === true };
}

/** By the id of their message, and a list of those without one. */
function writeShares(scopeId: string, shares: Iterable<Share>): Promise<void> {
  const named: Record<number, object> = {};
  const unnamed: object[] = [];
  for (const { progress, conversation, ...share } of shares) {
    if (typeof progress === 'number') named[progress] = share;
    else unnamed.push({ ...share, conversation });
  }
  return prefs().setStringValue(keyFor(scopeId), JSON.stringify({ ...named, unnamed }));
}
