import { useMemo } from 'react';
import type { AppPermissions } from '../account/rights/AppPermissions.ts';
import { usePermissions } from '../account/rights/usePermissions.ts';
import { CallLauncher } from '../calls/CallLauncher.ts';
import { MembersDirectoryScreen } from '../people/screen/MembersDirectoryScreen.tsx';
import type { PeopleActions } from '../people/screen/PeopleActions.ts';
import { useFewToasts } from '../ui/toasts/useFewToasts.ts';
import { openPrivateChat } from './openPrivateChat.ts';
import { openTheConversationHere } from './openTheConversationHere.tsx';
import { openUserProfile } from './openUserProfile.tsx';

export interface PeopleScreenProps {
  /** The chat stands beside it and shows the conversations. Otherwise they open over the list, and lead back to it. */
  besideTheChat?: boolean;
}

/** The directory with its ways to a conversation, a profile and a call: as a tab, and beside the talk button. */
export function PeopleScreen({ besideTheChat = false }: PeopleScreenProps) {
  const rights = usePermissions();
  const actions = useMemo(() => actionsWithin(rights, besideTheChat), [rights, besideTheChat]);
  // On a phone, a second one would reach down to the first person's buttons.
  useFewToasts(besideTheChat ? 2 : 1);
  return <MembersDirectoryScreen actions={actions} />;
}

function actionsWithin(rights: AppPermissions, besideTheChat: boolean): PeopleActions {
  const { mayOpenPrivateChat, groupCall } = rights;
  const openConversation = besideTheChat ? openPrivateChat : openTheConversationHere;
  return {
    onMessage: mayOpenPrivateChat ? ({ id, name }) => void openConversation(id, name) : undefined,
    onGroupCall: groupCall ? (userIds) => void CallLauncher.confirmAndStartGroup(userIds) : undefined,
    onOpenProfile: ({ id }) => void openUserProfile(id, (name) => openConversation(id, name)),
  };
}
