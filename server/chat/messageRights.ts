import { Refusal } from '../Refusal.ts';
import type { Chatter, Found } from './Chatter.ts';
import { disappears, isForPhonesOnly, mayBeKept, uploadOf } from './media/uploadsKept.ts';

/** What somebody may do with a message: the app offers just this, and the server does no more. */
export function messageRights(chatter: Chatter, { message, conversation }: Found) {
  const { kind } = message.content;
  const stands = !message.deleted;
  const isMine = message.senderId === chatter.person.id;
  const runsIt = conversation.group?.runBy.includes(chatter.person.id) ?? false;
  const writes = stands && !chatter.whyNotWrite(conversation);
  const upload = uploadOf(message);
  const isHeldBack = upload !== undefined && (isForPhonesOnly(upload) || !upload.allowSave);
  const isEditable = kind === 'text' || (upload?.kind === 'image' && !disappears(upload));
  return {
    reply: writes && chatter.may('chat_reply'),
    quote: writes && chatter.may('chat_reply') && chatter.may('chat_quote'),
    // Passed on, a call, a call for help or a live place would seem to be that of the one who passes it on.
    forward:
      stands &&
      !isHeldBack &&
      !['call', 'sos', 'live_location'].includes(kind) &&
      chatter.may('chat_forward'),
    copy: stands && chatter.may('chat_copy'),
    edit: writes && isMine && isEditable && !message.forwardedFrom && chatter.may('chat_edit'),
    delete: stands && (isMine || runsIt) && chatter.may('chat_delete_own'),
    delete_for_me: chatter.may('chat_delete_for_me'),
    select: chatter.may('chat_select_many'),
    react: stands && conversation.peer !== 'system' && chatter.may('chat_react'),
    pin: writes && chatter.may('chat_pin'),
    save: stands && mayBeKept(upload),
    info: stands && isMine,
    see_sos: stands && kind === 'sos' && (isMine || chatter.may('see_sos_details')),
  };
}

/** The message, if they may do that with it. */
export function messageFor(
  chatter: Chatter,
  right: keyof ReturnType<typeof messageRights>,
  id: unknown,
): Found {
  const found = chatter.find(id);
  if (!messageRights(chatter, found)[right]) throw new Refusal('customer_chat_not_allowed');
  return found;
}
