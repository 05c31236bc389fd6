/*
 * Hooks alerts into the stages of the app's life: listening from the start, catching up when an
 * account comes or the app returns, and tidying away at sign-out. What is added to `running` ends
 * together with it, whereas the SOS alarm on the channel is held by the module and set up once.
 * One on-screen reporter is shared by the stages, which start and stop it in turn.
 */
import { distinctUntilChanged, map, merge, type Subscription } from 'rxjs';
import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import { isSignedIn } from '../account/session/isSignedIn.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { CallWatchService } from '../calls/CallWatchService.ts';
import { ChannelListBloc } from '../channel/bloc/ChannelListBloc.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { LocalNotifications } from '../host/notifications/LocalNotifications.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { channelOnScreen } from '../navigation/channelOnScreen.ts';
import { conversationOnScreen } from '../navigation/chatOnScreen.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { openModals } from '../ui/layout/modals.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { AlertCentre } from './centre/AlertCentre.ts';
import { alertOfSosOnTheChannel } from './centre/alertOfSosOnTheChannel.ts';
import { EmergenciesToSee } from './centre/EmergenciesToSee.ts';
import { LiveEventNotifier } from './live/LiveEventNotifier.ts';
import { noticeWasPressed } from './noticeWasPressed.ts';
import { OnScreen } from './OnScreen.ts';
import { Reachability } from './reachability/Reachability.ts';
import { AnsweredOnce } from './wake/AnsweredOnce.ts';
import { PhoneWake } from './wake/PhoneWake.ts';

const onScreen = new OnScreen();
/** It outlasts the shell, so that the next one knows which calls have been told. */
let sosOnTheChannel: Subscription | undefined;

export const alerts: SubjectStart = {
  register() {
    handedToTheAccount.fill({ pushToken: async () => PhoneWake.instance.token });
  },

  atStart: {
    reachability({ running }) {
      // The first catch-up may be answered before anything is drawn.
      AlertCentre.instance.setOnScreen(appLifecycle.value === 'resumed');
      running.add(Reachability.start());
      // A channel stays open while the app is stopped for a newer version, and nothing else sounds the alarm there.
      if (!sosOnTheChannel)
        sosOnTheChannel = alertOfSosOnTheChannel(getIt.get(SocketRepository), AlertCentre.instance);
    },
    noticePresses: ({ running }) => running.add(LocalNotifications.presses.subscribe(noticeWasPressed)),
    // Nothing is started here: this books the stop for the end of `running`, while the saying
    // itself begins in a later stage or on return.
    onScreen: ({ running }) => running.add(() => onScreen.stop()),
    // What a toast tells of may stand before the person now, by whichever way they went there.
    whatIsOnScreen({ running }) {
      // Just the step between no modal and some modal counts. Lengths of 0, 1, 2, 1, 0 pass on as
      // false, true, false, so a second modal on top causes no new look.
      const isCovered = openModals.pipe(
        map(({ length }) => length > 0),
        distinctUntilChanged(),
      );
      const changes = merge(conversationOnScreen, channelOnScreen, isCovered);
      running.add(changes.subscribe(() => AppNotifications.instance.lookAgain()));
    },
    namesOfCallers({ running }) {
      const changes = merge(DirectoryNames.instance.changes, getIt.get(ChannelListBloc).state);
      // The visit is read at each change and not once at the start, so after a switch of account
      // the names go to the emergencies of the one in force.
      running.add(changes.subscribe(() => EmergenciesToSee.of(AccountVisit.current.value).nameAllAnew()));
    },
  },

  later: {
    // The app may have left the screen before this stage is reached. Then nothing is said here,
    // and `cameBack` begins it.
    onScreen: () => appLifecycle.value === 'resumed' && onScreen.keepSaying(),
    async callWatch({ store }) {
      // Configuring is awaited first, because watchForCalls may start the service straight away.
      await CallWatchService.configure();
      await watchForCalls(store);
    },
  },

  // The server must be able to wake this device for each account.
  accountCame: {
    liveEventNotifier: (visit, { store }) => LiveEventNotifier.start(visit, store),
    callWatch: (_visit, { store }) => watchForCalls(store),
    reachability: Reachability.refresh,
  },

  cameBack: {
    onScreen: () => onScreen.keepSaying(),
    callWatch: ({ store }) => watchForCalls(store),
    reachability: Reachability.refresh,
  },

  wentAway: {
    onScreen: () => onScreen.stopSaying(),
    reachability: () => AlertCentre.instance.setOnScreen(false),
  },

  signingOut: { push: () => PhoneWake.instance.unsubscribe() },

  async forget({ accountId, wasInForce, why }, store) {
    // After a switch everything noted for the account stays as it is, since the rest of this
    // method is skipped.
    if (why === 'switched') return;
    // Notices are cleared by account id, whichever account goes. The other two take no id, so they
    // run just for the account that was in force; otherwise their entry is a plain false, which
    // Promise.all lets through.
    await Promise.all([
      SystemNotices.instance.forgetAccount(accountId),
      wasInForce && new AnsweredOnce(store).forget(),
      wasInForce && PhoneWake.instance.forget(),
    ]);
  },
};

async function watchForCalls(store: SharedPrefsStorageService): Promise<void> {
  // The service is left alone while nobody is signed in, whichever stage asks for it.
  if (await isSignedIn(store)) await CallWatchService.keepTheAppReachable();
}
