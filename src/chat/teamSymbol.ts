/*
 * Picks the symbol for a team or a branch from its icon. Without a chat, or where the lookup finds
 * nothing, the fallback is used, which a caller may replace with its own.
 */
import Apartment from '~icons/material-symbols/apartment-rounded';
import Groups2 from '~icons/material-symbols/groups-2-rounded';
import { chatSymbolFor } from '../messages/chatSymbolFor.ts';
import type { Glyph } from '../ui/elements/symbolInstead.tsx';
import type { NamedChat } from './GroupChat.ts';

export function teamSymbol(team: NamedChat | null, fallback: Glyph = Groups2): Glyph {
  return chatSymbolFor(team?.icon ?? '') ?? fallback;
}

export function branchSymbol(branch: NamedChat | null, fallback: Glyph = Apartment): Glyph {
  return chatSymbolFor(branch?.icon ?? '') ?? fallback;
}
