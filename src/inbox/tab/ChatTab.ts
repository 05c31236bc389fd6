/*
 * Holds the state behind the chat tab and decides what opens in it, and where. After start(), a
 * change in the rights, the groups or the names, or a tick of the clock, rebuilds the cards, and
 * the open conversations then follow them. Requests from other screens and search hits end in
 * OpenChats; where the wanted card is not there yet, openWhenItIsHere keeps looking for a while.
 * That wait sits in awaitingCard, which the ways into a conversation share: what opens first drops
 * it. takeRequests() is a subscription apart from start(), so a caller can pause the one without
 * the other.
 */
import { BehaviorSubject, interval, merge, Subscription, take, takeWhile } from 'rxjs';
import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ChatConversationsCache } from '../../chat/ChatConversationsCache.ts';
import { ChatDrafts } from '../../chat/ChatDrafts.ts';
import { ChatUnreadStore } from '../../chat/ChatUnreadStore.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import type { PrivateConversation } from '../../chat/PrivateConversation.ts';
import { TeamAndBranch } from '../../chat/TeamAndBranch.ts';
import { keepUnchanged } from '../../conversation/thread/keepUnchanged.ts';
import type { ChatScope } from '../../messages/ChatScope.ts';
import { keyIdOf, keyOf } from '../../messages/ConversationId.ts';
import { type FoundMessage, isInSystemThread } from '../../messages/FoundMessage.ts';
import { isOnScreen } from '../../navigation/chatOnScreen.ts';
import {
  type PlaceInAScope,
  pendingChatPeer,
  pendingChatScope,
  pendingChatScopeAt,
} from '../../navigation/pendingChatPeer.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { PrivateConversationList } from '../list/PrivateConversationList.ts';
import type { HowToEmpty } from '../MayEmpty.ts';
import { mayOpenPrivateChatOrSay } from '../mayOpenPrivateChatOrSay.ts';
import { ChatTabSearch } from '../search/ChatTabSearch.ts';
import { cardOfAChannel } from './cardOfAChannel.ts';
import { cardOfAHit } from './cardOfAHit.ts';
import { GroupChatCard } from './GroupChatCard.ts';
import { groupChatCards } from './groupChatCards.ts';
import { conversationOf, type OpenChat } from './OpenChat.ts';
import { OpenChats, type RoomForChats } from './OpenChats.ts';

/**
 * In milliseconds. The channel's card is built from stored preferences, read anew at each look, so
 * a change of channel shows within about two seconds even when none of the streams emits.
 */
const channelWatch = 2_000;
/** The list of groups and the channel may still be on their way when a notice asks for them. */
const patience = { tries: 12, every: 500 };

/** The chat tab without its screen: its cards, its list, its search, and the ways into a conversation. */
export class ChatTab {
  readonly rights = new BehaviorSubject(AppPermissions.of(prefs()));
  readonly cards: BehaviorSubject<readonly GroupChatCard[]>;
  readonly groupChats: GroupChats;
  readonly unread: ChatUnreadStore;
  readonly list: PrivateConversationList;
  readonly search: ChatTabSearch;
  readonly chats: OpenChats;
  /** Ends with whatever else they open: what comes late must not open over that. */
  private awaitingCard = Subscription.EMPTY;

  /**
   * The group chats come first, because the cards are built from them at once. That way the tab
   * has cards to show before start() has been called.
   */
  constructor(visit: AccountVisit, room: RoomForChats) {
    const service = new CustomerChatService(visit);
    this.groupChats = GroupChats.of(visit);
    this.unread = ChatUnreadStore.of(visit);
    this.cards = new BehaviorSubject<readonly GroupChatCard[]>(groupChatCards(this.groupChats));
    this.list = new PrivateConversationList(service, ChatConversationsCache.of(visit));
    // The search asks the list at the time of the question, so it sees the rows as they are then
    // and not as they were here.
    this.search = new ChatTabSearch(service, (userId) => this.list.has(userId));
    this.chats = new OpenChats(visit, room);
  }

