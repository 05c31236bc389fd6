/*
 * Holds the group chats and the two named looks as subjects that screens can subscribe to. On
 * creation they are filled from storage, and from then on by the answers that `KeptFresh` fetches
 * and hands to `take`. Both ways lead through `show`, so stored and fetched data pass the same
 * checks.
 */
import { BehaviorSubject } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { readObject } from '../host/readers.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { prefs, type SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import {
  type GroupChat,
  type NamedChat,
  readGroupChat,
  readNamedChat,
  storedGroupChat,
} from './GroupChat.ts';
import { KeptFresh } from './KeptFresh.ts';
import { readEach } from './requests/askTheChat.ts';
import { storedJson } from './storedJson.ts';

/**
 * The constructor and `forget` both build the key here. If they differed, forgetting would leave
 * the stored list behind.
 */
const keyFor = (scopeId: string) => CustomerAccountScope.scopedKey('chat_groups_for_me', scopeId);

/** The person's group chats, and the looks of their team's and their branch's chat. The last answer is stored. */
export class GroupChats {
  static readonly of = perVisit((visit) => new GroupChats(visit));

  static forget(store: SharedPrefsStorageService, scopeId: string): Promise<void> {
    return store.removeKey(keyFor(scopeId));
  }

  readonly groups = new BehaviorSubject<readonly GroupChat[]>([]);
  readonly team = new BehaviorSubject<NamedChat | null>(null);
  readonly branch = new BehaviorSubject<NamedChat | null>(null);
  readonly visit: AccountVisit;
  private readonly fresh: KeptFresh;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    const key = keyFor(visit.scopeId);
    // Runs before any request, so the last known chats are there at once. With nothing stored, the
    // looks are null.
    this.show(readObject(storedJson(key)) ?? {});
    this.fresh = new KeptFresh(visit, {
      path: 'groups',
      freshFor: 20_000,
      changesWith: ['accountUpdated', 'membersUpdated', 'groupChatsMoved'],
      // Shows first and then stores what the subjects hold, so entries that `show` dropped aren't
      // written. `storedGroupChat` turns `mayWrite` back into `may_write`, the name that
      // `readGroupChat` expects at the next start.
      take: (data) => {
        this.show(data);
        const groups = this.groups.value.map(storedGroupChat);
        const stored = { groups, team: this.team.value, branch: this.branch.value };
        return prefs().setStringValue(key, JSON.stringify(stored));
      },
    });
  }

  /** Fetches now, and from now on whenever they may have changed. */
  start(during: AccountVisit): void {
    this.fresh.start(during);
  }

  refresh(): Promise<void> {
    return this.fresh.refresh();
  }

  /** Whether there was an answer. */
  async askAnew(): Promise<boolean> {
    // `refresh` gives no result, so the flag it leaves behind is read. A failure that isn't a
    // passing one leaves it false and counts as an answer.
    await this.fresh.refresh();
    return !this.fresh.needsAnotherTry;
  }

  ensureFresh(): Promise<void> {
    return this.fresh.ensureFresh();
  }

  withId(groupId: number): GroupChat | null {
    return this.groups.value.find(({ id }) => id === groupId) ?? null;
  }

  teamWord(fallback = 'Team'): string {
    // `||` lets a blank name fall back as well as a missing one: ' Dockers ' gives 'Dockers', ' '
    // gives 'Team'.
    return this.team.value?.name.trim() || fallback;
  }

  branchWord(fallback = 'Branch'): string {
    return this.branch.value?.name.trim() || fallback;
  }

  /**
   * `readGroupChat` turns an unreadable id into 0, which the filter drops. A look that is missing
   * from the answer clears the earlier one. The three subjects change one after the other, so a
   * listener on `groups` still sees the old `team`.
   */
  private show({ groups, team, branch }: JsonObject): void {
    this.groups.next(readEach(groups, readGroupChat).filter(({ id, name }) => id > 0 && name.trim()));
    this.team.next(readNamedChat(team));
    this.branch.next(readNamedChat(branch));
  }
}
