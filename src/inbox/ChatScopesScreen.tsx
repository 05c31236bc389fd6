/*
 * Draws the chat tab of the current account: a search field above the list or the results, and the
 * open conversation. The account's rights are looked at first, and whoever may not chat here gets
 * a note that says why. For the others, the tab measures its own width and puts the conversation
 * beside the list or in its place. Which conversation is open and what is searched for is kept in
 * the ChatTab, which the components here read and call, so neither depends on what is drawn.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import BubbleIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { keyOf } from '../messages/ConversationId.ts';
import { CenteredNote } from '../ui/elements/CenteredNote.tsx';
import { InlineSearchField } from '../ui/elements/InlineSearchField.tsx';
import { MeasuredSize } from '../ui/elements/MeasuredSize.tsx';
import { useBackStop } from '../ui/pages/thisPage.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { useScreenSecurity } from '../ui/useScreenSecurity.ts';
import { useValue } from '../ui/useValue.ts';
import styles from './ChatScopesScreen.module.css';
import { ChatListView } from './list/ChatListView.tsx';
import { OpenChatPage } from './OpenChatPage.tsx';
import { SearchResults } from './search/SearchResults.tsx';
import type { ChatTab } from './tab/ChatTab.ts';
import { conversationOf } from './tab/OpenChat.ts';
import { useChatTab } from './useChatTab.ts';

/** From this width of its own on, the tab has room for a conversation beside the list. */
const twoPanesFrom = 720;

/** The chat tab: every conversation of the account, and the search through them. */
export function ChatScopesScreen() {
  useScreenSecurity('chat', { secure: false });
  const visit = useValue(AccountVisit.current);
  // With the scope as key, another account gets new components throughout, and no state of the one
  // before is carried over.
  return visit && <OfTheAccount key={visit.scopeId} visit={visit} />;
}

function OfTheAccount({ visit }: { visit: AccountVisit }) {
  const tab = useChatTab(visit);
  const isGuest = useValue(GuestVisit.live) !== null;
  // Matters for guests alone: they need a channel among their cards, while others get in by their
  // right.
  const isOnAChannel = useValue(tab.cards).some((card) => card.conversation.scope === 'channel');
  const { chatTab } = useValue(tab.rights);
  if (chatTab && (!isGuest || isOnAChannel)) return <Panes tab={tab} />;
  // With the right to chat, only a guest without a channel gets this far. Both values are
  // followed, so the note gives way to the panes as soon as a channel's card comes.
  const why = chatTab
    ? 'The chat of your channel opens here once you connect to it on the Talk screen.'
    : t('ptt.chatDisabledSubtitle');
  return (
    <div className={styles.screen}>
      <CenteredNote icon={LockIcon} body={why} />
    </div>
  );
}

function Panes({ tab }: { tab: ChatTab }) {
  // Undefined until the first measurement, and until then nothing is drawn inside, so that a wide
  // window doesn't show the narrow layout first. A width of 719 gives one pane, 720 gives two.
  const [hasTwoPanes, setHasTwoPanes] = useState<boolean>();
  const chat = useValue(tab.chats.inPane);
  const key = chat && keyOf(conversationOf(chat));
  const coversTheList = chat !== null && !hasTwoPanes;
  // Going back closes the conversation only where it covers the list. Beside the list this answers
  // false and leaves it open.
  useBackStop(() => {
    if (coversTheList) tab.chats.closePane();
    return coversTheList;
  });
  useTheRowAgain(coversTheList);
  // A covered list is hidden, not removed, so it keeps its state for the return. Crossing the
  // width with a conversation open changes only its place: the page keeps its key and its position
  // in the tree, and so is not built anew.
  return (
    <MeasuredSize
      className={styles.measured}
      onSizeChanged={({ width }) => setHasTwoPanes(width >= twoPanesFrom)}
    >
      {hasTwoPanes !== undefined && (
        <div className={styles.screen} data-two-panes={hasTwoPanes || undefined}>
          <div className={styles.column} hidden={coversTheList}>
            <ListOrResults tab={tab} selected={key} />
          </div>
          {(chat || hasTwoPanes) && (
            <div className={styles.pane}>
              {chat ? (
                <OpenChatPage
                  key={tab.chats.paneKey}
                  tab={tab}
                  chat={chat}
                  place={hasTwoPanes ? 'besideTheList' : 'inPlaceOfTheList'}
                  onClose={() => tab.chats.closePane()}
                />
              ) : (
                <CenteredNote
                  icon={BubbleIcon}
                  title="Your messages"
                  body="Pick a conversation to read it here."
                />
              )}
            </div>
          )}
        </div>
      )}
    </MeasuredSize>
  );
}

/**
 * Once the list is back, Tab goes on from the row that opened the conversation. The row doesn't keep the focus: beside
 * the talk button, the space bar is there to talk.
 */
function useTheRowAgain(listIsCovered: boolean): void {
  const opener = useRef<Element | null>(null);
  // A layout effect runs before the browser paints. By the time of an ordinary effect, the row
  // that was just hidden might have lost the focus and could no longer be noted.
  useLayoutEffect(() => {
    // The row gets its turn back only while the focus is on the body, which means nowhere. A field
    // that somebody has moved to meanwhile keeps it.
    if (listIsCovered) opener.current = document.activeElement;
    else if (opener.current instanceof HTMLElement && document.activeElement === document.body) {
      // The list must not jump to the row if it was scrolled elsewhere.
      opener.current.focus({ preventScroll: true });
      opener.current.blur();
    }
  }, [listIsCovered]);
}

function ListOrResults({ tab, selected }: { tab: ChatTab; selected: string | null }) {
  const field = useRef<HTMLInputElement>(null);
  const { query } = useValue(tab.search.state);
  // Changes only the hint here: without this right, it promises people and no messages.
  const maySearchMessages = useValue(tab.rights).allows('chat_search');
  // Spaces alone count as no search: the field keeps them, but the list stays. Starting a private
  // chat from the list only moves the focus to this field, since a person is found by searching.
  return (
    <>
      <h1 className="visually-hidden">{t('ptt.chat')}</h1>
      <search className={styles.field}>
        <InlineSearchField
          text={query}
          onChanged={(text) => tab.search.searchFor(text)}
          hint={maySearchMessages ? 'Search people and messages' : 'Search people'}
          inputRef={field}
        />
      </search>
      {query.trim() ? (
        <SearchResults tab={tab} selected={selected} />
      ) : (
        <ChatListView tab={tab} selected={selected} onStartPrivateChat={() => field.current?.focus()} />
      )}
    </>
  );
}