  /** Keeps everything fresh until the subscription ends, and the private conversations while somebody looks at them. */
  start(): Subscription {
    void this.groupChats.refresh();
    void this.unread.refresh();
    const running = AppPermissions.changes.subscribe(() => this.takeRights());
    running.add(this.followTheCards());
    // A function, because awaitingCard is replaced with each new wait: adding the subscription
    // itself would end the one held now and leave a later one running.
    running.add(() => {
      this.awaitingCard.unsubscribe();
      this.list.stop();
      this.search.stop();
    });
    return running;
  }

  followTheCards(): Subscription {
    const { groups, team, branch } = this.groupChats;
    const { names } = TeamAndBranch.of(this.groupChats.visit);
    const looks = merge(groups, team, branch, names);
    // The rights give their present value on subscribing, so the cards are taken once before this
    // method returns.
    const changes = merge(this.rights, looks, GuestVisit.live, interval(channelWatch));
    return changes.subscribe(() => this.takeCards());
  }

  /** Carries out what other screens have asked to open, each request once. */
  takeRequests(): Subscription {
    const taking = pendingChatPeer.subscribe((request) => {
      if (!request) return;
      // Emptied before the opening, so that whoever subscribes next does not carry it out again.
      // The null comes back into this same callback and ends at the check above.
      pendingChatPeer.next(null);
      void this.openPrivate(request.system ? 'system' : request.id, request.name, request.at);
    });
    taking.add(
      pendingChatScope.subscribe((scope) => {
        if (!scope) return;
        // Read at the moment the scope arrives, so whoever asks has to set the place before the
        // scope. Without a place, the first card of the scope is meant, and no certain message.
        const place = pendingChatScopeAt.value ?? { at: 0, group: null, channel: null };
        pendingChatScope.next(null);
        pendingChatScopeAt.next(null);
        this.openWhenItIsHere(scope, place);
      }),
    );
    return taking;
  }

  /** The count of the conversation that is being read goes at once. */
  waitingIn({ conversation }: GroupChatCard): number {
    if (isOnScreen(conversation)) return 0;
    // Channel, team and branch are counted by scope, groups one by one; a group that is missing
    // from the map has nothing waiting.
    if (conversation.scope !== 'group') return this.unread.howMany(conversation.scope);
    return this.unread.unreadByGroup.value.get(conversation.groupId) ?? 0;
  }

  async openPrivate(peer: number | 'system', name: string, openAt = 0): Promise<void> {
    // A refusal returns before the wait is dropped, so a card that was asked for earlier may still
    // open.
    if (!mayOpenPrivateChatOrSay()) return;
    this.awaitingCard.unsubscribe();
    // On a page this lasts until the page has closed, in the pane it ends at once. The waiting
    // count is the one from the moment of opening.
    await this.chats.open({
      kind: 'private',
      peer,
      name: peer === 'system' ? t('chat.systemMessages') : name,
      openAt,
      waitingCount: this.list.waitingIn(peer),
    });
  }

  openCard(card: GroupChatCard, openAt = 0): void {
    if (GroupChatCard.isClosed(card)) {
      AppNotifications.instance.warning(t('chat.conversationClosed', { name: card.title }));
    } else {
      this.awaitingCard.unsubscribe();
      void this.chats.open({ kind: 'card', card, openAt });
    }
  }

  openWhereItWasSaid({ message, foundIn }: FoundMessage): void {
    const { hitScope: scope, placeTitle: title, chatGroupId: group, channelId: channel } = foundIn;
    if (scope === 'private') {
      const peer = isInSystemThread(foundIn) ? 'system' : foundIn.peerUserId;
      // An id of 0 or less names nobody who could be opened, so such a hit does nothing.
      if (peer === 'system' || peer > 0) void this.openPrivate(peer, title, message.id);
      return;
    }
    const card = cardOfAHit(this.cards.value, foundIn);
    if (card) {
      this.awaitingCard.unsubscribe();
      // Pushed and not opened: a hit gets a page of its own even where the pane has room, and the
      // pane keeps what it shows.
      void this.chats.push({ kind: 'card', card, openAt: message.id });
    } else this.openWhenItIsHere(scope, { at: message.id, group, channel });
  }

