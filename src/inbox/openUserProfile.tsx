import { notBuiltYet } from '../notBuiltYet.ts';
import type { PersonToOpen } from './pages/ChatPageProps.ts';

export interface ProfileActions {
  onMessage?: (() => void) | undefined;
  /** Private chats are closed for the one who looks. */
  messageClosed?: boolean;
}

export async function openUserProfile(_person: PersonToOpen, _actions: ProfileActions = {}): Promise<void> {
  notBuiltYet('profile');
}
