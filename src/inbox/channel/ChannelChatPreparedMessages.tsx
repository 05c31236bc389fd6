/*
 * Offers prepared messages above the composer and sends a picked one straight through the chat,
 * under the same guard as a typed text. The bar appears only if the general switch, the switch for
 * this kind of chat and the policy all agree. While a wait runs it stays in place but is disabled.
 */
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { GlobalPreparedMessages } from '../../chat/prepared/GlobalPreparedMessages.ts';
import { OperatorPreparedMessages } from '../../chat/prepared/OperatorPreparedMessages.ts';
import { mergePreparedMessages } from '../../chat/prepared/PreparedMessage.ts';
import { PreparedMessagesSettings } from '../../chat/prepared/PreparedMessagesSettings.ts';
import { PreparedMessagesBar } from '../../conversation/composer/prepared/PreparedMessagesBar.tsx';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useValue } from '../../ui/useValue.ts';
import type { ChannelChat } from './ChannelChat.ts';

/** The prepared messages, where both the organisation and the person's own switches allow them. */
export function ChannelChatPreparedMessages({ chat }: { chat: ChannelChat }) {
  const { on, inPrivate, inGroups, mineToo } = useValue(PreparedMessagesSettings.instance.choices);
  const visit = useValue(AccountVisit.current);
  const operators = useValue(OperatorPreparedMessages.of(visit).general);
  const mine = useValue(GlobalPreparedMessages.of(visit).mine);
  const cooldownLeft = useValue(chat.cooldownLeft);
  const policy = CustomerFeaturePolicySnapshot.fromPrefs(prefs());
  // Private chats and the whole channel have separate switches and separate rights, and both must
  // agree for the kind at hand.
  const isWantedHere = chat.partner
    ? inPrivate && policy.allows('privateChat')
    : inGroups && policy.allows('channelChat');
  // Comes after all the hooks, which must run even when nothing is shown. The prepared messages
  // need a right of their own, besides the one for the chat.
  if (!on || !isWantedHere || !policy.allows('preparedMessages')) return null;
  return (
    <PreparedMessagesBar
      messages={mergePreparedMessages(operators, mineToo, mine)}
      enabled={cooldownLeft === null}
      onPick={({ text }) => chat.send(text)}
    />
  );
}
