/*
 * Builds the list of places that a message can be forwarded to, as data that the sheet draws. The
 * general right to send text is checked first, then each kind of place by a right of its own, and
 * each group by its own flag. Rights, channel and groups are read at the time of the call, so the
 * list is a snapshot and does not follow later changes.
 */
import Forum from '~icons/material-symbols/forum-rounded';
import Groups from '~icons/material-symbols/groups-rounded';
import Person from '~icons/material-symbols/person-rounded';
import { AppPermissions } from '../../../account/rights/AppPermissions.ts';
import type { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { joinedChannelId } from '../../../channel/joinedChannelId.ts';
import type { GroupChat } from '../../../chat/GroupChat.ts';
import { GroupChats } from '../../../chat/GroupChats.ts';
import { TeamAndBranch } from '../../../chat/TeamAndBranch.ts';
import { branchSymbol } from '../../../chat/teamSymbol.ts';
import { chatSymbolFor } from '../../../messages/chatSymbolFor.ts';
import { prefs } from '../../../storage/SharedPrefsStorageService.ts';
import type { ForwardTarget } from './ForwardTarget.ts';
import type { SheetChoiceProps } from './SheetChoice.tsx';

/**
 * Everything that a row shows, with the target that a press on it hands back.
 */
export interface ForwardChoice extends SheetChoiceProps {
  /** `person`: who it is has yet to be asked. */
  readonly target: ForwardTarget | 'person';
}

/** Where this account may forward to; null when it may not write at all. */
export function forwardChoices(visit: AccountVisit): ForwardChoice[] | null {
  const { allows } = AppPermissions.of(prefs());
  // Without this right the others are not even looked at. The sheet tells null from a list, so an
  // empty array here would lose its explanation.
  if (!allows('chat_send_text')) return null;
  const chats = GroupChats.of(visit);
  const channelId = joinedChannelId(prefs());
  // Each entry is either a choice or false, and the filter at the end drops the false ones. The
  // order here is the order on the sheet, with the groups between the team and the branch.
  return [
    allows('chat_private') && toPerson,
    allows('chat_channel') && channelId !== '' && toChannel(channelId),
    allows('chat_team') && toTeam(visit),
    ...chats.groups.value.map((group) => group.mayWrite && toGroup(group)),
    allows('chat_branch') && toBranch(visit, chats),
  ].filter((choice) => choice !== false);
}

const toPerson: ForwardChoice = {
  testId: 'forward-to-person',
  title: 'One person',
  subtitle: 'Anybody you may write to',
  Icon: Person,
  colour: '#4e9cf5',
  target: 'person',
};

const toChannel = (channelId: string): ForwardChoice => ({
  testId: 'forward-to-channel',
  title: 'The channel',
  subtitle: 'Everybody standing in it',
  Icon: Forum,
  colour: '#6c63d8',
  target: { conversation: { scope: 'channel', channelId }, name: 'the channel' },
});

const toTeam = (visit: AccountVisit): ForwardChoice => ({
  testId: 'forward-to-team',
  title: 'The team',
  Icon: Groups,
  colour: '#3fa45b',
  target: { conversation: TeamAndBranch.of(visit).conversation('team'), name: 'the team' },
});

/**
 * The id in `testId` also keeps the rows apart as React keys, so two groups of the same name do
 * not clash.
 */
const toGroup = ({ id, name, icon }: GroupChat): ForwardChoice => ({
  testId: `forward-to-group-${id}`,
  title: name,
  Icon: chatSymbolFor(icon) ?? Groups,
  colour: '#6e7bff',
  target: { conversation: { scope: 'group', groupId: id }, name },
});

function toBranch(visit: AccountVisit, chats: GroupChats): ForwardChoice {
  // The word varies, so title and name are both built from it: "Office" gives "The office" on the
  // row and "the office" after "Sent to".
  const word = chats.branchWord().toLowerCase();
  return {
    testId: 'forward-to-branch',
    title: `The ${word}`,
    Icon: branchSymbol(chats.branch.value),
    colour: '#35a0a8',
    target: { conversation: TeamAndBranch.of(visit).conversation('branch'), name: `the ${word}` },
  };
}
