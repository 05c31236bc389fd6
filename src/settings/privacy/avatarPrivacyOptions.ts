/*
 * Builds the choices for who may see the picture, worded with the organisation's own names for
 * branch and team. The settings tile looks up its current label here and hands the same list to
 * the sheet.
 */
import ForumIcon from '~icons/material-symbols/forum-outline-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import type { GroupChats } from '../../chat/GroupChats.ts';
import { branchSymbol, teamSymbol } from '../../chat/teamSymbol.ts';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';

/**
 * The key is what gets stored and sent to the service; the other fields are only for show.
 */
export interface AvatarPrivacyOption {
  readonly key: string;
  readonly icon: Glyph;
  readonly label: string;
  readonly hint: string;
}

/** Who may see the picture, in the organisation's own words for its branch and team. The first is the default. */
export function avatarPrivacyOptions(chats: GroupChats): [AvatarPrivacyOption, ...AvatarPrivacyOption[]] {
  const words = {
    branch: chats.branchWord(t('privacy.branchWord')).toLowerCase(),
    team: chats.teamWord(t('privacy.teamWord')).toLowerCase(),
  };
  // The last argument completes the text keys: 'Team' gives 'privacy.seenByTeam' and
  // 'privacy.seenByTeamHint'.
  const option = (key: string, icon: Glyph, who: 'Branch' | 'Team' | 'Channel' | 'Nobody') => ({
    key,
    icon,
    label: t(`privacy.seenBy${who}`, words),
    hint: t(`privacy.seenBy${who}Hint`, words),
  });
  // The order counts, since the tile falls back to the first entry for an unknown key.
  return [
    option('branch', branchSymbol(chats.branch.value), 'Branch'),
    option('team', teamSymbol(chats.team.value), 'Team'),
    option('channel', ForumIcon, 'Channel'),
    option('none', LockIcon, 'Nobody'),
  ];
}
