/*
 * Asks before it rings everyone in a team, branch or group, then leaves the start of the call to
 * CallLauncher. The scope settles the wording, and whether a group id goes along. From the yes
 * until the attempt has settled the button is disabled, so that a second press cannot place the
 * same call again.
 */
import { useState } from 'react';
import GroupIcon from '~icons/material-symbols/groups-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { CallIconButton } from '../../calls/CallIconButton.tsx';
import { CallLauncher } from '../../calls/CallLauncher.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { useValue } from '../../ui/useValue.ts';

interface CallEverybodyButtonProps {
  conversation: ConversationId;
  isOffered: boolean;
}

/** Rings the whole team, branch or group. */
export function CallEverybodyButton({ conversation, isOffered }: CallEverybodyButtonProps) {
  const [isPlacing, setIsPlacing] = useState(false);
  const chats = GroupChats.of(useValue(AccountVisit.current));
  const { scope } = conversation;
  // A team word of "Crew" gives "Call your crew". A group has a title of its own and leaves the
  // word unused.
  const word = scope === 'team' ? chats.teamWord() : chats.branchWord();
  const title = scope === 'group' ? 'Call this group' : `Call your ${word.toLowerCase()}`;

  async function callEverybody() {
    const isWanted = await askQuestion({
      title,
      body: 'Everybody here will be rung at once, and everyone who answers will be in the same call together.',
      no: { label: 'Cancel' },
      yes: { label: 'Call', icon: <GroupIcon /> },
    });
    if (!isWanted) return;
    setIsPlacing(true);
    const groupId = conversation.scope === 'group' ? conversation.groupId : null;
    // Lifts the lock after a failed start too, or the button would stay disabled; the rejection
    // itself still passes on.
    await CallLauncher.startForConversation(groupId, scope).finally(() => setIsPlacing(false));
  }

  return (
    <CallIconButton
      isOffered={isOffered}
      icon={<GroupIcon aria-hidden="true" />}
      label={title}
      data-testid="conversation-group-call"
      disabled={isPlacing}
      onClick={callEverybody}
    />
  );
}
