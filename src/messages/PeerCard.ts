/*
 * Reads a colleague's card from the server and answers what follows from it: whether they can be
 * written to or called, and how their restriction is put in words. `readPeerCard` is the way in,
 * and the other functions work on the finished card. Time left is measured by the server's clock
 * unless the caller passes a time. `rememberStanding` is the one function here that writes to
 * shared state, the known ranks.
 */
import { ServerClock } from '../account/requests/ServerClock.ts';
import { KnownRanks } from '../channel/KnownRanks.ts';
import type { SentName } from '../channel/records/SentName.ts';
import { type JsonObject, textForm, unreadable } from '../network/contractReaders.ts';
import { type RankReason, readRankReason } from '../voice/Rank.ts';
import { intAt, orNull, personName, timeAt } from './fields.ts';

/** What a colleague shows of themselves to others. */
export interface PeerCard {
  readonly userId: number;
  readonly displayName: string;
  /**
   * The name as the server sent it, while `displayName` has been through `personName`.
   */
  readonly sentName: SentName;
  readonly handle: string;
  readonly hasAvatar: boolean;
  readonly role: string;
  readonly rank: number;
  readonly team: string;
  readonly teamRank: number;
  /**
   * True where the server doesn't say; any value other than true makes it false.
   */
  readonly canBlock: boolean;
  readonly blockRefusedBecause: RankReason;
  /** An operator keeps this colleague from what `restrictedFrom` names. */
  readonly restricted: boolean;
  readonly restrictedLabel: string;
  readonly restrictedUntil: Date | null;
  /**
   * Counts only while `restricted` is true. The words looked for here are "private_chat" and
   * "calls".
   */
  readonly restrictedFrom: readonly string[];
  readonly online: boolean;
  readonly lastSeen: string | null;
  readonly blocked: boolean;
  readonly bio: string;
}

/** Null for a card that cannot be read. */
export function readPeerCard(value: unknown): PeerCard | null {
  return orNull(value, cardFrom);
}

export function canBeWrittenTo(card: PeerCard): boolean {
  return !(card.restricted && card.restrictedFrom.includes('private_chat'));
}

export function canBeCalled(card: PeerCard): boolean {
  return !(card.restricted && card.restrictedFrom.includes('calls'));
}

/** The restriction's name, and how long it still stands: "Suspended for another 2 hours". */
export function restrictionInWords(card: PeerCard, now = new Date(ServerClock.at())): string {
  if (!card.restricted) return '';
  // With no end, or one that has passed, there is no time left to tell. The label still stands,
  // since `restricted` is what the server last said.
  if (!card.restrictedUntil || card.restrictedUntil < now) return card.restrictedLabel;
  const seconds = Math.trunc((card.restrictedUntil.getTime() - now.getTime()) / 1000);
  // The largest unit that fits at least once is taken, so 3599 seconds are told in minutes and
  // 3600 in hours.
  const [length, unit] =
    seconds >= 86_400 ? [86_400, 'day'] : seconds >= 3600 ? [3600, 'hour'] : [60, 'minute'];
  // Rounded up, so that the wait is not told too short: 5400 seconds become "2 hours". Under a
  // second, `seconds` is 0 and the text still says "1 minute".
  const count = Math.max(1, Math.ceil(seconds / length));
  return `${card.restrictedLabel} for another ${count} ${unit}${count === 1 ? '' : 's'}`;
}

/** So that the colleague's picture wears its ring everywhere. */
export function rememberStanding({ userId, rank, teamRank }: PeerCard): void {
  KnownRanks.instance.remember(userId, rank, teamRank);
}

function cardFrom(json: JsonObject): PeerCard {
  // A missing or null list means nothing is restricted. Anything else that is no list is
  // unreadable, rather than passing for an empty one.
  const from = json.restricted_from ?? [];
  return {
    userId: intAt(json, 'user_id') ?? 0,
    displayName: personName(json.display_name),
    sentName: textForm(json.display_name),
    handle: textForm(json.handle),
    hasAvatar: json.has_avatar === true,
    role: textForm(json.role),
    rank: intAt(json, 'rank') ?? 0,
    team: textForm(json.team),
    teamRank: intAt(json, 'team_rank') ?? 0,
    canBlock: (json.can_block ?? true) === true,
    blockRefusedBecause: readRankReason(json.block_refused_because),
    restricted: json.restricted === true,
    restrictedLabel: textForm(json.restricted_label),
    restrictedUntil: timeAt(json, 'restricted_until'),
    restrictedFrom: Array.isArray(from) ? from.map(textForm) : unreadable('restricted_from must be a list.'),
    online: json.online === true,
    lastSeen: textForm(json.last_seen) || null,
    blocked: json.blocked === true,
    bio: textForm(json.bio),
  };
}
