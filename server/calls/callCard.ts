/*
 * Leaves a message about a finished direct call in the private conversation of the two and tells
 * its members. The call must have its end and final states by then, since outcome, seconds and
 * receipt are read from them.
 */
import { conversationsOf, namedIn } from '../chat/Conversation.ts';
import { addMessage, tellMembers } from '../chat/messages.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { outcomeFor, secondsTalkedBy } from './outcomes.ts';
import type { Call } from './records.ts';

/** A call between two stands in their conversation, as the caller's. Only one that was missed waits to be read. */
export function writeCallCard(server: PracticeServer, call: Call): void {
  const { organisation } = server;
  const [callee] = call.callees;
  const caller = organisation.people.find(({ id }) => id === call.caller.personId);
  const asked = { scope: 'private', recipient_user_id: callee?.personId };
  const conversation = caller && namedIn(asked, conversationsOf(organisation, caller));
  if (!conversation || !callee) return;
  // A cancelled call counts here as well, because a callee who still rings is set to missed before
  // the card is written.
  const seenAt = callee.state === 'missed' ? null : new Date();
  const message = addMessage(organisation.chat, conversation, {
    senderId: caller.id,
    body: 'Call',
    content: {
      kind: 'call',
      callId: call.id,
      outcome: outcomeFor(call, call.caller),
      seconds: secondsTalkedBy(call, call.caller),
    },
    receipts: [{ personId: callee.personId, deliveredAt: seenAt, readAt: seenAt }],
  });
  tellMembers(server, { message, conversation }, 'sent');
}
