/*
 * Hands one account's chat requests on to the functions in the `requests` and `uploads` modules,
 * each time with the visit it was built with as the first argument. Nothing is awaited, caught or
 * reshaped on the way, so the promise of such a function is what the caller gets. Failures
 * therefore have to arrive inside `ChatResult` or one of the send outcomes, and the rule that
 * nothing is thrown lasts only while those functions keep it. The visit is the sole state, which
 * leaves no order between calls beyond having the message or user id that a call asks for.
 */
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { ChatAbout } from '../messages/ChatAbout.ts';
import type { ChatMessage } from '../messages/ChatMessage.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import type { FoundMessage } from '../messages/FoundMessage.ts';
import type { MessageReaction, ReactionPerson } from '../messages/MessageReaction.ts';
import type { PeerCard } from '../messages/PeerCard.ts';
import type { ChatGroup } from './ChatGroup.ts';
import type { ChatResult } from './ChatResult.ts';
import type { MessageInfo } from './MessageInfo.ts';
import type { PrivateConversation } from './PrivateConversation.ts';
import * as help from './requests/callingForHelp.ts';
import * as actions from './requests/messageActions.ts';
import * as people from './requests/people.ts';
import * as privately from './requests/privateConversations.ts';
import * as reading from './requests/reading.ts';
import type { Peer } from './requests/scopeParams.ts';
import * as searching from './requests/searching.ts';
import { type UnreadCounts, unreadCounts } from './requests/unreadCounts.ts';
import * as writing from './requests/writing.ts';
import type { ImageSendOutcome } from './uploads/ImageSendOutcome.ts';
import {
  type AttachmentSendOutcome,
  type OutgoingAttachment,
  sendAttachment,
} from './uploads/sendAttachment.ts';
import { type OutgoingImage, replacePhoto, sendImage } from './uploads/sendImage.ts';
import type { UploadWatch } from './uploads/upload.ts';

/** One account's chat requests. It keeps nothing, shows nothing and never throws: every call gives its own result. */
export class CustomerChatService {
  /**
   * Set once and never swapped: requests for another visit need another instance, since no method
   * takes a visit of its own.
   */
  private readonly visit: AccountVisit;

  constructor(visit: AccountVisit) {
    this.visit = visit;
  }

  /** The latest messages, oldest first. A peek leaves them unread. */
  history(conversation: ConversationId, { peek = false } = {}): Promise<ChatResult<readonly ChatMessage[]>> {
    // Both defaults work together here: `history(team)` passes `peek` as false, and so does
    // `history(team, {})`.
    return reading.history(this.visit, conversation, peek);
  }

  /**
   * `aroundId` is a message's id and not an offset, and the result is a `ChatWindow` where
   * `history` gives a bare list.
   */
  window(conversation: ConversationId, aroundId: number): Promise<ChatResult<reading.ChatWindow>> {
    return reading.windowAround(this.visit, conversation, aroundId);
  }

  send(conversation: ConversationId, outgoing: writing.OutgoingText): Promise<ChatResult> {
    return writing.send(this.visit, conversation, outgoing);
  }

  /**
   * A success carries a number here, while `send` reports no value, so the two results can't be
   * swapped in a caller.
   */
  sendKind(conversation: ConversationId, outgoing: writing.OutgoingKind): Promise<ChatResult<number>> {
    return writing.sendKind(this.visit, conversation, outgoing);
  }

  /** Screens go through `SendsInFlight`, which prepares it and keeps track of it. */
  sendAttachment(attachment: OutgoingAttachment, watch: UploadWatch = {}): Promise<AttachmentSendOutcome> {
    // The bare name means the imported function. With `this.` in front, the method would call
    // itself without end.
    return sendAttachment(this.visit, attachment, watch);
  }

  /** It waits for a line. `onWait` hears when that begins and ends. */
  sendImage(
    conversation: ConversationId,
    image: OutgoingImage,
    onWait?: (waits: boolean) => void,
  ): Promise<ImageSendOutcome> {
    return sendImage(this.visit, conversation, image, onWait);
  }

  /**
   * A picture upload ends in an `ImageSendOutcome`, as in `sendImage`, so callers can treat both
   * alike. There is no `onWait` here, so this call has no way to tell its caller about waiting.
   */
  replacePhotoForOutcome(messageId: number, picture: Blob): Promise<ImageSendOutcome> {
    return replacePhoto(this.visit, messageId, picture);
  }

  /**
   * Takes no conversation: the message id alone says what is edited.
   */
  editForOutcome(messageId: number, text: string): Promise<ChatResult> {
    return writing.edit(this.visit, messageId, text);
  }

  /**
   * The service makes no key of its own. The caller supplies `clientKey`, and has to hold on to it
   * if a repeated try is to carry the same one.
   */
  forward(to: ConversationId, messageId: number, clientKey: string): Promise<ChatResult> {
    return writing.forward(this.visit, to, messageId, clientKey);
  }

