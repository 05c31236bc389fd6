/*
 * Shows the conversation with one colleague, or the system's messages, which have no user behind
 * them and so come without profile, call, request for help or writing. The peer card feeds the
 * presence and the picture, and the name where nothing better is known; the thread feeds the
 * messages, the search and the shared media. Emptying the chat goes through a question and the
 * server before the page closes.
 */
import Call from '~icons/material-symbols/call-outline';
import Close from '~icons/material-symbols/close-rounded';
import Delete from '~icons/material-symbols/delete-outline-rounded';
import Flag from '~icons/material-symbols/flag-outline-rounded';
import More from '~icons/material-symbols/more-vert';
import Person from '~icons/material-symbols/person-outline-rounded';
import Search from '~icons/material-symbols/search-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { CallIconButton } from '../../calls/CallIconButton.tsx';
import { CallLauncher } from '../../calls/CallLauncher.ts';
import { AskForHelpButton } from '../../conversation/help/AskForHelpButton.tsx';
import { openChatInformation } from '../../conversation/information/openChatInformation.tsx';
import { ChatThreadView } from '../../conversation/thread/ChatThreadView.tsx';
import { useChatThread } from '../../conversation/thread/useChatThread.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { InlineSearchField } from '../../ui/elements/InlineSearchField.tsx';
import { showActionMenu } from '../../ui/elements/showActionMenu.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { useIsOffline } from '../../ui/useIsOffline.ts';
import { useValue } from '../../ui/useValue.ts';
import { writeAReport } from '../../userReports/writeAReport.tsx';
import { askHowToEmpty } from '../askHowToEmpty.tsx';
import { showChatSafetySheet } from '../ChatSafetySheet.tsx';
import { emptyConversation } from '../emptyConversation.ts';
import { MayEmpty } from '../MayEmpty.ts';
import { openUserProfile } from '../openUserProfile.tsx';
import { PrivateAvatar } from '../PrivateAvatar.tsx';
import { ChatPageFrame } from './ChatPageFrame.tsx';
import type { ChatPageProps } from './ChatPageProps.ts';
import styles from './PrivateChatPage.module.css';
import { sharedMediaEntry } from './sharedMediaEntry.ts';
import { useChatSearch } from './useChatSearch.ts';
import { usePeerCard } from './usePeerCard.ts';

export interface PrivateChatPageProps extends ChatPageProps {
  peer: number | 'system';
  name: string;
  /** How many messages were unread when the page opened. */
  waitingCount?: number;
  /** The list of private conversations is out of date. */
  onConversationsChanged?: () => void;
}

