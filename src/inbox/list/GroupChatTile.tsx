/*
 * Draws the card of a conversation of many, with its symbol, colour, live sign and the count of
 * waiting messages. `lookOf` picks symbol and colour by the conversation's scope and is exported,
 * so that other places can show the same look. A closed chat turns grey and shows a lock in place
 * of the count. A click hands the card to the tab, which decides what happens.
 */
import { type CSSProperties, memo } from 'react';
import BuildingIcon from '~icons/material-symbols/apartment-rounded';
import PeopleIcon from '~icons/material-symbols/groups-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import BroadcastIcon from '~icons/material-symbols/podcasts-rounded';
import { chatColourFor } from '../../messages/chatColourFor.ts';
import { chatSymbolFor } from '../../messages/chatSymbolFor.ts';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { LivePulse } from '../LivePulse.tsx';
import type { ChatTab } from '../tab/ChatTab.ts';
import { GroupChatCard } from '../tab/GroupChatCard.ts';
import styles from './GroupChatTile.module.css';
import row from './row.module.css';
import { UnreadBadge } from './UnreadBadge.tsx';

interface GroupChatTileProps {
  card: GroupChatCard;
  /**
   * Counted by the list and passed as a number, so that `memo` sees it change. Read from `tab` in
   * here, a new count alone would not draw the tile again.
   */
  waiting: number;
  selected: boolean;
  tab: ChatTab;
}

/**
 * Takes the place of the chat's own colour while it is closed: the text colour at 30% strength.
 */
const closedColour = 'color-mix(in srgb, var(--on-surface) 30%, transparent)';

export const GroupChatTile = memo(function GroupChatTile(props: GroupChatTileProps) {
  const { card, waiting, selected, tab } = props;
  const [Icon, colour] = lookOf(card);
  // Closed changes the look and sets `aria-disabled`, but the click still reaches `tab.openCard`,
  // which therefore gets closed cards too.
  const isClosed = GroupChatCard.isClosed(card);
  // Closed wins: a card that still says `live` shows neither the pulse nor the word.
  const isLive = card.live && !isClosed;
  return (
    <button
      type="button"
      className={`${row.row} ${styles.tile}`}
      style={{ '--colour': isClosed ? closedColour : colour } as CSSProperties}
      aria-disabled={isClosed}
      aria-current={selected}
      onClick={() => tab.openCard(card)}
    >
      <span className={styles.symbol}>
        <Icon aria-hidden="true" />
        {isLive && <LivePulse className={styles.pulse} />}
      </span>
      <span className={`${row.lines} ${styles.words}`}>
        <span className={row.line}>
          <bdi className={row.title}>{card.title}</bdi>
          {isLive && <span className={styles.live}>Live</span>}
        </span>
        <span className={row.line}>
          <bdi className={row.text}>{isClosed ? t('chat.closedByOperator') : card.subtitle}</bdi>
        </span>
      </span>
      {isClosed ? (
        <LockIcon className={styles.lock} aria-hidden="true" />
      ) : (
        <UnreadBadge count={waiting} urgent />
      )}
    </button>
  );
});

/** Its sign and colour, wherever it is shown. */
export function lookOf({ conversation, symbol = '', colour = '' }: GroupChatCard): [Glyph, string] {
  // There is no default case, so under strict checks TypeScript reports a scope that is added to
  // the union without a look.
  switch (conversation.scope) {
    case 'channel':
      // A channel looks the same everywhere; a symbol or colour on its card is ignored.
      return [BroadcastIcon, 'var(--primary)'];
    case 'team':
      return [chatSymbolFor(symbol) ?? PeopleIcon, chatColourFor(colour) ?? '#4c8dff'];
    case 'branch':
      return [chatSymbolFor(symbol) ?? BuildingIcon, chatColourFor(colour) ?? '#e0a33a'];
    case 'group':
      // A group may have its own symbol, but its colour is fixed.
      return [chatSymbolFor(symbol) ?? PeopleIcon, '#6e7bff'];
  }
}
