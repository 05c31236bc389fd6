import { pushPage } from '../ui/pages/pushPage.ts';
import { mayOpenPrivateChatOrSay } from './mayOpenPrivateChatOrSay.ts';
import { openUserProfile } from './openUserProfile.tsx';
import { PrivateChatPage } from './pages/PrivateChatPage.tsx';

/** Opens a private conversation over whatever is on screen, and ends when it is closed. */
export async function openTheConversationHere(userId: number, name: string): Promise<void> {
  if (!mayOpenPrivateChatOrSay()) return;
  await pushPage(
    (close) => (
      <PrivateChatPage
        peer={userId}
        name={name}
        onOpenProfile={(person) => void openUserProfile(person)}
        onClose={close}
      />
    ),
    { name: 'conversation' },
  );
}
