import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import { type ChatResult, valueOrNull } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { type PrivateConversation, peerOf } from '../../chat/PrivateConversation.ts';
import { rightToRead } from '../../chat/rightToRead.ts';
import { TeamAndBranch } from '../../chat/TeamAndBranch.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { AppAlert } from '../../messages/alerts/AppAlert.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { ChatScope } from '../../messages/ChatScope.ts';
import { addressKeyOf, type ConversationId, isSystemThread, keyOf } from '../../messages/ConversationId.ts';
import { contentOf } from '../../messages/contentOf.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { isTold } from '../../messages/messageKinds.ts';
import { isOnScreen } from '../../navigation/chatOnScreen.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { playCueOf, showCardOf } from '../centre/alertCard.ts';
import { LeftToAToast } from '../centre/LeftToAToast.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { announceMessage } from './announceMessage.ts';
import { sayWhatJustArrived } from './sayWhatJustArrived.ts';

const looksEvery = 10_000;

const isInFront = () => appLifecycle.value === 'resumed';

/**
 * Looks for new messages while the app is in front. What a conversation holds at the first answer is not new, and told
 * of nowhere else either.
 */
export class NewMessageWatch {
  private readonly visit: AccountVisit;
  private readonly store: SharedPrefsStorageService;
  private readonly chat: CustomerChatService;
  private readonly said: SaidOnce;
  /** Whose message was told last; null for a system's. */
  private toldOf: number | null = null;
  /**
   * Of each private conversation and each other scope: the conversation's `key`, the `id` of its newest message, and up to
   * which one they were `told`.
   */
  private readonly newest = new Map<string, { readonly key: string; readonly id: number; told: number }>();
  private hasSeenThePrivateOnes = false;
  /** By the id of a channel that they were not on: what was told there last. */
  private readonly toldElsewhere = new Map<string, AppAlert>();

  constructor(visit: AccountVisit, store: SharedPrefsStorageService) {
    this.visit = visit;
    this.store = store;
    this.chat = new CustomerChatService(visit);
    this.said = new SaidOnce(store);
  }

  start(): void {
    const round = () => this.look();
    new SteadyPoll({ every: looksEvery, atStart: true, onlyWhen: isInFront, round }).startFor(this.visit);
  }

  async look(): Promise<void> {
    // A page in the background may have announced something.
    await this.store.reload();
    await this.lookAtTheChannel();
    // After a move, what their next team has written long ago is no news.
    const theirs = TeamAndBranch.of(this.visit);
    await this.lookInto(theirs.conversation('team'));
    await this.lookInto(theirs.conversation('branch'));
    await this.lookAtThePrivateOnes();
    // The account may have changed meanwhile, and the next person would read it.
    if (!this.visit.isOver) this.tellOfAnotherChannel();
  }

  /** Also right after joining it: what is written from then on is new. */
  async lookAtTheChannel(): Promise<void> {
    const channelId = joinedChannelId(this.store);
    if (channelId) await this.lookInto({ scope: 'channel', channelId });
    else this.newest.delete('channel');
  }

  /** `row` is that of a private one. */
  private async lookInto(conversation: ConversationId, row?: PrivateConversation): Promise<void> {
    const { scope } = conversation;
    const messages = await this.ask(scope, () => this.chat.history(conversation, { peek: true }));
    if (!messages || (scope === 'channel' && conversation.channelId !== joinedChannelId(this.store))) return;
    const key = keyOf(conversation);
    const place = row ? key : scope;
    const last = this.newest.get(place);
    // The name of a team or a branch may come after the first look.
    const before = last?.key === key || last?.key === addressKeyOf(conversation) ? last : null;
    // Two looks may overlap, and an older answer come last.
    const id = Math.max(before?.id ?? 0, ...messages.map(({ id }) => id));
    const now = { key, id, told: before?.told ?? id };
    this.newest.set(place, now);
    if (!before) return void this.said.upTo(conversation, id);

    const theirs = messages.filter(({ mine, deleted }) => !mine && !deleted);
    // They have read the others on another device, or long ago.
    const read = row ? theirs.filter(({ id }) => id <= row.lastMessageId).slice(0, -row.unread) : [];
    const unread = theirs.slice(read.length);
    const arrived = unread.filter(({ id }) => id > before.id);
    if (!isSystemThread(conversation)) sayWhatJustArrived(conversation, arrived);
    const untold = unread.filter(
      (message) =>
        message.id > now.told &&
        isTold(contentOf(message).kind) &&
        !this.said.knows(conversation, message.id),
    );
    const latest = this.latestOf(untold, ({ senderId }) => senderId);
    if (!latest) now.told = id;
    // It is not marked as told: they may leave, or scroll up, before it is listed.
    if (!latest || isOnScreen(conversation)) return;
    this.toldOf = latest.senderId;
    now.told = latest.id;
    this.announce(conversation, latest);
  }

