/*
 * Draws the conversation of a channel, team, branch or group inside the shared chat frame. The
 * card brings the title, the conversation and what may be read and written there; useChatThread
 * makes the thread from it, which the messages, the search and the information page share. Rights
 * decide which actions stand in the header. Where neither reading nor writing is allowed, a note
 * with a lock takes the place of the messages.
 */
import type { CSSProperties } from 'react';
import Close from '~icons/material-symbols/close-rounded';
import Lock from '~icons/material-symbols/lock-outline';
import More from '~icons/material-symbols/more-vert';
import Search from '~icons/material-symbols/search-rounded';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { AskForHelpButton } from '../../conversation/help/AskForHelpButton.tsx';
import { openChatInformation } from '../../conversation/information/openChatInformation.tsx';
import { ChatThreadView } from '../../conversation/thread/ChatThreadView.tsx';
import { useChatThread } from '../../conversation/thread/useChatThread.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { InlineSearchField } from '../../ui/elements/InlineSearchField.tsx';
import { showActionMenu } from '../../ui/elements/showActionMenu.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { LivePulse } from '../LivePulse.tsx';
import { lookOf } from '../list/GroupChatTile.tsx';
import type { GroupChatCard } from '../tab/GroupChatCard.ts';
import { CallEverybodyButton } from './CallEverybodyButton.tsx';
import { ChatPageFrame } from './ChatPageFrame.tsx';
import type { ChatPageProps } from './ChatPageProps.ts';
import styles from './GroupChatPage.module.css';
import { sharedMediaEntry } from './sharedMediaEntry.ts';
import { useChatSearch } from './useChatSearch.ts';

export interface GroupChatPageProps extends ChatPageProps {
  card: GroupChatCard;
}

/** The conversation of the channel, the team, the branch or a group. */
export function GroupChatPage(props: GroupChatPageProps) {
  const { card, openAt = 0, onOpenProfile: openPerson, onClose } = props;
  const { conversation, title, subtitle, mayRead, mayWrite } = card;
  const rights = usePermissions();
  // The right to write goes in apart from the rest. Either right is enough for the thread to be
  // drawn below, so a conversation that may be written to but not read still gets its view.
  const thread = useChatThread({ conversation, mayRead, openAt, openPerson }, mayWrite);
  // The hook is given the right as well, so that an open search closes when the right is
  // withdrawn. Hiding the button alone would leave the field standing.
  const search = useChatSearch(thread, rights.allows('chat_search'));
  const [Icon, colour] = lookOf(card);
  // React's style type has no custom properties, hence the cast. Badge, large badge and live mark
  // take the same object.
  const tinted = { '--colour': colour } as CSSProperties;

  // Serves both the tap on the header and the shared media entry of the menu. Without a thread
  // there is nothing to tell about, and the tap does nothing.
  function openWhatThisIs() {
    const badge = (
      <span className={styles.badge} style={tinted} data-large>
        <Icon aria-hidden="true" />
      </span>
    );
    if (thread)
      void openChatInformation(thread, { title, subtitle, badge }, rights.allows('chat_shared_media'));
  }

  // The call button is mounted for the channel too, with isOffered false, because CallIconButton
  // also leads back into a running call.
  return (
    <ChatPageFrame
      place={props.place}
      onBack={onClose}
      badge={
        <span className={styles.badge} style={tinted}>
          <Icon aria-hidden="true" />
        </span>
      }
      title={title}
      mark={
        card.live && (
          <span className={styles.live} style={tinted}>
            <LivePulse /> <span>Live</span>
          </span>
        )
      }
      subtitle={subtitle}
      about={{ label: 'What this conversation is', open: openWhatThisIs }}
      actions={
        <>
          <AskForHelpButton conversation={conversation} />
          {rights.allows('chat_search') && (
            <IconButton
              icon={search.isOpen ? <Close aria-hidden="true" /> : <Search aria-hidden="true" />}
              label={search.isOpen ? 'Close search' : 'Search messages'}
              onClick={search.isOpen ? search.close : search.open}
            />
          )}
          <CallEverybodyButton
            conversation={conversation}
            isOffered={conversation.scope !== 'channel' && rights.allows('call_start')}
          />
          {rights.allows('chat_shared_media') && (
            <IconButton
              icon={<More aria-hidden="true" />}
              label="More"
              data-testid="group-chat-menu"
              onClick={() =>
                showActionMenu([{ ...sharedMediaEntry, key: 'group-chat-shared-media', run: openWhatThisIs }])
              }
            />
          )}
        </>
      }
      search={
        search.isOpen && (
          <InlineSearchField autoFocus hint="Search messages" text={search.text} onChanged={search.setText} />
        )
      }
    >
      {mayRead || mayWrite ? (
        thread && <ChatThreadView thread={thread} />
      ) : (
        <CenteredNote icon={Lock} body={t('ptt.sectionBlockedSubtitle')} />
      )}
    </ChatPageFrame>
  );
}
