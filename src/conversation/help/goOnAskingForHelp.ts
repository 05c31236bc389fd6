import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { Pressed } from '../../account/visit/Unfinished.ts';
import { isVoiceExpected } from '../../chat/isVoiceExpected.ts';
import { SecondTries } from '../../chat/SecondTries.ts';
import { readBool, readInt } from '../../host/readers.ts';
import { readConversationId } from '../../messages/ConversationId.ts';
import {
  addTheirVoice,
  type Call,
  isDone,
  type SentCall,
  sayItWent,
  send,
  whileUnderWay,
} from './askForHelp.tsx';

/** The page was killed before anybody was known to have heard, or before their voice was sent. */
export async function goOnAskingForHelp(visit: AccountVisit, asked: Pressed): Promise<void> {
  const { id: clientKey, what } = asked;
  const conversation = readConversationId(what.conversation);
  if (!conversation) return;
  const call: Call = { visit, conversation, clientKey, tries: new SecondTries() };
  call.tries.keep('help', clientKey);
  const sendIt = () => send(call);
  // Later, whoever presses means a new call: under its old key, this one may ring nobody.
  const sent = readSent(what) ?? (await (isVoiceExpected(asked) ? whileUnderWay(call, sendIt) : sendIt()));
  if (!sent) return;
  if (isVoiceExpected(asked)) return addTheirVoice(call, sent, () => true);
  isDone(call);
  sayItWent(call, { voice: true, position: !sent.position });
}

function readSent({ messageId, isLive }: Pressed['what']): SentCall | null {
  const [id, live] = [readInt(messageId), readBool(isLive)];
  return id === null ? null : { messageId: id, position: live === null ? null : { isLive: live } };
}
