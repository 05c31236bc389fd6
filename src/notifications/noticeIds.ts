import type { AppAlert } from '../messages/alerts/AppAlert.ts';

// Fixed, so that the phone's unseen page, and any later run of the app, replaces or withdraws the same notification.

export const noticeIds = {
  emergency: 908180,
  call: 908181,
  /** Nothing is shown under it any more, but it goes with the messages. */
  allMessages: 908182,
  channel: 908184,
  missedCall: 908185,
  ownSos: 908186,
  newProof: 908187,
  update: 908189,
} as const;

export function idForAlert({ kind, messageId, noticeId, wakeId }: AppAlert): number {
  if (kind !== 'message' && kind !== 'broadcast') return noticeIds[kind];
  const key = messageId >= 1 ? `m${messageId}` : noticeId ? `n${noticeId}` : `a${wakeId}`;
  return (kind === 'message' ? 910_000_000 : 920_000_000) + (fnv1a(key) & 0x7ffff);
}

/** A message or a notice, or an alarm of the branch that came as one. Of everything else there is one at a time. */
export const isOneOfMany = (id: number): boolean => id >= 910_000_000;

export const idForTransfer = (key: string): number => 908200 + (fnv1a(key) % 60);

function fnv1a(text: string): number {
  let hash = 0x811c9dc5;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  return hash >>> 0;
}
