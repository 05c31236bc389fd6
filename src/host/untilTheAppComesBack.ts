import { appLifecycle } from './appLifecycle.ts';

/**
 * Waits while the user is away in another app, half an hour at most. Whoever has not left after 3 seconds is not
 * going anywhere.
 */
export function untilTheAppComesBack(): Promise<void> {
  return new Promise((resolve) => {
    let left = false;
    const end = () => {
      clearTimeout(notGoing);
      clearTimeout(notReturning);
      listening.unsubscribe();
      resolve();
    };
    const notGoing = setTimeout(() => {
      if (!left) end();
    }, 3000);
    const notReturning = setTimeout(end, 30 * 60_000);
    const listening = appLifecycle.subscribe((state) => {
      if (state !== 'resumed') left = true;
      else if (left) end();
    });
  });
}
