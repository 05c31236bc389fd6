/*
 * Works out the lines of one conversation from the messages that the MessageBloc holds, and sends
 * texts once a guard has agreed. It keeps no messages of its own, so a chat opened later over the
 * same holder shows the same conversation. Sending starts a countdown, which tells the remaining
 * wait until there is none. The lines keep up with new messages and names only while somebody
 * follows.
 */
import { BehaviorSubject, merge, Subscription } from 'rxjs';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { MessageBloc } from '../../channel/bloc/MessageBloc.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import type { Participant } from '../../channel/records/Participant.ts';
import type { PttMessage } from '../../channel/records/PttMessage.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { follow } from '../../ui/useValue.ts';
import {
  type ChatAttempt,
  type Cli008ChatWorkflowDecision,
  Cli008ChatWorkflowGuard,
} from './Cli008ChatWorkflowGuard.ts';

export type ChatPartner = Pick<Participant, 'socketId' | 'name'>;

export interface ChatLine {
  /**
   * Stays the same for a message as long as the holder keeps it, so it can be a key when drawing.
   */
  readonly id: number;
  readonly name: string;
  readonly text: string;
  readonly mine: boolean;
  readonly posesAsTheSystem: boolean;
}

/** Plain texts over the channel's connection: with everybody there, or with one of them. */
export class ChannelChat {
  readonly lines = new BehaviorSubject<readonly ChatLine[]>([]);
  /** In milliseconds, told anew each second. */
  readonly cooldownLeft = new BehaviorSubject<number | null>(null);
  readonly partner: ChatPartner | null;

  private readonly holder: MessageBloc;
  private readonly store: SharedPrefsStorageService;
  /** The messages come without any. */
  private readonly ids = new WeakMap<PttMessage, number>();
  private nextId = 0;
  /**
   * The time of the last text from this chat, in milliseconds, or null before the first.
   */
  private lastSend: number | null = null;
  private ticker: ReturnType<typeof setTimeout> | undefined;

  /**
   * Takes the messages at once, so the lines are filled before anybody follows.
   */
  constructor(partner: ChatPartner | null, holder: MessageBloc, store: SharedPrefsStorageService) {
    this.partner = partner;
    this.holder = holder;
    this.store = store;
    this.takeMessages();
  }

  /**
   * Whoever calls this must unsubscribe, which also stops the countdown. The names are followed
   * too, because a person who becomes known can change a label or join two connections into one
   * conversation.
   */
  follow(): Subscription {
    const { holder, takeMessages } = this;
    const stop = follow(merge(holder.state, DirectoryNames.instance.changes), takeMessages);
    return new Subscription(() => {
      stop();
      clearTimeout(this.ticker);
    });
  }

  /**
   * Only judges, without sending or showing a toast, so it can be asked at each drawing.
   */
  decide(text: string): Cli008ChatWorkflowDecision {
    return Cli008ChatWorkflowGuard.evaluate(this.attempt(text));
  }

  /** False when it may not go out now; a toast then says why. `giveBack` is called later, unless it is known to have been sent. */
  send(text: string, giveBack = () => {}): boolean {
    const attempt = this.attempt(text.trim());
    // A text of nothing but spaces ends here, before the guard and without a toast.
    if (!attempt.text) return false;
    const decision = Cli008ChatWorkflowGuard.evaluate(attempt);
    if (!decision.allowed) {
      AppNotifications.instance.error(refusalInWords(decision));
      return false;
    }
    // Taken from the attempt that was judged and not read from the store again, so what goes out
    // is what the guard allowed.
    const { room, displayName: name, socketId, receiverSocketId: receiver } = attempt;
    const message = { room, name, socketId, message: attempt.text };
    const sending = this.partner
      ? this.holder.sendPrivateMessage({ ...message, receiver })
      : this.holder.sendMessage(message);
    void sending.then((isSent) => isSent || giveBack());
    // The wait starts now and not with the answer, so it also holds for a text that fails later.
    // It has to be set before countDown, which measures from it.
    this.lastSend = Date.now();
    this.countDown();
    this.takeMessages();
    return true;
  }

