/*
 * Gives each chat scope a theme colour and a symbol, for marking where a message was found.
 */
import ForumIcon from '~icons/material-symbols/forum-outline-rounded';
import PersonIcon from '~icons/material-symbols/person-outline-rounded';
import BroadcastIcon from '~icons/material-symbols/podcasts-rounded';
import type { GroupChats } from '../../chat/GroupChats.ts';
import { branchSymbol, teamSymbol } from '../../chat/teamSymbol.ts';
import type { ChatScope } from '../../messages/ChatScope.ts';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';

/**
 * A channel gives "var(--secondary)". Private and branch share a colour, as do team and group.
 */
export const colourOfAScope = (scope: ChatScope): string =>
  `var(--${{ channel: 'secondary', private: 'primary', team: 'tertiary', branch: 'primary', group: 'tertiary' }[scope]})`;

/**
 * The team's and the branch's symbols are read at each call, so a later change shows only when
 * this is called again.
 */
export const glyphOfAScope = (scope: ChatScope, { team, branch }: GroupChats): Glyph =>
  ({
    channel: BroadcastIcon,
    private: PersonIcon,
    team: teamSymbol(team.value),
    branch: branchSymbol(branch.value),
    group: ForumIcon,
  })[scope];
