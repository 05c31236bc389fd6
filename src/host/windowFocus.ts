import { BehaviorSubject } from 'rxjs';
import { inAndroidHost } from './inAndroidHost.ts';

/**
 * Whether somebody works in this window. At a desk one may stand in sight all day, on a second screen. A phone shows one
 * app at a time, and `appLifecycle` is enough there: this is always true.
 */
export const windowFocus = new BehaviorSubject(true);

if (typeof document !== 'undefined' && !inAndroidHost) {
  const look = () => {
    const isFocused = document.hasFocus();
    if (isFocused !== windowFocus.value) windowFocus.next(isFocused);
  };
  for (const change of ['focus', 'blur']) window.addEventListener(change, look);
  look();
}
