/*
 * Takes pressed notifications from NoticeRoute.pending and leads the person to what they are
 * about. A route that names no other account first closes what is on top, then opens a tab, a page
 * or a chat. One for another account switches there first and is then put back into pending, to be
 * opened under that account. Pending holds a single route, and isSwitching keeps it waiting there
 * during a switch, so a later press replaces an earlier one.
 */
import type { Subscription } from 'rxjs';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { openCallHistory } from '../calls/history/openCallHistory.tsx';
import { turnOf } from '../calls/interruptions/turnOf.ts';
import { invitationAskedFor } from '../calls/invites/InvitationWatch.ts';
import { traceOnDevice } from '../host/traceOnDevice.ts';
import { pendingChatPeer, pendingChatScope, pendingChatScopeAt } from '../navigation/pendingChatPeer.ts';
import type { HomeTab } from '../navigation/shownTab.ts';
import { NoticeRoute, type NoticeTarget } from '../notifications/NoticeRoute.ts';
import { openAbilities } from '../settings/abilities/openAbilities.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { dismissAllModals } from '../ui/layout/modals.ts';
import { openPages } from '../ui/pages/openPages.ts';
import { framePath } from '../ui/pages/PageRoute.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { openMyReports } from '../userReports/openMyReports.tsx';
import { accountsWithASession } from './accountActions.ts';
import { goToWhoeverCalls } from './goToWhoeverCalls.ts';
import { type HomeTabs, tabIsOpenFor, whyThisSectionIsShut } from './HomeTabs.ts';
import { meActions } from './me/meActions.tsx';

/**
 * A target without an entry, such as callHistory, skips both the check of the rights and the
 * choice of a tab in open().
 */
const tabOf: Partial<Record<NoticeTarget, HomeTab>> = {
  privateChat: 'chat',
  chatSection: 'chat',
  talkScreen: 'talk',
};

/** Outlasts the frame, which is made anew for the account that comes. */
let isSwitching = false;

/** Opens what a pressed notification leads to, for as long as this frame's account is in force. */
export function followNoticeRoutes(tabs: HomeTabs): Subscription {
  const visit = AccountVisit.current.value;
  return NoticeRoute.pending.subscribe((route) => {
    // Returning here leaves the route in pending. During a switch that is what keeps a new press
    // until switchFor publishes it again.
    if (!route || !visit || visit.isOver || isSwitching) return;
    // Emptied before anything opens, so that a later subscriber doesn't open the same route again.
    // The null comes straight back to this subscriber and ends at the check above.
    NoticeRoute.pending.next(null);
    traceOnDevice('CorvaneNotice', `opening ${route.target}`);
    // Also where it came for another account: that need not be whose message it was.
    if (route.target === 'nowhere') return;
    if (route.acct && route.acct !== visit.accountId) void switchFor(route);
    else void closeWhatIsOnTop().then(() => visit.isOver || open(visit, route, tabs));
  });
}

async function switchFor(route: NoticeRoute): Promise<void> {
  // The route has already left pending, so a press refused here is not kept for later.
  if (turnOf('otherAccount') !== 'now') {
    return AppNotifications.instance.warning(t('notice.otherAccountWaits'));
  }
  isSwitching = true;
  try {
    const account = (await accountsWithASession(prefs())).find(({ id }) => id === route.acct);
    if (account) await meActions.switchTo(account);
    else AppNotifications.instance.warning(t('notice.otherAccountGone'));
  } finally {
    // Must come before the next() below: subscribers run inside that call, and would turn the
    // route away while this is still true.
    isSwitching = false;
    // A press that came meanwhile is the newer one. After a failed switch, this one would only try again and again.
    const hasSwitched = AccountVisit.current.value?.accountId === route.acct;
    // A press made during the switch wins over this route. Without one, the route goes on if its
    // account is now in force, and otherwise null leaves nothing to open.
    NoticeRoute.pending.next(NoticeRoute.pending.value ?? (hasSwitched ? route : null));
  }
}

async function closeWhatIsOnTop(): Promise<void> {
  // Nothing is closed then, but the promise still resolves and open() runs. That is how open() can
  // find pages still open.
  if (turnOf('pressedNotice') !== 'now') return;
  dismissAllModals();
  await Pages.goTo(framePath);
}

function open(visit: AccountVisit, route: NoticeRoute, tabs: HomeTabs): void {
  // Not awaited, and started before the check below, so callers are told of even when the section
  // turns out to be shut.
  void goToWhoeverCalls(visit, route);
  const rights = AppPermissions.of(prefs());
  const tab = tabOf[route.target];
  if (tab && !tabIsOpenFor(tab, rights)) {
    AppNotifications.instance.warning(whyThisSectionIsShut(tab, rights), {
      dedupeKey: 'notice-section-shut',
    });
    return;
  }
  // A call or an SOS stays where it is. The conversation opens over it, and leads back to it.
  if (tab === 'chat' && openPages.value.length > 0) return void openTheChatHere(route);
  if (tab) tabs.select(tab, rights);

  const { person, name, system, at } = route;
  switch (route.target) {
    case 'privateChat':
      // The system chat goes by its flag, with 0 as a mere filler. A person who is missing or 0
      // publishes nothing, and the press ends at the chat tab.
      if (system) pendingChatPeer.next({ id: 0, name, system, at });
      else if (person && person > 0) pendingChatPeer.next({ id: person, name, system, at });
      break;
    case 'chatSection':
      pendingChatScopeAt.next(route);
      // Comes after pendingChatScopeAt, so that whoever reacts to the scope finds the route
      // already there.
      pendingChatScope.next(route.scope ?? 'branch');
      break;
    case 'talkScreen':
      if (route.invite) invitationAskedFor.next(route.invite);
      break;
    case 'callHistory':
      void openCallHistory();
      break;
    case 'notices':
      void Pages.goTo(route.notice ? `/notices?notice=${encodeURIComponent(route.notice)}` : '/notices');
      break;
    case 'newVersion':
      void Pages.goTo('/new_version');
      break;
    case 'reports':
      void openMyReports();
      break;
    case 'accountRights':
      openAbilities();
      break;
  }
}

async function openTheChatHere(route: NoticeRoute): Promise<void> {
  const { target, person, name, system, scope, at } = route;
  const { chatTabOf } = await import('../inbox/chatTabOf.tsx');
  // Read only once the import has loaded. If no visit is in force by then, neither call below does
  // anything.
  const visit = AccountVisit.current.value;
  const chat = visit && chatTabOf(visit);
  if (target === 'chatSection') chat?.openWhenItIsHere(scope ?? 'branch', route);
  else if (system || person) await chat?.openPrivate(system ? 'system' : (person ?? 0), name, at);
}
