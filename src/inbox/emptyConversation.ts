import ErrorIcon from '~icons/material-symbols/error-outline-rounded';
import type { CustomerChatService } from '../chat/CustomerChatService.ts';
import type { Peer } from '../chat/requests/scopeParams.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import type { HowToEmpty } from './MayEmpty.ts';

/** Whether the server has emptied it. A failure is told. */
export async function emptyConversation(
  chat: Pick<CustomerChatService, 'clearConversation'>,
  peer: Peer,
  how: HowToEmpty,
): Promise<boolean> {
  const { kind } = await chat.clearConversation(peer, how === 'both');
  if (kind !== 'ok' && kind !== 'dropped') {
    AppNotifications.instance.warning('That chat could not be deleted.', { icon: ErrorIcon });
  }
  return kind === 'ok';
}
