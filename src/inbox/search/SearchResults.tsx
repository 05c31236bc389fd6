/*
 * Shows the state of the tab's search as a choice of sides, people, messages, or a note on why
 * there is nothing. Whether messages were asked for at all decides the layout: without them only
 * people are shown, and that section reports its own lack of hits. With them, one shared note
 * replaces both sections when neither search found anything. Tapping a hit goes back to the
 * `ChatTab`, which opens the conversation.
 */
import { Fragment } from 'react';
import OfflineIcon from '~icons/material-symbols/cloud-off-outline-rounded';
import { FoundElsewhereSection } from '../../conversation/search/FoundElsewhereSection.tsx';
import { NothingMatched } from '../../conversation/search/NothingMatched.tsx';
import { WhatWasFoundHeader } from '../../conversation/search/WhatWasFoundHeader.tsx';
import { WhichSideOfTheSearch } from '../../conversation/search/WhichSideOfTheSearch.tsx';
import { keyOf } from '../../messages/ConversationId.ts';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { closeTheKeyboard } from '../../ui/elements/closeTheKeyboard.ts';
import { ListSkeleton } from '../../ui/elements/ListSkeleton.tsx';
import { AppBottomChrome } from '../../ui/layout/AppBottomChrome.tsx';
import { useValue } from '../../ui/useValue.ts';
import { ThinDivider } from '../list/ThinDivider.tsx';
import type { ChatTab } from '../tab/ChatTab.ts';
import { PersonRow } from './PersonRow.tsx';
import styles from './SearchResults.module.css';

interface SearchResultsProps {
  tab: ChatTab;
  /** The `keyOf` of the conversation beside the list. */
  selected: string | null;
}

/** Stands in the list's place while the search field holds words. */
export function SearchResults({ tab, selected }: SearchResultsProps) {
  const { query, side: chosen, people, messages } = useValue(tab.search.state);
  const looksInMessages = messages.search !== 'notAsked';
  // Without a message search there is no switch to leave the messages side, so the chosen side is
  // overruled here, while the state keeps it.
  const side = looksInMessages ? chosen : 'people';
  const both = [people, messages];
  // Also true when a search failed with no hits. If people are done with 0 and messages failed
  // with 0, both sections stay away and only the offline note shows, because "nothing matched"
  // further down requires both to be `done`.
  const foundNothing =
    looksInMessages && both.every(({ all, search }) => all.length === 0 && search !== 'running');
  return (
    <div
      className={styles.results}
      style={{ paddingBottom: AppBottomChrome.roomFor() }}
      onTouchMove={closeTheKeyboard}
    >
      {looksInMessages && (
        <WhichSideOfTheSearch
          side={side}
          onChanged={(next) => tab.search.chooseSide(next)}
          people={people.all.length}
          messages={messages.all.length}
          searchingMessages={messages.search === 'running'}
        />
      )}
      {both.some(({ search }) => search === 'failed') && (
        <CenteredNote
          icon={OfflineIcon}
          body="The search could not be done just now. Try again in a moment."
        />
      )}
      {foundNothing && both.every(({ search }) => search === 'done') && (
        <NothingMatched
          query={query}
          place={`this ${tab.groupChats.branchWord().toLowerCase()}`}
          hint="Nobody by that name, and nothing said with those words in a conversation you can read."
        />
      )}
      {!foundNothing && side !== 'messages' && people.search !== 'failed' && (
        <FoundPeople tab={tab} selected={selected} />
      )}
      {!foundNothing && side !== 'people' && messages.search !== 'failed' && (
        <FoundElsewhereSection
          found={messages.all}
          loading={messages.search === 'running'}
          words={query}
          groupChats={tab.groupChats}
          onOpen={(hit) => tab.openWhereItWasSaid(hit)}
        />
      )}
    </div>
  );
}

/**
 * Reads the search state itself, so it needs only the tab and the selected key from its parent.
 */
function FoundPeople({ tab, selected }: SearchResultsProps) {
  const { query, people } = useValue(tab.search.state);
  // The value is not used, but the subscription is needed: `tab.list.has` is read while drawing,
  // and without a redraw a row would go on saying "Message" after that person has entered the
  // list.
  useValue(tab.list.state);
  const isEmpty = people.all.length === 0;
  // The skeleton is for a first search only. When older hits are still there, they stay visible
  // while the next search runs, and the header shows no loading either.
  const isWaiting = isEmpty && people.search === 'running';
  return (
    <section>
      <WhatWasFoundHeader title="People" count={people.all.length} loading={isWaiting} />
      {isWaiting && <ListSkeleton rows={3} avatars shrinks />}
      {isEmpty && !isWaiting && (
        <NothingMatched
          query={query}
          place={`the people on this ${tab.groupChats.branchWord().toLowerCase()}`}
        />
      )}
      {people.all.map((person, index) => (
        <Fragment key={person.userId}>
          {index > 0 && <ThinDivider />}
          <PersonRow
            person={person}
            action={tab.list.has(person.userId) ? 'Open' : 'Message'}
            selected={selected === keyOf({ scope: 'private', peer: person.userId })}
            onTap={() => void tab.openPrivate(person.userId, person.displayName)}
          />
        </Fragment>
      ))}
    </section>
  );
}
