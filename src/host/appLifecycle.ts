import { BehaviorSubject, filter, skip } from 'rxjs';
import { inAndroidHost } from './inAndroidHost.ts';

/**
 * `resumed`: on screen; `hidden`: behind something else; `paused`: the same on a phone, which then looks at another
 * app or at nothing; `detached`: the page is being left.
 */
export type AppLifecycle = 'resumed' | 'hidden' | 'paused' | 'detached';

/** Changes only when the state really does. Outside a page, in a worker or a test, the app counts as resumed. */
export const appLifecycle = new BehaviorSubject<AppLifecycle>('resumed');

/** Tells each time when the app is on screen again. */
export const appCameBack = appLifecycle.pipe(
  skip(1),
  filter((state) => state === 'resumed'),
);

export function followThePage(
  page: Window,
  lifecycle: BehaviorSubject<AppLifecycle>,
  outOfSight: AppLifecycle = inAndroidHost ? 'paused' : 'hidden',
): void {
  const tell = (state: AppLifecycle) => {
    if (state !== lifecycle.value) lifecycle.next(state);
  };
  const look = () => tell(page.document.visibilityState === 'hidden' ? outOfSight : 'resumed');

  page.addEventListener('visibilitychange', () => {
    // A page that is being left tells of a change afterwards, a phone's even as one in front: that is no return.
    if (lifecycle.value !== 'detached') look();
  });
  page.addEventListener('pagehide', () => tell('detached'));
  // The browser may keep a page that was left, and bring it back as it was.
  page.addEventListener('pageshow', look);
  look();
}

if (typeof window !== 'undefined') followThePage(window, appLifecycle);