  /** Gives the message's reactions as the server now holds them. */
  react(messageId: number, emoji: string): Promise<ChatResult<readonly MessageReaction[]>> {
    return actions.react(this.visit, messageId, emoji);
  }

  whoReacted(messageId: number): Promise<ChatResult<readonly ReactionPerson[]>> {
    return actions.whoReacted(this.visit, messageId);
  }

  /**
   * One method serves both directions: `pin(7, true)` and `pin(7, false)` differ just in the flag
   * that is passed on.
   */
  pin(messageId: number, pinned: boolean): Promise<ChatResult> {
    return actions.pin(this.visit, messageId, pinned);
  }

  hideForMe(messageIds: readonly number[]): Promise<ChatResult> {
    return actions.hideForMe(this.visit, messageIds);
  }

  /**
   * Has the same signature as `hideForMe`, so the compiler won't notice if the two are mixed up,
   * though this one concerns everybody in the conversation.
   */
  removeForEveryone(messageIds: readonly number[]): Promise<ChatResult> {
    return actions.removeForEveryone(this.visit, messageIds);
  }

  info(messageId: number): Promise<ChatResult<MessageInfo>> {
    return actions.info(this.visit, messageId);
  }

  callForHelp(conversation: ConversationId, call: help.CallForHelp): Promise<ChatResult<help.SosSent>> {
    return help.callForHelp(this.visit, conversation, call);
  }

  /**
   * Needs the id of a message that exists already, so it comes after the call for help and can
   * fail apart from it.
   */
  attachSosVoice(messageId: number, voice: help.SosVoice): Promise<ChatResult> {
    return help.attachSosVoice(this.visit, messageId, voice);
  }

  /** Moves a live place, and gives whether it is still shared. */
  stillSharing(messageId: number, latitude: number, longitude: number): Promise<ChatResult<boolean>> {
    return actions.stillSharing(this.visit, messageId, latitude, longitude);
  }

  stopSharing(messageId: number): Promise<ChatResult> {
    return actions.stopSharing(this.visit, messageId);
  }

  unreadCounts(channelId: string): Promise<ChatResult<UnreadCounts>> {
    // As in `sendAttachment`, this is the imported function and not the method around it.
    return unreadCounts(this.visit, channelId);
  }

  conversations(): Promise<ChatResult<readonly PrivateConversation[]>> {
    return privately.conversations(this.visit);
  }

  /**
   * Private conversations are named by a `Peer` here, not by a `ConversationId` as in the message
   * requests.
   */
  pinConversation(peer: Peer, pinned: boolean): Promise<ChatResult> {
    return privately.pinConversation(this.visit, peer, pinned);
  }

  clearConversation(peer: Peer, bothSides: boolean): Promise<ChatResult> {
    return privately.clearConversation(this.visit, peer, bothSides);
  }

  searchRecipients(query: string): Promise<ChatResult<readonly PeerCard[]>> {
    return people.searchRecipients(this.visit, query);
  }

  peerProfile(userId: number): Promise<ChatResult<PeerCard>> {
    return people.peerProfile(this.visit, userId);
  }

  blockedUsers(): Promise<ChatResult<readonly PeerCard[]>> {
    return people.blockedUsers(this.visit);
  }

  /** Screens go through `BlockedUsers`, which keeps track of it. */
  block(userId: number): Promise<ChatResult> {
    return people.setBlock(this.visit, 'block', userId);
  }

  /**
   * Shares `setBlock` with `block`. The word in the middle is all that tells the two requests
   * apart.
   */
  unblock(userId: number): Promise<ChatResult> {
    return people.setBlock(this.visit, 'unblock', userId);
  }

  searchMessages(conversation: ConversationId, query: string): Promise<ChatResult<readonly ChatMessage[]>> {
    return searching.searchMessages(this.visit, conversation, query);
  }

  /**
   * Hits may come from different conversations, so they have a type of their own, `FoundMessage`,
   * where `searchMessages` gives plain messages of the one it was asked about.
   */
  searchEverywhere(query: string): Promise<ChatResult<readonly FoundMessage[]>> {
    return searching.searchEverywhere(this.visit, query);
  }

  sharedMedia(
    conversation: ConversationId,
    kind: searching.SharedKind,
  ): Promise<ChatResult<readonly ChatMessage[]>> {
    return searching.sharedMedia(this.visit, conversation, kind);
  }

  chatGroup(conversation: ConversationId): Promise<ChatResult<ChatGroup>> {
    return searching.chatGroup(this.visit, conversation);
  }

  chatAbout(conversation: ConversationId): Promise<ChatResult<ChatAbout>> {
    return searching.chatAbout(this.visit, conversation);
  }
}
