/*
 * Fills a practice server's organisation up to the sizes in `large`, then gives "amara"
 * conversations with the added volunteers. The volunteers have to be there first, since the
 * conversations are picked from them by name.
 */
import { addMessage } from '../../server/chat/messages.ts';
import { chatterCalled, scopeKeys } from '../../server/chat/verbs.fixture.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { addVolunteers } from '../../server/people/verbs.fixture.ts';

/**
 * Totals, not additions: what the organisation already has counts towards the people, channels and
 * groups.
 */
export const large = { people: 3000, channels: 60, groups: 152, conversations: 400, unread: 300 };

/** Makes the practice organisation one of the largest, with "amara" as somebody who belongs to very much of it. */
export function enlarge(server: PracticeServer): void {
  const { organisation } = server;
  const [everywhere] = organisation.channels;
  const members = organisation.people.slice(0, 6).map(({ id }) => id);
  addVolunteers(organisation, large.people - organisation.people.length);
  // Copies the first channel under a new id and name; without a first channel none is added.
  // Nested values are shared between the copies.
  for (let number = organisation.channels.length; everywhere && number < large.channels; number++) {
    organisation.channels.push({ ...everywhere, id: String(1000 + number), name: `Channel ${number}` });
  }
  for (let number = organisation.chat.groups.length; number < large.groups; number++) {
    organisation.chat.groups.push({
      id: 1000 + number,
      name: `Group ${number}`,
      icon: 'flag',
      about: '',
      members,
      runBy: members,
      announcesOnly: false,
      prepared: [],
    });
  }
  const chatter = chatterCalled(server, 'amara');
  const others = organisation.people.filter(({ name }) => name.startsWith('Volunteer'));
  for (const [place, { id, handle }] of others.slice(0, large.conversations).entries()) {
    const conversation = chatter.conversation(scopeKeys(server, { to: handle }));
    const message = addMessage(organisation.chat, conversation, {
      senderId: id,
      body: `Here is report ${id}.`,
    });
    // Places 0 to 299 keep their receipts as they were made; places 300 to 399 are marked as read.
    if (place >= large.unread) for (const receipt of message.receipts) receipt.readAt = new Date();
  }
}
