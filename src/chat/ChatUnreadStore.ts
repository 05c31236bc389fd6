import { BehaviorSubject } from 'rxjs';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { joinedChannelId } from '../channel/joinedChannelId.ts';
import type { ChatScope } from '../messages/ChatScope.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { InFlight } from '../network/InFlight.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { nothingWaitsIn, type UnreadByScope } from './requests/unreadCounts.ts';

/** `notAsked`: the person may not open any chat. */
type UnreadAnswer = 'answered' | 'failed' | 'notAsked';

/** How many messages wait to be read: asked of the server, and lowered here as soon as the person reads. */
export class ChatUnreadStore {
  static readonly of = perVisit((visit) => new ChatUnreadStore(visit));

  readonly counts = new BehaviorSubject<UnreadByScope>({});
  /** By the id of the group chat. `counts.group` is that of all of them together. */
  readonly unreadByGroup = new BehaviorSubject<ReadonlyMap<number, number>>(new Map());
  readonly hasAny = new BehaviorSubject(false);

  private readonly service: CustomerChatService;
  private readonly refreshing = new InFlight<UnreadAnswer>();
  /** Counts the lowerings: an answer that was asked for before one would undo it. */
  private generation = 0;

  private constructor(visit: AccountVisit) {
    this.service = new CustomerChatService(visit);
  }

  /** A failure keeps the counts. */
  refresh(): Promise<UnreadAnswer> {
    return this.refreshing.share('counts', () => this.fetch());
  }

  howMany(scope: ChatScope): number {
    return this.counts.value[scope] ?? 0;
  }

  /** A channel's, a team's, a branch's or a group's conversation has been shown. */
  readAll(conversation: ConversationId): void {
    const { scope } = conversation;
    // Of the channels, only the one that they are on is counted.
    const isCounted = scope !== 'channel' || conversation.channelId === joinedChannelId(prefs());
    if (scope === 'group') this.readGroup(conversation.groupId);
    else if (isCounted) this.lower(scope, this.howMany(scope));
    void this.refresh();
  }

  /** So many messages of a private conversation have been shown. */
  read(count: number): void {
    this.lower('private', count);
    void this.refresh();
  }

  private async fetch(): Promise<UnreadAnswer> {
    if (!AppPermissions.of(prefs()).chatTab) {
      if (this.hasAny.value) void SystemNotices.instance.clear();
      this.apply({});
      this.applyToGroups(new Map());
      return 'notAsked';
    }
    const { generation } = this;
    const channelId = joinedChannelId(prefs());
    const shown = SystemNotices.instance.showing().catch(() => []);
    const result = await this.service.unreadCounts(channelId);
    if (result.kind !== 'ok') return 'failed';
    if (generation === this.generation) {
      const { byScope, byGroup } = result.value;
      if (byGroup) this.applyToGroups(byGroup);
      if (byScope) this.apply(byScope);
      // On another device, and maybe before this one had counted it.
      void SystemNotices.instance.clearRead(await shown, (conversation) =>
        nothingWaitsIn(conversation, result.value, channelId),
      );
    }
    return 'answered';
  }

  /** What waits in the other groups stays. */
  private readGroup(groupId: number): void {
    const byGroup = this.unreadByGroup.value;
    this.lower('group', byGroup.get(groupId) ?? 0);
    if (byGroup.get(groupId)) this.applyToGroups(new Map(byGroup).set(groupId, 0));
  }

  private lower(scope: ChatScope, by: number): void {
    const count = this.howMany(scope);
    if (by <= 0 || count === 0) return;
    this.generation++;
    this.apply({ ...this.counts.value, [scope]: Math.max(0, count - by) });
  }

  private apply(counts: UnreadByScope): void {
    if (areAlike(new Map(Object.entries(counts)), new Map(Object.entries(this.counts.value)))) return;
    const hasAny = Object.values(counts).some((count) => count > 0);
    this.counts.next(counts);
    if (hasAny !== this.hasAny.value) this.hasAny.next(hasAny);
  }

  private applyToGroups(byGroup: ReadonlyMap<number, number>): void {
    if (!areAlike(byGroup, this.unreadByGroup.value)) this.unreadByGroup.next(byGroup);
  }
}

function areAlike<K>(one: ReadonlyMap<K, number>, other: ReadonlyMap<K, number>): boolean {
  return one.size === other.size && [...one].every(([key, count]) => other.get(key) === count);
}