  /** Whoever writes without end keeps nobody else's message from being told. What came after it has the next look. */
  private latestOf<T>(untold: readonly T[], whose: (one: T) => number | null): T | undefined {
    return untold.findLast((one) => whose(one) === null || whose(one) !== this.toldOf) ?? untold.at(-1);
  }

  /**
   * Only its alert tells of a message there. One card at a look leaves the name of their own channel in sight, and the
   * channel that has waited longest comes first. It tells of the latest: what was written there before stays unread, and
   * has its notification once the app is put away.
   */
  private tellOfAnotherChannel(): void {
    const joined = joinedChannelId(this.store);
    const isUntold = (alert: AppAlert) => {
      const { kind, scope, channelId, messageId } = alert;
      if (kind !== 'message' || messageId < 1 || scope !== 'channel') return false;
      if (!channelId || channelId === joined) return false;
      const told = this.toldElsewhere.get(channelId);
      // The same message in another alert: they put the app away before its card had its time.
      const isNews = !told || (alert !== told && messageId >= told.messageId);
      return isNews && !isOnScreen({ scope, channelId });
    };
    const untold = LeftToAToast.of(this.visit).untold.filter(isUntold);
    const there = untold.filter(({ channelId }) => channelId === untold[0]?.channelId);
    const latest = this.latestOf(there, ({ actorUserId }) => actorUserId || null);
    if (!latest?.channelId) return;
    this.toldOf = latest.actorUserId || null;
    this.toldElsewhere.set(latest.channelId, latest);
    playCueOf(latest);
    showCardOf(latest);
  }

  private announce(conversation: ConversationId, message: ChatMessage): void {
    const channelName = this.store.getStringValue('active_channel_name')?.trim() ?? '';
    announceMessage({
      conversation,
      messageId: message.id,
      kind: contentOf(message).kind,
      text: message.body,
      senderId: message.senderId,
      senderName: DirectoryNames.instance.withRole(message.senderId, message.sender),
      fromSystem: message.origin === 'system',
      systemName: message.systemName,
      ...(conversation.scope === 'channel' && { channelName }),
    });
  }

  private async lookAtThePrivateOnes(): Promise<void> {
    const rows = await this.ask('private', () => this.chat.conversations());
    if (!rows) return;
    const isFirstLook = !this.hasSeenThePrivateOnes;
    this.hasSeenThePrivateOnes = true;
    for (const row of rows) {
      const { lastMessageId: id, unread } = row;
      const conversation: ConversationId = { scope: 'private', peer: peerOf(row) };
      const key = keyOf(conversation);
      const isUnread = unread > 0;
      const isNews = isUnread && !isFirstLook;
      const last = this.newest.get(key) ?? { key, id: 0, told: 0 };
      this.newest.set(key, isNews ? last : { key, id, told: id });
      if (isNews && id > last.told) await this.lookInto(conversation, row);
      else if (isUnread && isFirstLook) void this.said.upTo(conversation, id);
    }
  }

  /** Null also while the app is away, or has gone meanwhile. */
  private async ask<T>(scope: ChatScope, request: () => Promise<ChatResult<T>>): Promise<T | null> {
    if (!isInFront() || !AppPermissions.of(this.store).allows(rightToRead[scope])) return null;
    const answer = valueOrNull(await request());
    return this.visit.isOver || !isInFront() ? null : answer;
  }
}
