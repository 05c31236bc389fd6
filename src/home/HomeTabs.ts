import { BehaviorSubject, filter, map, merge, type Subscription, skip } from 'rxjs';
import type { AppPermissions } from '../account/rights/AppPermissions.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { pendingChatPeer, pendingChatScope } from '../navigation/pendingChatPeer.ts';
import { pendingPeopleTab } from '../navigation/pendingPeopleTab.ts';
import { askedTab, type HomeTab } from '../navigation/shownTab.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

const longestHistory = 8;

/** A frame that is made anew opens where the person was. */
let sectionLastOpen: HomeTab = 'talk';

export function tabIsOpenFor(tab: HomeTab, rights: AppPermissions): boolean {
  const { chatTab, chatHasAnything, usersTab, pttTab, mapTab } = rights;
  return { chat: chatTab && chatHasAnything, people: usersTab, talk: pttTab, map: mapTab, me: true }[tab];
}

const sectionNames = {
  chat: 'ptt.sectionChat',
  people: 'ptt.sectionUsers',
  talk: 'ptt.sectionTalk',
  map: 'ptt.sectionMap',
  me: 'ptt.me',
} as const;

export function whyThisSectionIsShut(tab: HomeTab, rights: AppPermissions): string {
  if (tab === 'chat' && rights.chatTab) return t('ptt.chatAllClosed');
  return t('ptt.sectionClosed', { name: t(sectionNames[tab]) });
}

/** Which tab of the frame is chosen, and the way back through those before it. */
export class HomeTabs {
  readonly current = new BehaviorSubject(sectionLastOpen);
  private history: HomeTab[] = [];

  /** Whoever signs in next begins on the talk tab. */
  static startOver(): void {
    sectionLastOpen = 'talk';
  }

  /** The person's own choice. Gives the sentence that says why not, if the tab is closed to them. */
  select(tab: HomeTab, rights: AppPermissions): string | null {
    if (tab === this.current.value) return null;
    if (!tabIsOpenFor(tab, rights)) return whyThisSectionIsShut(tab, rights);
    this.goOnTo(tab);
    return null;
  }

  /** False on the talk tab with nothing before it: from there Back leads out of the app. */
  back(): boolean {
    const before = this.history.pop();
    if (!before && this.current.value === 'talk') return false;
    this.show(before ?? 'talk');
    return true;
  }

  /** Shows the tab that another screen has left a request for. That tab takes the request. */
  followRequests(): Subscription {
    const asked = <T>(request: BehaviorSubject<T | null>, tab: HomeTab) =>
      request.pipe(
        skip(1),
        filter((value) => value !== null && tab !== this.current.value),
        map(() => tab),
      );
    return merge(
      asked(pendingChatPeer, 'chat'),
      asked(pendingChatScope, 'chat'),
      asked(pendingPeopleTab, 'people'),
      asked(pendingChannelJoin, 'talk'),
      askedTab.pipe(filter((tab) => tab !== this.current.value)),
    ).subscribe((tab) => this.goOnTo(tab));
  }

  private goOnTo(tab: HomeTab): void {
    const left = this.current.value;
    if (this.history.at(-1) !== left) this.history = [...this.history, left].slice(-longestHistory);
    this.show(tab);
  }

  private show(tab: HomeTab): void {
    sectionLastOpen = tab;
    this.current.next(tab);
  }
}
