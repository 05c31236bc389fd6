import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import { isSignedIn } from '../account/session/isSignedIn.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { CallWatchService } from '../calls/CallWatchService.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { LocalNotifications } from '../host/notifications/LocalNotifications.ts';
import { notBuiltYet } from '../notBuiltYet.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { noticeWasPressed } from './noticeWasPressed.ts';
import { OnScreen } from './OnScreen.ts';

const onScreen = new OnScreen();

export const alerts: SubjectStart = {
  register() {
    handedToTheAccount.fill({
      async pushToken() {
        notBuiltYet('alerts');
        return null;
      },
    });
  },

  atStart: {
    liveEventNotifier: () => notBuiltYet('alerts'),
    reachability: () => notBuiltYet('alerts'),
    noticePresses: ({ running }) => running.add(LocalNotifications.presses.subscribe(noticeWasPressed)),
    onScreen: ({ running }) => running.add(() => onScreen.stop()),
  },

  later: {
    onScreen: () => appLifecycle.value === 'resumed' && onScreen.keepSaying(),
    async callWatch({ store }) {
      await CallWatchService.configure();
      await watchForCalls(store);
    },
  },

  // The server must be able to wake this device for each account.
  accountCame: {
    callWatch: (_visit, { store }) => watchForCalls(store),
    reachability: () => notBuiltYet('alerts'),
  },

  cameBack: {
    onScreen: () => onScreen.keepSaying(),
    callWatch: ({ store }) => watchForCalls(store),
    reachability: () => notBuiltYet('alerts'),
  },

  wentAway: {
    onScreen: () => onScreen.stopSaying(),
    reachability: () => notBuiltYet('alerts'),
  },
};

async function watchForCalls(store: SharedPrefsStorageService): Promise<void> {
  if (await isSignedIn(store)) await CallWatchService.keepTheAppReachable();
}
