/*
 * Registers a back stop for as long as the frame is mounted. A press goes to the tabs first; when
 * they have nowhere to go back to, a question follows, and a yes sends the app to the background
 * or steps back in the browser's history. The flag letsBackThrough links the two halves: leave()
 * raises it, and the stop uses it up.
 */
import { useEffect } from 'react';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { appTaskChannel } from '../../host/channels/appTaskChannel.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { BackStops } from '../../ui/layout/BackStops.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { HomeTabs } from '../HomeTabs.ts';

const leavingTakesAtMost = 2_000;

/** Back leads through the tabs, and out of the app only after a question. */
export function useFrameBack(tabs: HomeTabs): void {
  useEffect(() => {
    let letsBackThrough = false;
    let stillHere: ReturnType<typeof setTimeout> | undefined;

    async function leave(): Promise<void> {
      if (!(await confirmLeave())) return;
      if (inAndroidHost) return void appTaskChannel.moveToBackground();
      // A browser has no background: it goes to the page before the app, if there was one.
      letsBackThrough = true;
      history.back();
      // If the page is still here after 2 seconds, going back led nowhere. The flag is lowered so
      // that the next press is caught again.
      stillHere = setTimeout(() => {
        letsBackThrough = false;
        AppNotifications.instance.info(t('home.closeTheWindow'));
      }, leavingTakesAtMost);
    }

    const ending = appLifecycle.subscribe((state) => state === 'detached' && clearTimeout(stillHere));
    ending.add(() => clearTimeout(stillHere));
    ending.add(
      BackStops.addForTheFrame(() => {
        // The flag counts for one press only. Returning false lets that press through, and true
        // keeps it here.
        const takesIt = !letsBackThrough;
        letsBackThrough = false;
        if (takesIt && !tabs.back()) void leave();
        return takesIt;
      }),
    );
    // Removes the back stop and clears the timer as well, since both were added to this
    // subscription.
    return () => ending.unsubscribe();
  }, [tabs]);
}

const confirmLeave = (): Promise<boolean> =>
  askQuestion({
    key: 'ptt-leave-app-dialog',
    title: t('exit.title'),
    body: t('exit.message'),
    no: { label: t('exit.cancel') },
    yes: { label: t('exit.confirm'), key: 'ptt-leave-app-confirm' },
  });
