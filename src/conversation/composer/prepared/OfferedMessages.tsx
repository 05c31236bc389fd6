/*
 * Gathers the operator's and the person's own prepared messages for the thread's conversation and
 * sends the one that is tapped.
 */
import { GlobalPreparedMessages } from '../../../chat/prepared/GlobalPreparedMessages.ts';
import { OperatorPreparedMessages } from '../../../chat/prepared/OperatorPreparedMessages.ts';
import { mergePreparedMessages } from '../../../chat/prepared/PreparedMessage.ts';
import { PreparedMessagesSettings } from '../../../chat/prepared/PreparedMessagesSettings.ts';
import { useValue } from '../../../ui/useValue.ts';
import type { ChatThread } from '../../thread/ChatThread.ts';
import { PreparedMessagesBar } from './PreparedMessagesBar.tsx';

/** The prepared messages of one conversation, where the person's switches allow them. */
export function OfferedMessages({ thread }: { thread: ChatThread }) {
  const { conversation } = thread.inputs;
  const { on, inPrivate, inGroups, mineToo } = useValue(PreparedMessagesSettings.instance.choices);
  const mine = useValue(GlobalPreparedMessages.of(thread.visit).mine);
  const operators = OperatorPreparedMessages.of(thread.visit);
  // The values are not used here: subscribing renders the bar again when they change, as
  // `forConversation` is a plain call.
  useValue(operators.general);
  useValue(operators.byGroup);
  const { sending, edit } = useValue(thread.writing.state);
  const cooldown = useValue(thread.writing.cooldown.state);

  // Any scope but private counts as a group. This return must stay below the hooks, which React
  // needs in the same order at each render.
  if (!on || !(conversation.scope === 'private' ? inPrivate : inGroups)) return null;
  return (
    <PreparedMessagesBar
      messages={mergePreparedMessages(operators.forConversation(conversation), mineToo, mine)}
      enabled={!sending && !edit && cooldown.left === 0}
      onPick={(message) => void thread.writing.sendPrepared(message)}
    />
  );
}
