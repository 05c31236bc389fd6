/*
 * Puts the tab's cards together from what is known at the moment: the channel and the rights from
 * the preferences, the rest from the values that GroupChats holds. Nothing is remembered between
 * two calls, so each gives new objects, and the caller has to find out what has changed. Team and
 * branch have a card even before their details are there, with general words in place of the name.
 */
import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { currentOrNextChannel } from '../../channel/currentOrNextChannel.ts';
import type { GroupChats } from '../../chat/GroupChats.ts';
import { TeamAndBranch } from '../../chat/TeamAndBranch.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { GroupChatCard } from './GroupChatCard.ts';

/** The conversations of many that this person has now, in the order in which the tab shows them. */
export function groupChatCards(chats: GroupChats): GroupChatCard[] {
  const rights = AppPermissions.of(prefs());
  // A guest gets neither of the two, whatever the rights say.
  const ofTheStaff = GuestVisit.live.value ? [] : [teamCard(chats, rights), branchCard(chats, rights)];
  return [...currentChannelCards(), ...groupCards(chats), ...ofTheStaff];
}

export function channelCard(channelId: string, name: string): GroupChatCard {
  const rights = AppPermissions.of(prefs());
  // Marked as live, so an open page goes along to the next channel; cardOfAChannel turns that off
  // for its own.
  return {
    conversation: { scope: 'channel', channelId },
    title: 'Channel chat',
    subtitle: `Everyone on ${name}`,
    mayRead: rights.chatChannel,
    mayWrite: rights.chatChannelSend,
    live: true,
  };
}

function currentChannelCards(): GroupChatCard[] {
  const id = currentOrNextChannel(prefs());
  const name = prefs().getStringValue('active_channel_name')?.trim();
  // A stored name of blanks is trimmed to nothing and gives way to the id: 'c7' then reads
  // "Everyone on c7".
  return id ? [channelCard(id, name || id)] : [];
}

function groupCards(chats: GroupChats): GroupChatCard[] {
  // Since mayRead is fixed to true, a group's card never counts as closed.
  return chats.groups.value.map(({ id, name, icon, people, mayWrite }) => ({
    conversation: { scope: 'group', groupId: id },
    title: name,
    subtitle: mayWrite ? `${people} ${people === 1 ? 'person' : 'people'}` : 'You can read this one',
    mayRead: true,
    mayWrite,
    symbol: icon,
  }));
}

function teamCard(chats: GroupChats, rights: AppPermissions): GroupChatCard {
  const team = chats.team.value;
  return {
    conversation: TeamAndBranch.of(chats.visit).conversation('team'),
    title: team?.name.trim() || 'Team chat',
    subtitle: team?.saying.trim() || `Everyone on your ${chats.teamWord().toLowerCase()}`,
    mayRead: rights.chatTeam,
    mayWrite: rights.chatTeamSend,
    symbol: team?.icon,
    colour: team?.colour,
  };
}

function branchCard(chats: GroupChats, rights: AppPermissions): GroupChatCard {
  const branch = chats.branch.value;
  return {
    conversation: TeamAndBranch.of(chats.visit).conversation('branch'),
    title: branch?.name.trim() || 'Branch chat',
    subtitle: `Everyone on this ${chats.branchWord().toLowerCase()}`,
    mayRead: rights.chatBranch,
    mayWrite: rights.chatBranchSend,
    symbol: branch?.icon,
    colour: branch?.colour,
  };
}
