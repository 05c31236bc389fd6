/*
 * Names the capability that belongs to each chat scope; a new scope won't compile until it has an
 * entry.
 */
import type { Capability } from '../account/rights/AppPermissions.ts';
import type { ChatScope } from '../messages/ChatScope.ts';

export const rightToRead: Readonly<Record<ChatScope, Capability>> = {
  channel: 'chat_channel',
  private: 'chat_private',
  team: 'chat_team',
  branch: 'chat_branch',
  group: 'chat_tab',
};
