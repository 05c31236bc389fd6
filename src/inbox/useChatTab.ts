import { useEffect, useMemo } from 'react';
import type { Subscription } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { useIsInFront } from '../ui/pages/thisPage.ts';
import { useValue } from '../ui/useValue.ts';
import { chatTabOf } from './chatTabOf.tsx';
import type { ChatTab } from './tab/ChatTab.ts';

/** The tab's rules, running for as long as its screen is mounted. */
export function useChatTab(visit: AccountVisit): ChatTab {
  const tab = useMemo(() => chatTabOf(visit), [visit]);
  const isInFront = useIsInFront();
  const isLookedAt = useValue(appLifecycle) === 'resumed' && isInFront;
  useEffect(() => ending(tab.start()), [tab]);
  useEffect(() => (isLookedAt ? tab.list.lookAt() : undefined), [tab, isLookedAt]);
  // While a page lies over it, nobody would see what a request opens here.
  useEffect(() => (isInFront ? ending(tab.takeRequests()) : undefined), [tab, isInFront]);
  return tab;
}

const ending = (running: Subscription) => () => running.unsubscribe();
