import { BehaviorSubject, Subscription, switchMap, timer } from 'rxjs';
import type { CustomerMembersService } from '../CustomerMembersService.ts';
import type { DirectoryMember } from '../DirectoryMember.ts';
import { lastDirectory } from '../lastDirectory.ts';

const typingPause = 350;

export interface BranchSearchState {
  /** As it was typed. */
  readonly query: string;
  /** The server's answer to this very query. */
  readonly server: 'notAsked' | 'searching' | 'failed' | readonly DirectoryMember[];
}

/** What is typed into the search field. The server is asked only while part of the branch is not on the device. */
export class BranchSearch {
  readonly state = new BehaviorSubject<BranchSearchState>({ query: '', server: 'notAsked' });

  private readonly service: CustomerMembersService;
  private asking = Subscription.EMPTY;

  constructor(service: CustomerMembersService) {
    this.service = service;
  }

  searchFor(query: string): void {
    this.stop();
    const asksTheServer = query.trim() !== '' && lastDirectory.value?.paging?.more === true;
    this.state.next({ query, server: asksTheServer ? 'searching' : 'notAsked' });
    if (!asksTheServer) return;
    this.asking = timer(typingPause)
      .pipe(switchMap(() => this.service.findPeople(query).catch(() => null)))
      .subscribe((found) =>
        this.state.next({ query, server: found?.filter(({ self }) => !self) ?? 'failed' }),
      );
  }

  stop(): void {
    this.asking.unsubscribe();
  }
}
