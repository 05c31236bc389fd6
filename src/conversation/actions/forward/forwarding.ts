/*
 * Passes messages on to another conversation and tells the person how it went. Both exported
 * functions differ only in their words for a failure and share one path. All sendings are begun at
 * once, but each waits for the one before it, and the results are gathered when the last is done.
 * The keys of those that arrived are then kept or forgotten together, a toast is shown, and the
 * open conversation is refreshed if it was the target.
 */
import Forward from '~icons/material-symbols/forward-rounded';
import { sayIfCutOff } from '../../../account/visit/sayIfCutOff.ts';
import { type ChatFailure, mayHaveArrived, notDone } from '../../../chat/ChatResult.ts';
import { Outbox } from '../../../chat/outbox/Outbox.ts';
import { theirOwnReason } from '../../../chat/outbox/sendingWords.ts';
import { SecondTries } from '../../../chat/SecondTries.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { keyOf } from '../../../messages/ConversationId.ts';
import { isNotToBeKept } from '../../../messages/mediaOf.ts';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../../thread/ChatThread.ts';
import type { ForwardTarget } from './ForwardTarget.ts';

/**
 * What the wording of a failure depends on; it is worked out once all results are in.
 */
interface Failure {
  /** By whoever sent it. */
  readonly someRefused: boolean;
  readonly noneSent: boolean;
}

export function forwardOne(thread: ChatThread, message: ChatMessage, target: ForwardTarget): Promise<void> {
  return goOrSay(thread, [message], target, ({ someRefused }) =>
    someRefused
      ? 'This one cannot be passed on: the person who sent it asked for it not to be kept.'
      : 'That message was not passed on. Try again.',
  );
}

export function forwardChosen(
  thread: ChatThread,
  messages: readonly ChatMessage[],
  target: ForwardTarget,
): Promise<void> {
  return goOrSay(thread, messages, target, ({ someRefused, noneSent }) => {
    if (!someRefused) return `${noneSent ? 'They' : 'Some of them'} were not passed on. Try again.`;
    return noneSent
      ? 'That cannot be passed on: the person who sent it asked for it not to be kept.'
      : 'Some of them cannot be passed on: the person who sent them asked for them not to be kept.';
  });
}

const goOrSay: typeof forward = (thread, ...what) =>
  sayIfCutOff(thread.visit, { thing: 'forwarded' }, () => forward(thread, ...what));

/** One after the other, so that they arrive in their order. Leaving the conversation doesn't stop it; the account's end does. */
async function forward(
  thread: ChatThread,
  messages: readonly ChatMessage[],
  { conversation, name }: ForwardTarget,
  wordsFor: (failure: Failure) => string,
): Promise<void> {
  const tries = SecondTries.of(thread.visit);
  const sendOne = async (message: ChatMessage, before: Promise<unknown>) => {
    const { id } = message;
    // Names the same message to the same conversation alike each time, whatever the key, so a
    // second try can be matched with the first.
    const what = `forward ${id} ${keyOf(conversation)}`;
    let key = `fwd-${id}-${Date.now() * 1000}`;
    // The key handed in here replaces the one made above, so the request, `keep` and `forget` all
    // go by the same one.
    const result = await tries.send(what, key, async (firstKey) => {
      key = firstKey;
      // A failed sending still resolves with its result, so it holds up the next one but does not
      // stop it.
      await before;
      return thread.chat.forward(conversation, id, key);
    });
    // Until all have arrived, they are sent again together.
    if (result.kind === 'ok') tries.keep(what, key);
    return { message, key, result };
  };
  // Each has its key from the press on: they may be passed on again while the first of them hangs.
  const sendings: ReturnType<typeof sendOne>[] = [];
  const linesBefore = Outbox.of(thread.visit, conversation).sendWhatWaits();
  // With three messages, the first waits for the lines still in the outbox, the second for the
  // first and the third for the second.
  for (const message of messages) sendings.push(sendOne(message, sendings.at(-1) ?? linesBefore));

  let someRefused = false;
  const arrived: string[] = [];
  const failures: ChatFailure[] = [];
  for (const { message, key, result } of await Promise.all(sendings)) {
    // One dropped result ends the whole without a toast, and no key is forgotten.
    if (result.kind === 'dropped') return;
    if (result.kind === 'ok') arrived.push(key);
    else failures.push(result);
    // A forbidden answer alone is not enough: the message itself must be marked as not to be kept,
    // else the general words are used.
    someRefused ||= result.kind === 'refused' && result.why === 'forbidden' && isNotToBeKept(message);
  }

  // If two of three arrived and the third is undecided, both keys stay for a joint second try. If
  // the third was clearly refused, they are forgotten, and the next press is a new forwarding.
  if (!failures.some(isUndecided)) for (const key of arrived) tries.forget(key);
  const sent = arrived.length;
  const toasts = AppNotifications.instance;
  if (sent > 0) toasts.success(`${sent === 1 ? 'Sent' : `${sent} sent`} to ${name}`, { icon: Forward });
  if (failures.length > 0) {
    const why = wordsFor({ someRefused, noneSent: sent === 0 });
    // A failure that may have arrived after all gets more careful words, unless a sender's wish
    // explains the refusal. A reason of the server's own goes before both.
    const unsure = failures.find((one) => one.kind !== 'refused' && mayHaveArrived(one));
    const otherwise = unsure && !someRefused ? notDone(unsure, why) : why;
    const words = failures.map(theirOwnReason).find(Boolean) ?? otherwise;
    toasts.error(words, { dedupeKey: 'chat-forward' });
  }
  // Only a message that landed in the conversation on the screen changes what is shown there.
  const landedHere = sent > 0 && keyOf(conversation) === keyOf(thread.inputs.conversation);
  if (landedHere && !thread.isClosed) await thread.loading.refresh();
}

/**
 * A refusal is a settled answer unless it too may have arrived; every other failure leaves the
 * matter open.
 */
const isUndecided = (failure: ChatFailure) => failure.kind !== 'refused' || mayHaveArrived(failure);
