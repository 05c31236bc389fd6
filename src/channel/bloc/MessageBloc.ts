import { BehaviorSubject, type Subscription } from 'rxjs';
import { firstToGo } from '../../firstToGo.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { PrivatePttMessage } from '../records/PrivatePttMessage.ts';
import type { PttMessage } from '../records/PttMessage.ts';
import type { SocketRepository } from '../SocketRepository.ts';
import { sessionHooks } from '../session/SessionHooks.ts';

export type MessageState =
  | { kind: 'MessageInitial' }
  | { kind: 'SocketMessagesUpdated'; messages: readonly PttMessage[]; newest: PttMessage }
  | { kind: 'SocketPrivateMessagesUpdated'; messages: readonly PrivatePttMessage[] }
  | { kind: 'SocketMessageSent' }
  | { kind: 'SocketPrivateMessageSent' }
  | { kind: 'MessageNotSent' }
  | { kind: 'MessageEmptyState' };

/** Somebody may write a hundred a second. */
const mostKept = 1000;
/** The card of a text to all of which nobody knows. */
const mayBeLost = 'channel-text-may-be-lost';

/** Every field is known when this person writes. */
type Written<Message> = { [Field in keyof Message]: string };

/** The texts that went over the channel since the person signed in or opened the app, their own among them. */
export class MessageBloc {
  readonly state = new BehaviorSubject<MessageState>({ kind: 'MessageInitial' });
  /** To this person and from them. */
  privateMessages: readonly PrivatePttMessage[] = [];

  private readonly session: SocketRepository;
  private readonly following: Subscription;
  private toChannel = new Conversation();

  constructor(session: SocketRepository) {
    this.session = session;
    this.following = session.messages.subscribe((message) => this.hear(message));
    this.following.add(session.privateMessages.subscribe((message) => this.hearPrivately(message)));
  }

  get messages(): readonly PttMessage[] {
    return this.toChannel.messages;
  }

  /** Whether this is the sender's or receiver's id of this person, also from before a break. */
  isOwn(socketId: string | null): boolean {
    return this.session.isOwnSocket(socketId);
  }

  /** Whether it is known to have been sent. */
  async sendMessage(message: Written<PttMessage>): Promise<boolean> {
    const { toChannel } = this;
    toChannel.write(message);
    const isSent = await this.session.message(message.socketId, message.message);
    const hasArrived = isSent || !toChannel.takeBack(message);
    return this.tell(toChannel, hasArrived || isSent, { kind: 'SocketMessageSent' });
  }

  /** The same. The receiver may be any connection that the member has, or had. */
  async sendPrivateMessage(message: Written<PrivatePttMessage>): Promise<boolean> {
    this.privateMessages = [...this.privateMessages, message];
    const { session, toChannel } = this;
    const { whoIsOver } = sessionHooks.all;
    const member = whoIsOver(message.receiver);
    // All that they have now: the service counts a broken one for a while, and another device may lie elsewhere.
    const receivers = session.participants.flatMap(({ socketId }) =>
      socketId && whoIsOver(socketId) === member ? [socketId] : [],
    );
    const sent = await Promise.all(receivers.map((id) => session.privateMessage(message.message, id)));
    const isSent = sent.includes(true) || (sent.includes(null) ? null : false);
    if (!isSent) this.privateMessages = this.privateMessages.filter((one) => one !== message);
    return this.tell(toChannel, isSent, { kind: 'SocketPrivateMessageSent' });
  }

  /** A screen that has shown the newest message says so, and it is not shown again. */
  empty(): void {
    this.state.next({ kind: 'MessageEmptyState' });
  }

  close(): void {
    this.following.unsubscribe();
    this.state.complete();
  }

  /** Nobody reads what was written to whoever was in before. */
  forget(): void {
    this.toChannel = new Conversation();
    this.privateMessages = [];
    this.state.next({ kind: 'MessageInitial' });
  }

  /** What nobody knows of comes back by itself, if it was for all and has arrived. */
  private tell(conversation: Conversation, isSent: boolean | null, sent: MessageState): boolean {
    // Whoever is in by now has written nothing.
    if (conversation !== this.toChannel) return isSent === true;
    if (isSent) AudioPlayerHelper.playSent();
    else if (isSent === null) {
      const dedupeKey = sent.kind === 'SocketMessageSent' ? mayBeLost : undefined;
      AppNotifications.instance.error(t('ptt.messageMayBeLost'), { dedupeKey });
    } else AppNotifications.instance.error(t('ptt.messageNotSent'));
    this.state.next(isSent ? sent : { kind: 'MessageNotSent' });
    return isSent === true;
  }

  private hear(message: PttMessage): void {
    if (!this.toChannel.take(message)) return;
    // One that nobody knew of has arrived after all.
    if (this.isOwn(message.socketId)) AppNotifications.instance.takeBack(mayBeLost);
    AudioPlayerHelper.playChannelMessage();
    this.state.next({ kind: 'SocketMessagesUpdated', messages: this.messages, newest: message });
  }

  private hearPrivately(message: PrivatePttMessage): void {
    // The service sends a person's own back to them, once for each connection of the member.
    if (this.isOwn(message.socketId)) return;
    this.privateMessages = withinTheLimit([...this.privateMessages, message]);
    AudioPlayerHelper.playPrivateMessage();
    this.state.next({ kind: 'SocketPrivateMessagesUpdated', messages: this.privateMessages });
  }
}

class Conversation {
  messages: readonly PttMessage[] = [];
  /** The server sends a person's own messages back to them, each once. */
  private readonly comingBack: PttMessage[] = [];

  write(message: PttMessage): void {
    this.messages = [...this.messages, message];
    this.comingBack.push(message);
  }

  /** Takes an own message out again that was not sent. False when its copy has come back: then it was. */
  takeBack(message: PttMessage): boolean {
    const own = this.comingBack.indexOf(message);
    if (own < 0) return false;
    this.comingBack.splice(own, 1);
    this.messages = this.messages.filter((one) => one !== message);
    return true;
  }

  /** False for the copy of an own message. */
  take(message: PttMessage): boolean {
    const own = this.comingBack.findIndex(
      ({ socketId, message: text }) => socketId === message.socketId && text === message.message,
    );
    if (own >= 0) {
      this.comingBack.splice(own, 1);
      return false;
    }
    this.messages = withinTheLimit([...this.messages, message]);
    return true;
  }
}

/** Whoever writes hundreds drives out their own lines, and nobody else's. */
function withinTheLimit<Message extends PttMessage>(messages: readonly Message[]): readonly Message[] {
  if (messages.length <= mostKept) return messages;
  const { whoIsOver } = sessionHooks.all;
  const gone = firstToGo(messages, ({ socketId }) => whoIsOver(socketId));
  return messages.filter((one) => one !== gone);
}