/** The conversation with one colleague, or the system's messages. */
export function PrivateChatPage(props: PrivateChatPageProps) {
  const { peer, openAt = 0, waitingCount = 0, onConversationsChanged, onClose } = props;
  // Null stands for the system from here on. What needs a real person tests this, while the thread
  // and the emptying still take peer itself.
  const userId = peer === 'system' ? null : peer;
  const rights = usePermissions();
  const card = usePeerCard(userId);
  // A manager may give a colleague another name while the page is open.
  useValue(DirectoryNames.instance.changes);
  // The fallback handed to the directory is the name from the props, or the card's where that is
  // blank; ?? would let a blank name through. It is worked out on every render, so a card that
  // arrives late can still supply it.
  const name = DirectoryNames.instance.nameOr(props.name || card?.displayName || '', userId);
  const avatarUrl = card && avatarUrlOf(card);
  // Reading and sending hang on separate rights. To the system nothing can be sent whatever the
  // rights say, as no user is there to receive it.
  const thread = useChatThread(
    {
      conversation: { scope: 'private', peer },
      mayRead: rights.chatPrivate,
      peerName: name,
      openAt,
      waitingCount,
      openPerson: props.onOpenProfile,
      afterSend: () => onConversationsChanged?.(),
    },
    rights.privateSend && userId !== null,
  );
  const search = useChatSearch(thread, rights.allows('chat_search'));
  // The system has no other side to empty, so the right to empty both sides does not by itself
  // bring the delete entry there.
  const mayEmpty = userId === null ? MayEmpty.withNobodyThere(MayEmpty.of(rights)) : MayEmpty.of(rights);
  // No write callback goes along, because the card lies over this very conversation.
  const openProfile = userId === null ? null : () => void openUserProfile(userId);

  // Asks, empties on the server, tells of it, has the list refreshed and closes, in that order. A
  // question left unanswered or a failed request ends it early, with the page still open and no
  // word of success.
  async function emptyThisChat() {
    const how = await askHowToEmpty(mayEmpty, userId === null, name);
    // The question may stand for a long time. If the thread was closed meanwhile, nothing is sent.
    if (!how || !thread || thread.isClosed) return;
    if (!(await emptyConversation(thread.chat, peer, how))) return;
    AppNotifications.instance.success(how === 'both' ? 'Deleted for both of you' : 'Deleted', {
      icon: Delete,
    });
    onConversationsChanged?.();
    // The request took time too. If the page was left meanwhile, a second close could empty a pane
    // that already shows something else.
    if (!thread.isClosed) onClose();
  }

  // Passes true where the group page passes the right, because the menu entry that leads here is
  // there only with that right.
  function openSharedMedia() {
    const badge = (
      <PrivateAvatar {...{ name, avatarUrl, userId }} online={false} radius={30} system={false} />
    );
    if (thread) void openChatInformation(thread, { title: name, badge }, true);
  }

  // An entry that does not apply leaves false in its place, and the list goes to showActionMenu
  // with these gaps. Whoever reads the entries elsewhere has to skip them.
  const menu = [
    rights.allows('chat_search') && { icon: Search, title: 'Search in this chat', run: search.open },
    userId !== null && rights.allows('chat_shared_media') && { ...sharedMediaEntry, run: openSharedMedia },
    openProfile !== null && { icon: Person, title: 'View profile', run: openProfile },
    {
      icon: Flag,
      title: 'Report',
      // Without a card the safety sheet has nobody to show, so the report is written about the
      // conversation instead.
      run: () => (card ? showChatSafetySheet(card) : writeAReport('conversation')),
    },
    (mayEmpty.mine || mayEmpty.both) && {
      key: 'conversation-menu-delete',
      icon: Delete,
      title: 'Delete chat',
      subtitle: 'Empties it and closes it',
      danger: true,
      run: emptyThisChat,
    },
  ];

  // An open search puts its close button in place of call, help and menu. The call button is
  // otherwise drawn for the system as well, with isOffered false, since it is the way back into a
  // running call.
  return (
    <ChatPageFrame
      place={props.place}
      onBack={onClose}
      badge={
        <PrivateAvatar
          {...{ name, avatarUrl, userId }}
          online={card?.online ?? false}
          radius={17}
          system={userId === null}
        />
      }
      title={name}
      subtitle={card && <Presence card={card} />}
      about={openProfile ? { label: 'View profile', open: openProfile } : undefined}
      actions={
        search.isOpen ? (
          <IconButton icon={<Close aria-hidden="true" />} label="Close search" onClick={search.close} />
        ) : (
          <>
            <CallIconButton
              isOffered={userId !== null && rights.allows('call_start')}
              icon={<Call aria-hidden="true" />}
              label="Call"
              data-testid="chat-call"
              onClick={() => userId !== null && CallLauncher.confirmAndCall(name, userId)}
            />
            {userId !== null && (
              <AskForHelpButton conversation={{ scope: 'private', peer }} peerName={name} />
            )}
            <IconButton
              icon={<More aria-hidden="true" />}
              label="More"
              onClick={() => showActionMenu(menu)}
            />
          </>
        )
      }
      search={
        search.isOpen && (
          <InlineSearchField
            autoFocus
            hint="Search in this chat"
            text={search.text}
            onChanged={search.setText}
          />
        )
      }
    >
      {thread && <ChatThreadView thread={thread} />}
    </ChatPageFrame>
  );
}

function Presence({ card }: { card: PeerCard }) {
  // Asked first, because without a connection the card may be out of date and its "Online" would
  // mislead. After that online wins over the last time seen: a lastSeen of "10:15" is shown only
  // while online is false.
  if (useIsOffline()) return t('profile.youAreOffline');
  if (card.online) return <span className={styles.online}>Online</span>;
  return card.lastSeen ? `last seen ${card.lastSeen}` : 'Offline';
}
