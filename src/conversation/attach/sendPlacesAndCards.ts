import { sayIfCutOff } from '../../account/visit/sayIfCutOff.ts';
import { type ChatResult, mayHaveArrived, notDone, valueOrNull } from '../../chat/ChatResult.ts';
import { LivePlaceKeeper } from '../../chat/LivePlaceKeeper.ts';
import { Outbox } from '../../chat/outbox/Outbox.ts';
import { theirOwnReason } from '../../chat/outbox/sendingWords.ts';
import type { OutgoingKind } from '../../chat/requests/writing.ts';
import { SecondTries } from '../../chat/SecondTries.ts';
import { locationWire } from '../../messages/ChatLocationMessage.ts';
import { keyOf } from '../../messages/ConversationId.ts';
import { clientKeyFor } from '../../messages/clientKeyFor.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { contactCardText } from '../../messages/SharedContact.ts';
import type { PlaceToSend } from '../../places/sheet/PlacePicker.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { turnedOff } from './AttachmentOptions.ts';

const closedKinds: Record<OutgoingKind['kind'], string> = {
  contact: turnedOff("Sending a colleague's card"),
  location: turnedOff('Sending a place'),
  live_location: turnedOff('Sharing where you are'),
};

const minute = 60_000;

export function sendTheirCard(thread: ChatThread, { userId, displayName }: PeerCard): Promise<void> {
  const body = contactCardText({ userId, name: displayName });
  return send(thread, { kind: 'contact', body }, body);
}

export function sendThePlace(thread: ChatThread, { isPicked, ...place }: PlaceToSend): Promise<void> {
  const kind = place.forSeconds > 0 ? 'live_location' : 'location';
  const outgoing = { ...place, kind, body: locationWire(place) } as const;
  // The position differs a little at each try. So a second try is known by what is meant, and goes under the same key.
  if (kind === 'live_location') return send(thread, outgoing, `for ${place.forSeconds} seconds`);
  // A picked point is always a new one: nobody hits the same twice.
  if (isPicked) return send(thread, outgoing, 'a point', 0);
  // After a minute they may have gone on.
  return send(thread, outgoing, 'where they are', minute);
}

/** `meant` is what the person means by it. Nothing is held for later: a place that arrives an hour late misleads. */
async function send(
  thread: ChatThread,
  outgoing: Omit<OutgoingKind, 'clientKey'>,
  meant: string,
  isTheSameFor?: number,
): Promise<void> {
  thread.writing.update({ error: null });
  thread.scrolling.goToTheFoot();
  const { conversation } = thread.inputs;
  const { kind } = outgoing;
  const linesBefore = Outbox.of(thread.visit, conversation).sendWhatWaits();
  const livePlaces = LivePlaceKeeper.of(thread.visit);
  const sendIt = () =>
    SecondTries.of(thread.visit).send(
      `${keyOf(conversation)} ${kind} ${meant}`,
      clientKeyFor(outgoing.body, 0),
      async (clientKey) => {
        const { forSeconds } = outgoing;
        const share = forSeconds ? livePlaces.begin(conversation, forSeconds, clientKey) : null;
        await linesBefore;
        // They may have ended it before it left, or blocked whom it was for.
        const result: ChatResult<number> = share?.isOver
          ? { kind: 'dropped' }
          : await thread.chat.sendKind(conversation, { ...outgoing, clientKey });
        // No load finds it for somebody who has left the conversation, or may not read it. Where no answer came, the server
        // may have it all the same.
        if (share) livePlaces.sent(share, mayHaveArrived(result) ? 0 : valueOrNull(result));
        return result;
      },
      isTheSameFor,
    );
  // The keeper of live places looks for those that were cut off.
  const result = await (kind === 'live_location'
    ? sendIt()
    : sayIfCutOff(thread.visit, { thing: kind }, sendIt));
  if (result.kind === 'dropped') return;
  if (result.kind === 'ok') return thread.attaching.showWhatArrived();

  const isClosed = result.kind === 'refused' && result.why !== 'other';
  const otherwise = isClosed
    ? closedKinds[kind]
    : notDone(result, 'That could not be sent. Try again in a moment.');
  const error = theirOwnReason(result) ?? otherwise;
  thread.writing.update({ error });
  if (!thread.isInSight) AppNotifications.instance.error(error);
}
