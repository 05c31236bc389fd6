import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { LocalNotifications } from '../host/notifications/LocalNotifications.ts';
import { notBuiltYet } from '../notBuiltYet.ts';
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
    callWatch: () => notBuiltYet('calls'),
  },

  // The server must be able to wake this device for each account.
  accountCame: { reachability: () => notBuiltYet('alerts') },

  cameBack: {
    onScreen: () => onScreen.keepSaying(),
    callWatch: () => notBuiltYet('calls'),
    reachability: () => notBuiltYet('alerts'),
  },

  wentAway: {
    onScreen: () => onScreen.stopSaying(),
    reachability: () => notBuiltYet('alerts'),
  },
};
