import { useMemo } from 'react';
import type { AppPermissions } from '../account/rights/AppPermissions.ts';
import { usePermissions } from '../account/rights/usePermissions.ts';
import { CallLauncher } from '../calls/CallLauncher.ts';
import type { DirectoryMember } from '../people/DirectoryMember.ts';
import { MembersDirectoryScreen } from '../people/screen/MembersDirectoryScreen.tsx';
import type { PeopleActions } from '../people/screen/PeopleActions.ts';
import { openPrivateChat } from './openPrivateChat.ts';
import { openUserProfile } from './openUserProfile.tsx';

/** The directory with its ways to a conversation, a profile and a call: as a tab, and beside the talk button. */
export function PeopleScreen() {
  const rights = usePermissions();
  const actions = useMemo(() => actionsWithin(rights), [rights]);
  return <MembersDirectoryScreen actions={actions} />;
}

function actionsWithin({ mayOpenPrivateChat, callStart, groupCall }: AppPermissions): PeopleActions {
  const write = ({ id, name }: DirectoryMember) => openPrivateChat(id, name);
  return {
    onMessage: mayOpenPrivateChat ? write : undefined,
    onGroupCall: groupCall ? (userIds) => void CallLauncher.confirmAndStartGroup(userIds) : undefined,
    onOpenProfile(member) {
      const { id: userId, name } = member;
      const ways = {
        onMessage: mayOpenPrivateChat ? () => write(member) : undefined,
        messageClosed: !mayOpenPrivateChat,
        onCall: callStart ? () => void CallLauncher.confirmAndCall(name, userId) : undefined,
      };
      void openUserProfile({ userId, name }, ways);
    },
  };
}