  /** Those of the channel that the person is on now. */
  readonly takeMessages = (): void => {
    const { holder, partner } = this;
    const room = joinedChannelId(this.store);
    const names = DirectoryNames.instance;
    // Compares people and not connections: a colleague who comes back over a new socket stays in
    // the same conversation.
    const them = names.whoIsOver(partner?.socketId ?? null);
    // A private message belongs here in two cases: the person sent it to them, or they sent it to
    // the person. What others write privately is left out.
    const all: readonly PttMessage[] = partner
      ? holder.privateMessages.filter(
          ({ socketId, receiver }) =>
            (holder.isOwn(socketId) && names.whoIsOver(receiver) === them) ||
            (holder.isOwn(receiver) && names.whoIsOver(socketId) === them),
        )
      : holder.messages;
    this.lines.next(
      all
        .filter((one) => one.room === room)
        .map((one) => {
          const { name, message, socketId } = one;
          // Asked of the holder and not compared with the stored id, so lines from an earlier
          // connection remain the person's own.
          const mine = holder.isOwn(socketId);
          return {
            id: this.idOf(one),
            name: names.labelOver(socketId, name),
            text: message ?? '',
            mine,
            posesAsTheSystem: !mine && Cli008ChatWorkflowGuard.isProtectedIdentity(name?.valueOf() ?? null),
          };
        }),
    );
  };

  private idOf(message: PttMessage): number {
    // Must be ?? and not ||, since the first id is 0 and would otherwise be given anew each time.
    // The counter only moves for a message without an id.
    const id = this.ids.get(message) ?? this.nextId++;
    this.ids.set(message, id);
    return id;
  }

  /**
   * Measures the wait anew at each tick instead of counting down a number, so a late timer or a
   * changed clock corrects itself.
   */
  private countDown(): void {
    const left = Cli008ChatWorkflowGuard.cooldownRemaining(this.attempt(''));
    this.cooldownLeft.next(left);
    clearTimeout(this.ticker);
    // Aims at the next whole second: 2400 ms left ticks after 400, and 2000 after a full 1000. At
    // null no further timer is set.
    if (left !== null) this.ticker = setTimeout(() => this.countDown(), left % 1000 || 1000);
  }

  /**
   * Reads the store at each call, so a changed name, channel or policy counts from the next
   * attempt on. The time of the last text goes only into the field for this kind of chat.
   */
  private attempt(text: string): ChatAttempt {
    const isPrivate = this.partner !== null;
    return {
      text,
      isPrivate,
      lastPrivateSend: isPrivate ? this.lastSend : null,
      lastChannelSend: isPrivate ? null : this.lastSend,
      policy: CustomerFeaturePolicySnapshot.fromPrefs(this.store),
      room: joinedChannelId(this.store),
      displayName: this.stored('display_name'),
      socketId: this.stored('socket_id'),
      receiverSocketId: this.partner?.socketId ?? '',
    };
  }

  private stored(key: 'display_name' | 'socket_id'): string {
    return this.store.getStringValue(key) ?? '';
  }
}

/**
 * A wait is named before any other reason. It is rounded down but is at least one second: 1500 ms
 * gives 1s, and so does 400 ms.
 */
function refusalInWords({ code, cooldownLeft }: Cli008ChatWorkflowDecision): string {
  if (cooldownLeft !== null) {
    return `Please wait ${Math.max(1, Math.floor(cooldownLeft / 1000))}s before sending another message.`;
  }
  switch (code) {
    case 'chat_room_required':
      return t('ptt.chatRequired');
    case 'chat_identity_required':
      return 'Choose an approved operator name before using chat.';
    case 'chat_receiver_required':
      return 'Select a valid participant before starting private chat.';
    case 'protected_bot_identity':
      return 'Reserved Corvane system identities cannot be used for outgoing chat.';
    default:
      return t('ptt.featureUnavailable');
  }
}
