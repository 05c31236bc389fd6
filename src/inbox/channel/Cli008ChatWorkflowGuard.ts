/*
 * Decides whether one chat message may go out and, if not, names the first rule that stands in its
 * way. `evaluate` asks the account's policy first, then checks the room, the sender, the receiver,
 * the cooldown and the text, and stops at the first refusal. It keeps no state: the times of the
 * last sends come in with each attempt, so whoever sends has to record them. `cooldown` and
 * `cooldownRemaining` need no whole attempt and can also serve a countdown.
 */
import type { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { ago } from '../../host/ago.ts';

export interface Cli008ChatWorkflowDecision {
  readonly allowed: boolean;
  readonly code: string;
  /** In milliseconds; only where a cooldown is the reason. */
  readonly cooldownLeft: number | null;
}

/** Times are in milliseconds since the epoch. */
export interface SendTimes {
  readonly isPrivate: boolean;
  readonly lastPrivateSend: number | null;
  readonly lastChannelSend: number | null;
}

export interface ChatAttempt extends SendTimes {
  readonly text: string;
  readonly policy: Pick<CustomerFeaturePolicySnapshot, 'decision'>;
  readonly room: string;
  readonly displayName: string;
  readonly socketId: string;
  readonly receiverSocketId: string;
}

/**
 * Names are compared in lower case with single spaces, so an entry written in any other way would
 * never match.
 */
const reservedNames = ['corvane system', 'corvane bot', 'system bot'];

const refused = (code: string, cooldownLeft: number | null = null) => ({
  allowed: false,
  code,
  cooldownLeft,
});

/** Whether a text may go out over the channel's connection now. */
export const Cli008ChatWorkflowGuard = {
  evaluate(attempt: ChatAttempt): Cli008ChatWorkflowDecision {
    const { isPrivate, text, policy, room, displayName, socketId, receiverSocketId } = attempt;
    const feature = policy.decision(isPrivate ? 'privateChat' : 'channelChat');
    if (!feature.allowed) return refused(feature.reason);
    if (!room.trim()) return refused('chat_room_required');
    if (!socketId.trim() || !displayName.trim()) return refused('chat_identity_required');
    if (Cli008ChatWorkflowGuard.isProtectedIdentity(displayName)) return refused('protected_bot_identity');
    if (isPrivate && !receiverSocketId.trim()) return refused('chat_receiver_required');
    // Asked before the text is looked at: an empty message during a cooldown is refused for the
    // cooldown, with the time left.
    const left = Cli008ChatWorkflowGuard.cooldownRemaining(attempt);
    if (left !== null) return refused(isPrivate ? 'private_chat_cooldown' : 'channel_chat_cooldown', left);
    if (!text.trim()) return refused('chat_message_required');
    return { allowed: true, code: 'allowed', cooldownLeft: null };
  },

  cooldown: (isPrivate: boolean): number => (isPrivate ? 5000 : 3000),

  // Null means that nothing has to be waited for, and 0 is never given. A private send 2,000 ms
  // ago leaves 5000 - 2000 = 3000; from 5,000 ms on, or with no send yet, the answer is null.
  // Private and channel sends don't hold each other up.
  cooldownRemaining({ isPrivate, lastPrivateSend, lastChannelSend }: SendTimes): number | null {
    const last = isPrivate ? lastPrivateSend : lastChannelSend;
    const left = last === null ? 0 : Cli008ChatWorkflowGuard.cooldown(isPrivate) - ago(last);
    return left > 0 ? left : null;
  },

  // "  Corvane   BOT " becomes "corvane bot" and is reserved. Null counts as an empty name, which
  // is not in the list.
  isProtectedIdentity: (name: string | null): boolean =>
    reservedNames.includes((name ?? '').toLowerCase().trim().replace(/\s+/g, ' ')),
};
