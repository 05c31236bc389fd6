import { pendingChatPeer } from '../navigation/pendingChatPeer.ts';
import { framePath } from '../ui/pages/PageRoute.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { mayOpenPrivateChatOrSay } from './mayOpenPrivateChatOrSay.ts';

interface Where {
  /** The message to open at, in place of the newest. */
  openAt?: number;
  /** The system's messages, in place of a colleague's. */
  system?: boolean;
}

/** Leads from anywhere to a private conversation in the chat tab. */
export function openPrivateChat(
  userId: number,
  name: string,
  { openAt = 0, system = false }: Where = {},
): void {
  if (!mayOpenPrivateChatOrSay()) return;
  // First, or it would close the page that the tab opens for the request.
  void Pages.goTo(framePath);
  pendingChatPeer.next({ at: openAt, id: system ? 0 : userId, name, system });
}
