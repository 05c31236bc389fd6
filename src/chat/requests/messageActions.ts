/*
 * Wraps the requests about single messages, so that callers get a ChatResult with a typed value or
 * only the outcome. Pinning, hiding and removing ask for retries, because doing them twice ends
 * the same.
 */
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { readReactionPeople, readReactions } from '../../messages/MessageReaction.ts';
import { readMessageInfo } from '../MessageInfo.ts';
import { act, onceMore, readFromChat, readWhatThereIs } from './askTheChat.ts';

/**
 * An answer without `data` is read as an empty object, not as a failure. No retries are asked for.
 */
export function react(visit: AccountVisit, message_id: number, emoji: string) {
  const body = { message_id, emoji };
  return readWhatThereIs(visit, 'react', { body }, (data) => readReactions(data.reactions));
}

export function whoReacted(visit: AccountVisit, message_id: number) {
  const body = { message_id };
  return readWhatThereIs(visit, 'reactions/who', { body }, (data) => readReactionPeople(data.people));
}

/**
 * `pinned` names the state wanted, not a switch of it, so a repeat can't undo the first try.
 */
export function pin(visit: AccountVisit, message_id: number, pinned: boolean) {
  return act(visit, 'pin', { ...onceMore, body: { message_id, pinned } });
}

export function hideForMe(visit: AccountVisit, message_ids: readonly number[]) {
  return act(visit, 'hide', { ...onceMore, body: { message_ids } });
}

export function removeForEveryone(visit: AccountVisit, message_ids: readonly number[]) {
  return act(visit, 'remove', { ...onceMore, body: { message_ids } });
}

export function info(visit: AccountVisit, message_id: number) {
  return readFromChat(visit, 'info', { body: { message_id } }, readMessageInfo);
}

/**
 * An `ok` result can still hold false: anything but a literal true in `sharing` counts as ended. A
 * missing `data` is a failure instead.
 */
export function stillSharing(visit: AccountVisit, message_id: number, latitude: number, longitude: number) {
  const body = { message_id, latitude, longitude, accuracy_m: 0 };
  return readFromChat(visit, 'live-location/moved', { body }, (data) => data.sharing === true);
}

export function stopSharing(visit: AccountVisit, message_id: number) {
  return act(visit, 'live-location/stop', { body: { message_id } });
}
