/*
 * Lists the hits of a search through all conversations, grouped by byConversation, with a mark in
 * the scope's colour over each group. It keeps no state: found and loading decide between the
 * skeleton, the note that nothing matched and the groups. Hits that are already there stay on
 * screen while loading is true, and only the header shows that more is going on. Pressing a row
 * hands the whole hit to onOpen, so the caller has both the message and where it was found.
 */
import type { CSSProperties } from 'react';
import ArrowIcon from '~icons/material-symbols/arrow-forward-rounded';
import ClipIcon from '~icons/material-symbols/attach-file-rounded';
import QuoteIcon from '~icons/material-symbols/format-quote-rounded';
import type { GroupChats } from '../../chat/GroupChats.ts';
import { cardInWords } from '../../messages/cardInWords.ts';
import type { FoundMessage } from '../../messages/FoundMessage.ts';
import { nameOfTheDay } from '../../messages/nameOfTheDay.ts';
import { sameDayAs } from '../../messages/sameDayAs.ts';
import { clockTime } from '../../messages/whenItWasSent.ts';
import { ListSkeleton } from '../../ui/elements/ListSkeleton.tsx';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { byConversation } from './byConversation.ts';
import styles from './FoundElsewhereSection.module.css';
import { colourOfAScope, glyphOfAScope } from './lookOfAScope.ts';
import { MarkedWords } from './MarkedWords.tsx';
import { NothingMatched } from './NothingMatched.tsx';
import { WhatWasFoundHeader } from './WhatWasFoundHeader.tsx';

interface FoundElsewhereSectionProps {
  found: readonly FoundMessage[];
  loading: boolean;
  /**
   * Marked in the text of each row, and quoted in the note when nothing matched.
   */
  words: string;
  /** For the symbols of the team's and the branch's chat. */
  groupChats: GroupChats;
  onOpen: (hit: FoundMessage) => void;
}

/** The messages that a search through all conversations has found, each under its conversation. */
export function FoundElsewhereSection({
  found,
  loading,
  words,
  groupChats,
  onOpen,
}: FoundElsewhereSectionProps) {
  // Groups stand in the order of their first hits. With hits from A, B and A again, A comes first
  // with two rows, then B with one.
  const groups = byConversation(found);
  return (
    <section>
      <WhatWasFoundHeader
        title="In your conversations"
        count={found.length}
        loading={loading}
        noun="message"
        countKey="found-elsewhere-count"
      />
      {found.length === 0 && loading && <ListSkeleton rows={3} avatars shrinks />}
      {found.length === 0 && !loading && (
        <NothingMatched
          query={words}
          place="your conversations"
          hint="Only conversations you can read are searched."
        />
      )}
      {groups.map(({ key, foundIn, hits }) => (
        <div key={key} style={{ '--scope': colourOfAScope(foundIn.hitScope) } as CSSProperties}>
          <WhichConversationMark
            icon={glyphOfAScope(foundIn.hitScope, groupChats)}
            title={foundIn.placeTitle}
            count={groups.length > 1 ? hits.length : 0}
          />
          {hits.map((hit) => (
            <FoundRow key={hit.message.id} hit={hit} words={words} onOpen={() => onOpen(hit)} />
          ))}
        </div>
      ))}
    </section>
  );
}

/**
 * The number is left out for 0 and 1. The section passes 0 when there is a single group, because
 * the header has already counted those hits; with groups of 2 and 1, the first alone says "2
 * messages".
 */
function WhichConversationMark({ icon: Icon, title, count }: { icon: Glyph; title: string; count: number }) {
  return (
    <h3 className={styles.mark}>
      <span className={styles.square}>
        <Icon aria-hidden="true" />
      </span>
      <bdi className={styles.title}>{title.trim() || 'A conversation'}</bdi>
      {count > 1 && <span className={styles.aside}>{count} messages</span>}
    </h3>
  );
}

function FoundRow({
  hit: { message },
  words,
  onOpen,
}: {
  hit: FoundMessage;
  words: string;
  onOpen: () => void;
}) {
  // The trimmed body is used when cardInWords gives null or undefined. A body of nothing but
  // spaces ends as an empty text, which gets the clip icon and the words "A message" below.
  const text = cardInWords(message.body) ?? message.body.trim();
  const Icon = text ? QuoteIcon : ClipIcon;
  return (
    <button type="button" className={styles.row} data-testid={`found-${message.id}`} onClick={onOpen}>
      <span className={styles.square}>
        <Icon aria-hidden="true" />
      </span>
      <span className={styles.words}>
        <MarkedWords text={text || 'A message'} words={words} />
        <span className={styles.aside}>
          <bdi>{message.sender}</bdi>
          {message.at && '  ·  '}
          {message.at && when(message.at)}
        </span>
      </span>
      <ArrowIcon className={styles.arrow} aria-hidden="true" />
    </button>
  );
}

/**
 * The present time is read at each rendering, so a row drawn before midnight keeps its bare clock
 * time until it is drawn again.
 */
const when = (at: Date): string =>
  sameDayAs(at, new Date()) ? clockTime(at) : `${nameOfTheDay(at)}, ${clockTime(at)}`;
