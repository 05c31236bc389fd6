import { readObject } from '../host/readers.ts';
import { type JsonObject, optionalInt } from '../network/contractReaders.ts';
import { type DirectoryMember, readDirectoryMembers } from './DirectoryMember.ts';

/** The people of this person's channel, team and branch. The scopes say which lists they may see. */
export interface MembersDirectory {
  readonly channelScope: boolean;
  readonly teamScope: boolean;
  readonly branchScope: boolean;
  readonly channel: readonly DirectoryMember[];
  readonly team: readonly DirectoryMember[];
  /** As far as it has been paged in. */
  readonly branch: readonly DirectoryMember[];
  readonly paging: BranchPage | null;
}

export interface BranchPage {
  readonly page: number;
  readonly total: number;
  readonly more: boolean;
}

export function readMembersDirectory(data: JsonObject): MembersDirectory {
  const scopes = readObject(data.scopes) ?? {};
  return {
    channelScope: scopes.channel === true,
    teamScope: scopes.team === true,
    branchScope: scopes.branch === true,
    channel: readDirectoryMembers(data.channel),
    team: readDirectoryMembers(data.team),
    branch: readDirectoryMembers(data.branch),
    paging: readBranchPage(data.paging),
  };
}

export function meIn({ channel, team, branch }: MembersDirectory): DirectoryMember | null {
  return [...channel, ...team, ...branch].find(({ self }) => self) ?? null;
}

/** How many people the branch has, also those who are not paged in yet. */
export function branchCount({ paging, branch }: MembersDirectory): number {
  return paging?.total ?? branch.length;
}

function readBranchPage(value: unknown): BranchPage | null {
  const json = readObject(value);
  if (!json) return null;
  const page = optionalInt(json, 'page') ?? 1;
  const more = json.more === true || page < (optionalInt(json, 'pages') ?? 1);
  return { page, total: optionalInt(json, 'total') ?? 0, more };
}