  /** The pane must not go on showing what has been deleted. */
  async deleteConversation(row: PrivateConversation, how: HowToEmpty): Promise<void> {
    if (!(await this.list.delete(row, how))) return;
    // Looked up after the deletion, since another conversation may have come into the pane in the
    // meantime.
    const chat = this.chats.inPane.value;
    if (chat?.kind === 'private' && chat.peer === row.userId) this.chats.closePane();
    void this.unread.refresh();
  }

  openWhenItIsHere(scope: ChatScope, { at, group, channel }: PlaceInAScope): void {
    // Takes the cards anew at each look. With a channel asked for, the scope's card counts only if
    // it is that channel's: asked for 'b' while the card is for 'a', it builds one from the stored
    // channel 'b', or gives undefined if none is stored.
    const find = () => {
      this.takeCards();
      const card = GroupChatCard.find(this.cards.value, scope, group);
      const isIt = !channel || (card && keyIdOf(card.conversation) === channel);
      return isIt ? card : cardOfAChannel(channel);
    };
    const finish = () => {
      const card = find();
      if (card) this.openCard(card, at);
      else AppNotifications.instance.warning(t('notice.placeGone'), { dedupeKey: 'notice-place-gone' });
    };
    this.awaitingCard.unsubscribe();
    // Team and branch are not waited for: their cards are there from the start or, for a guest,
    // left out, so the answer is given at once.
    if (find() || (scope !== 'group' && scope !== 'channel')) {
      finish();
      return;
    }
    // Looks after 500 ms, 1,000 ms and so on, up to the twelfth time at six seconds. A card that
    // is found and the last try both complete the stream, and finish then opens or warns.
    // Unsubscribing does not complete it, so a dropped wait ends without a warning.
    this.awaitingCard = interval(patience.every)
      .pipe(
        take(patience.tries),
        takeWhile(() => !find()),
      )
      .subscribe({ complete: finish });
  }

  private takeRights(): void {
    const rights = AppPermissions.of(prefs());
    // While the cards are being followed, this also rebuilds them before the next line runs.
    this.rights.next(rights);
    this.search.allowMessages(rights.allows('chat_search'));
    if (rights.chatPrivate) this.list.start();
    else this.list.stop();
  }

  private takeCards(): void {
    const before = this.cards.value;
    const cards = keepUnchanged(before, groupChatCards(this.groupChats), ({ conversation }) =>
      keyOf(conversation),
    );
    // Compares by reference, so it counts on getting the same array back when nothing differs.
    // Otherwise the clock would draw the tab anew every two seconds.
    if (cards !== before) this.cards.next(cards);
    // Runs also when the cards are the same, because what may stay open depends on the stored
    // rights as well.
    for (const chat of this.chats.follow(this.cards.value)) this.sayWhyItClosed(chat);
  }

  /** A right that was taken away is told elsewhere. */
  private sayWhyItClosed(chat: OpenChat): void {
    const { visit } = this.groupChats;
    const conversation = conversationOf(chat);
    if (chat.kind !== 'card' || conversation.scope !== 'group' || visit.isOver) return;
    // The group is still theirs, so it closed for another reason than leaving.
    if (this.groupChats.withId(conversation.groupId)) return;
    // Blanks alone are no draft worth a mention.
    const hasADraft = ChatDrafts.of(visit).read(conversation).trim() !== '';
    const words = hasADraft ? 'chat.groupLeftWithADraft' : 'chat.groupLeft';
    AppNotifications.instance.warning(t(words, { name: chat.card.title }));
  }
}
