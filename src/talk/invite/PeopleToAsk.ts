/*
 * Holds the colleagues who can be asked onto the channel and publishes each change as a new state
 * object. `load` fetches the directory and then runs the current query again. `search` filters
 * that list at once and, for longer queries, lets the server's answer replace the result after a
 * pause. Whoever drops the object calls `stopSearching`, or a pending search still goes out.
 */
import { BehaviorSubject } from 'rxjs';
import { askOntoTheChannel } from '../../calls/invites/askOntoTheChannel.ts';
import type { CustomerMembersService } from '../../people/CustomerMembersService.ts';
import type { DirectoryMember } from '../../people/DirectoryMember.ts';
import type { MembersDirectory } from '../../people/MembersDirectory.ts';
import { personSearch } from '../../people/personSearch.ts';

const searchesAfter = 280;

export interface PeopleToAskState {
  readonly list: 'loading' | 'failed' | 'loaded';
  readonly query: string;
  readonly shown: readonly DirectoryMember[];
  /** On the server, for those who are not on the device. */
  readonly search: 'over' | 'running' | 'failed';
  /** Asked from here, and not refused. */
  readonly askedIds: readonly number[];
}

type People = Pick<CustomerMembersService, 'fetch' | 'findPeople'>;

/** The colleagues who are not on the channel yet, narrowed by a search. */
export class PeopleToAsk {
  readonly state = new BehaviorSubject<PeopleToAskState>({
    list: 'loading',
    query: '',
    shown: [],
    search: 'over',
    askedIds: [],
  });

  private readonly people: People;
  private everybody: readonly DirectoryMember[] = [];
  /**
   * Raised by each search and each stop: an answer counts only while the number it started with is
   * still the current one.
   */
  private searchNumber = 0;
  private searchTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(people: People) {
    this.people = people;
  }

  async load(): Promise<void> {
    this.change({ list: 'loading' });
    const directory = await this.people.fetch().catch(() => null);
    if (!directory) return this.change({ list: 'failed' });
    this.everybody = notOnTheChannel(directory);
    this.change({ list: 'loaded' });
    // Somebody may have typed before the list was there.
    this.search(this.state.value.query);
  }

  search(query: string): void {
    this.stopSearching();
    const number = this.searchNumber;
    const isMeant = personSearch(query);
    // Spaces at the ends do not count: "c " stays on the device, "co" goes to the server.
    const asksTheServer = query.trim().length >= 2;
    const shown = this.everybody.filter(({ name, handle }) => isMeant(handle, name));
    this.change({ query, shown, search: asksTheServer ? 'running' : 'over' });
    if (!asksTheServer) return;
    this.searchTimer = setTimeout(async () => {
      const found = await this.people.findPeople(query);
      // Clearing the timer cannot call back a request that has been sent, so its late answer is
      // dropped here.
      if (number !== this.searchNumber) return;
      // Null keeps the local matches on show, while an empty answer replaces them.
      this.change(found ? { shown: found, search: 'over' } : { search: 'failed' });
    }, searchesAfter);
  }

  stopSearching(): void {
    clearTimeout(this.searchTimer);
    this.searchNumber++;
  }

  async ask(member: DirectoryMember): Promise<void> {
    // Marked before the outcome is known, so that the row offers no second press meanwhile.
    this.change({ askedIds: [...this.state.value.askedIds, member.id] });
    if (await askOntoTheChannel(member)) return;
    this.change({ askedIds: this.state.value.askedIds.filter((id) => id !== member.id) });
  }

  private change(part: Partial<PeopleToAskState>): void {
    this.state.next({ ...this.state.value, ...part });
  }
}

function notOnTheChannel({
  teamScope,
  team,
  branchScope,
  branch,
  channel,
}: MembersDirectory): DirectoryMember[] {
  const taken = new Set(channel.map(({ id }) => id));
  // `add` returns the set, which is truthy, so an id passes once and is taken from then on. With
  // Ben on the channel, team [me, Dan] and branch [me, Ben, Cora, Dan] give Dan, Cora.
  return [...(teamScope ? team : []), ...(branchScope ? branch : [])].filter(
    ({ id, self }) => !self && !taken.has(id) && taken.add(id),
  );
}
