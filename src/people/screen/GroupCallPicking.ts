import { BehaviorSubject } from 'rxjs';
import { GroupCallPickRefusal, pruneGroupCallSelection } from '../../calls/GroupCallPickRefusal.ts';
import type { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { DirectoryMember } from '../DirectoryMember.ts';
import type { MembersDirectory } from '../MembersDirectory.ts';

/** Picking people for a group call. */
export class GroupCallPicking {
  /** Their ids in the order of picking; null while nobody is being picked. */
  readonly picked = new BehaviorSubject<ReadonlySet<number> | null>(null);

  private readonly blocked: Pick<BlockedUsers, 'isBlocked'>;
  /** Those whom a search has found may be on a page of the branch that was never fetched. */
  private readonly found = new Map<number, DirectoryMember>();

  constructor(blocked: Pick<BlockedUsers, 'isBlocked'>) {
    this.blocked = blocked;
  }

  refusalFor({ id, self }: DirectoryMember): GroupCallPickRefusal {
    if (self) return 'self';
    return this.blocked.isBlocked(id) ? 'blocked' : 'none';
  }

  /** The first one begins the picking, also when they are refused. Taking the last one out ends it. */
  toggle(member: DirectoryMember): void {
    const picked = new Set(this.picked.value);
    if (picked.delete(member.id)) {
      this.picked.next(picked.size > 0 ? picked : null);
      return;
    }
    const warning = GroupCallPickRefusal.warning(this.refusalFor(member));
    if (warning) AppNotifications.instance.warning(warning);
    else picked.add(member.id);
    this.picked.next(picked);
  }

  /** Ends the picking, and gives who was picked. */
  finish(): number[] {
    const picked = [...(this.picked.value ?? [])];
    this.picked.next(null);
    return picked;
  }

  offerAlso(found: readonly DirectoryMember[]): void {
    for (const member of found) this.found.set(member.id, member);
  }

  /** Drops those who have gone or were blocked meanwhile. */
  prune({ channel, team, branch }: MembersDirectory): void {
    const picked = this.picked.value;
    if (!picked?.size) return;
    const offered = [...channel, ...team, ...branch, ...this.found.values()]
      .filter((member) => this.refusalFor(member) === 'none')
      .map(({ id }) => id);
    const left = pruneGroupCallSelection(picked, offered);
    if (left.size < picked.size) this.picked.next(left);
  }
}
