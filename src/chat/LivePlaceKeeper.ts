import { BehaviorSubject } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { Counter } from '../Counter.ts';
import type { PositionFix } from '../host/PositionFix.ts';
import { readInt, readObject, readText } from '../host/readers.ts';
import { readPosition } from '../host/readPosition.ts';
import { timeUntil } from '../host/timeUntil.ts';
import type { ChatMessage } from '../messages/ChatMessage.ts';
import { type ConversationId, keyOf } from '../messages/ConversationId.ts';
import { pause } from '../network/pause.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { type ChatResult, isPassingFailure, valueOrNull } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { SecondTries } from './SecondTries.ts';
import { storedJson } from './storedJson.ts';

interface Share {
  readonly conversationKey: string;
  /** In milliseconds. */
  readonly until: number;
  /** The person wants nobody there to follow them any more. The server has yet to take that. */
  isOver: boolean;
}

const reportedEvery = 10_000;
const minute = 60_000;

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
  private readonly unnamed = new Map<Share, ConversationId>();
  /** Those of them that the server may have, and that nobody has looked for yet. */
  private readonly lost = new Set<Share>();
  /** The last place that went out. */
  private told: PositionFix | null = null;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.service = new CustomerChatService(visit);
    // It goes on with what was shared when the app was last left.
    this.shares = readShares(storedJson(keyFor(visit.scopeId)));
    // A search for the position that takes long doesn't hold back the next.
    const timer = setInterval(() => void this.report(), reportedEvery);
    visit.add(() => clearInterval(timer));
  }

  /** The message of each share that runs, and until when. */
  get running(): { messageId: number; until: number }[] {
    return [...this.shares].flatMap(([messageId, { until, isOver }]) =>
      isOver ? [] : [{ messageId, until }],
    );
  }

  /** A conversation shows the person's shares from all their devices. One that it doesn't list goes on. */
  follow(conversation: ConversationId, messages: readonly ChatMessage[]): void {
    for (const { id, mine, liveLocation } of messages) {
      if (!mine || !liveLocation) continue;
      if (!liveLocation.sharing) this.hasEnded(id);
      else if (!this.shares.has(id)) this.name(id, shareFor(conversation, liveLocation.secondsLeft));
    }
  }

  /** The person shares on this device. Whoever is blocked before the server has answered doesn't follow them either. */
  begin(conversation: ConversationId, forSeconds: number): Share {
    const share = shareFor(conversation, forSeconds);
    this.unnamed.set(share, conversation);
    return share;
  }

  /** `messageId` is 0 where the server named none or its answer was lost, and null where it took none. */
  sent(share: Share, messageId: number | null): void {
    if (messageId === 0) this.lost.add(share);
    // The conversation may have listed it meanwhile.
    else if (this.unnamed.delete(share) && messageId !== null) this.add(messageId, share);
  }

  /** For good, there or everywhere: the server is told until it takes that, also when the account comes back. */
  end(conversation?: ConversationId): Promise<ChatResult> {
    const shares = [...this.unnamed.keys(), ...this.shares.values()].filter(
      (share) => !share.isOver && isIn(share, conversation),
    );
    for (const share of shares) share.isOver = true;
    if (shares.length > 0) this.save();
    return this.stopAll(conversation);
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

  /** An unnamed one is known by where it is, and when it ends. */
  private name(messageId: number, { conversationKey, until }: Share): void {
    const share = [...this.unnamed.keys()].find(
      (one) => one.conversationKey === conversationKey && Math.abs(until - one.until) < minute,
    );
    if (share && this.unnamed.delete(share)) this.add(messageId, share);
  }

  private add(messageId: number, share: Share): void {
    this.shares.set(messageId, share);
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
    // Or the next one would be taken for a second try of this one, which nobody can follow any more.
    SecondTries.of(this.visit).forget(`${share.conversationKey} live_location`);
  }

  private save(): void {
    this.changes.countUp();
    if (this.visit.isOver) return;
    const json = JSON.stringify(Object.fromEntries(this.shares));
    void prefs().setStringValue(keyFor(this.visit.scopeId), json);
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
    if (result.kind === 'ok') return this.follow(conversation, result.value);
    // The right to read may come back, and until then nobody can follow them. That is no matter of seconds.
    if (result.kind === 'refused') await pause(minute, this.visit.signal);
    if (timeUntil(share.until) > 0) this.lost.add(share);
  }

  private async report(): Promise<void> {
    this.tellWhatIsOver();
    for (const share of this.lost) void this.lookFor(share);
    if (this.running.length === 0) return;
    const { fix, why } = await readPosition({ accuracy: 'high' });
    this.isRefused.next(why === 'refused');
    // Its people read how old a place is. One from before, told again, would pass for a new one.
    const news = fix === this.told ? null : fix;
    this.told = fix ?? this.told;
    for (const { messageId, until } of this.running) {
      void this.goesOn(messageId, news).then((goesOn) => {
        // Far from any network, the position is not searched for all day.
        if (!(goesOn ?? timeUntil(until) > 0)) this.endedByItself(messageId);
      });
    }
  }

  /** What the server says; null where it doesn't. A refusal may be over in a minute, with the right or the team back. */
  private async goesOn(messageId: number, fix: PositionFix | null): Promise<boolean | null> {
    return fix && valueOrNull(await this.service.stillSharing(messageId, fix.latitude, fix.longitude));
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

const shareFor = (conversation: ConversationId, secondsLeft: number): Share => ({
  conversationKey: keyOf(conversation),
  until: Date.now() + secondsLeft * 1000,
  isOver: false,
});

function readShares(stored: unknown): Map<number, Share> {
  const shares = Object.entries(readObject(stored) ?? {}).flatMap<[number, Share]>(([messageId, value]) => {
    const json = readObject(value);
    const conversationKey = readText(json?.conversationKey);
    if (!conversationKey) return [];
    const until = readInt(json?.until) ?? 0;
    return [[Number(messageId), { conversationKey, until, isOver: json?.isOver === true }]];
  });
  return new Map(shares);
}
