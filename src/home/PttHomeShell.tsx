/*
 * Keeps one HomeTabs as the source of the chosen tab and draws the frame around it. A press goes
 * through select, while requests of other screens and pressed notices arrive through one
 * subscription; both end in tabs.current, whose new value draws the frame again. What is drawn is
 * derived from that value and the window's pattern, and goes out through shownTab. The end of a
 * guest's visit runs on its own path, once, whether the guest leaves or the time runs out.
 */
import { usePermissions } from '../account/rights/usePermissions.ts';
import '../ui/texts/homeTexts.ts';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import LockIcon from '~icons/material-symbols/lock-outline';
import { MyAccount } from '../account/profile/MyAccount.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { OngoingCallBar } from '../calls/screen/OngoingCallBar.tsx';
import { ChatUnreadStore } from '../chat/ChatUnreadStore.ts';
import { VoicePlayerBar } from '../conversation/voice/VoicePlayerBar.tsx';
import { type HomeTab, shownTab } from '../navigation/shownTab.ts';
import { StandingNotices } from '../notices/due/StandingNotices.tsx';
import { useDueNotices } from '../notices/due/useDueNotices.ts';
import { useHasUnreadNotices } from '../notices/useHasUnreadNotices.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { AppBottomChrome } from '../ui/layout/AppBottomChrome.tsx';
import type { AppNavigationPattern } from '../ui/layout/AppResponsive.ts';
import { useResponsive } from '../ui/layout/useResponsive.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../ui/theme/PageBackground.tsx';
import { ToastUtils } from '../ui/toasts/ToastUtils.ts';
import { useValue } from '../ui/useValue.ts';
import { endGuestVisit, ownName } from './accountActions.ts';
import { followNoticeRoutes } from './followNoticeRoutes.ts';
import { LazyHomeIndexedStack } from './frame/LazyHomeIndexedStack.tsx';
import type { NavigationProps } from './frame/NavigationEntry.tsx';
import {
  PttDockGeometry,
  PttHomeNavigationBar,
  PttWatchNavigationBar,
} from './frame/PttHomeNavigationBar.tsx';
import { PttHomeSideNavigation } from './frame/PttHomeSideNavigation.tsx';
import { standsBesideTalk } from './frame/standsBesideTalk.ts';
import { useFirstQuestions } from './frame/useFirstQuestions.ts';
import { useFrameBack } from './frame/useFrameBack.ts';
import { GuestVisitBar } from './GuestVisitBar.tsx';
import { HomeTabs } from './HomeTabs.ts';
import { homeTabSpecs } from './homeTabSpecs.tsx';
import styles from './PttHomeShell.module.css';

/** What a signed-in person sees: five tabs, under the navigation that suits the window. */
export function PttHomeShell() {
  const store = prefs();
  // Made once for as long as the frame is mounted. When PttSessionGate mounts the frame anew, a
  // new HomeTabs starts on the tab that its module remembers.
  const [tabs] = useState(() => new HomeTabs());
  const current = useValue(tabs.current);
  const rights = usePermissions();
  const pattern = useResponsive().navigationPattern;
  // With 'chat' chosen in a sidebar window where it stands beside talk, shown is 'talk' while
  // tabs.current stays 'chat', so a narrower window shows the chat again.
  const shown = pattern === 'sidebar' && standsBesideTalk(current, rights) ? 'talk' : current;
  // The value isn't used. Following it draws the frame again when the standing changes, and
  // hasNews below is then asked anew.
  useValue(MyAccount.instance.standing);

  useLayoutEffect(() => shownTab.next(shown), [shown]);
  useEffect(() => {
    const following = tabs.followRequests();
    // Added to the same subscription, so that one unsubscribe ends both when the frame goes.
    following.add(followNoticeRoutes(tabs));
    return () => following.unsubscribe();
  }, [tabs]);
  useFrameBack(tabs);

  // A ref and not a state: a second call sees it at once, without waiting for another draw. It
  // stays set, as the visit can't end twice.
  const isEndingTheVisit = useRef(false);
  const endVisit = async (byChoice: boolean) => {
    if (isEndingTheVisit.current) return;
    isEndingTheVisit.current = true;
    await endGuestVisit(store, { byChoice });
    await Pages.goTo('/server_setup', { replace: true });
  };
  const select = (tab: HomeTab) => {
    // Reads the rights at the moment of the press, not those of the last draw.
    const whyNot = tabs.select(tab, AppPermissions.of(store));
    if (whyNot) ToastUtils.showCustomPositionedToast(whyNot, LockIcon);
  };

  // The hook has to stand first: behind the || it would be skipped on some draws, which React
  // doesn't allow. The account's own news doesn't count while the person is on the me tab.
  const news = useHasUnreadNotices() || (shown !== 'me' && MyAccount.instance.hasNews(store));
  const unreadChat = useValue(ChatUnreadStore.of(useValue(AccountVisit.current)).hasAny);
  const overhang = pattern === 'bottomDock' ? PttDockGeometry.height + PttDockGeometry.orbOverhang : 0;

  const navigation = <Navigation {...{ pattern, shown, rights, news, unreadChat }} onSelect={select} />;
  // The navigation fills one of two slots around main and the other holds false, so main keeps its
  // position among the children and React keeps the tabs.
  const isAtTheSide = pattern === 'rail' || pattern === 'sidebar';

  // One tree for every pattern, so that turning a tablet doesn't make the tabs anew.
  return (
    <PageBackground>
      <Unasked />
      <GuestVisitBar onLeave={() => endVisit(true)} onExpired={() => endVisit(false)} />
      <OngoingCallBar />
      <StandingNotices />
      <VoicePlayerBar className={styles.voiceBar} />
      <div className={styles.frame} data-pattern={pattern}>
        {isAtTheSide && navigation}
        <main className={styles.tabs} aria-label={t('home.signedInAs', { name: ownName(store) })}>
          <AppBottomChrome overhang={overhang}>
            <LazyHomeIndexedStack specs={homeTabSpecs} shown={shown} rights={rights} />
          </AppBottomChrome>
        </main>
        {!isAtTheSide && navigation}
      </div>
    </PageBackground>
  );
}

/** What the app says and asks by itself. Apart from the frame, which would be drawn again at every press. */
function Unasked() {
  useFirstQuestions();
  useDueNotices();
  return null;
}

function Navigation({ pattern, ...props }: NavigationProps & { pattern: AppNavigationPattern }) {
  if (pattern === 'watchMenu') return <PttWatchNavigationBar {...props} />;
  if (pattern === 'bottomDock') return <PttHomeNavigationBar {...props} />;
  // What is left is drawn at the side: the sidebar with true, the rail with false.
  return <PttHomeSideNavigation sidebar={pattern === 'sidebar'} {...props} />;
}
