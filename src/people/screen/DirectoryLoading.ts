import { BehaviorSubject } from 'rxjs';
import { type CustomerMembersService, MembersMenuClosed } from '../CustomerMembersService.ts';
import { lastDirectory } from '../lastDirectory.ts';

/** Fetches the directory and the further pages of its branch for a screen, and says how that went. */
export class DirectoryLoading {
  /** Of the latest fetch. `locked`: the people menu is turned off. */
  readonly outcome = new BehaviorSubject<'loading' | 'loaded' | 'failed' | 'locked'>('loading');
  readonly nextPage = new BehaviorSubject<'idle' | 'loading' | 'failed'>('idle');

  private readonly service: CustomerMembersService;

  constructor(service: CustomerMembersService) {
    this.service = service;
  }

  async load(): Promise<void> {
    this.outcome.next('loading');
    try {
      this.outcome.next((await this.service.fetch()) ? 'loaded' : 'failed');
    } catch (error) {
      this.outcome.next(error instanceof MembersMenuClosed ? 'locked' : 'failed');
    }
  }

  async loadMore(): Promise<void> {
    if (this.nextPage.value === 'loading' || !lastDirectory.value?.paging?.more) return;
    this.nextPage.next('loading');
    const isThere = await this.service.loadMore().catch(() => false);
    this.nextPage.next(isThere ? 'idle' : 'failed');
  }
}
