/*
 * Ties the channel to the life of the app and of an account. Registration hands callbacks to the
 * account, telemetry and session code, which look their services up when they are called. The
 * start hooks then put what they subscribe to into the running subscription, while the hooks for
 * an account that came put theirs into its visit, so each ends with its owner. Going away and
 * coming back steer the heartbeat and wake the links. When an account leaves, forget() closes what
 * it opened and empties the shared holders.
 */
import { merge, skip } from 'rxjs';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { AccountChoices } from '../account/profile/AccountChoices.ts';
import { MyAccount } from '../account/profile/MyAccount.ts';
import { CustomerApiClient } from '../account/requests/CustomerApiClient.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { AppPermissionsController } from '../account/rights/AppPermissionsController.ts';
import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import { isSignedIn } from '../account/session/isSignedIn.ts';
import { LeaveTheChannelWhenSignedOut } from '../account/session/LeaveTheChannelWhenSignedOut.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { NetworkChangeWatch } from '../network/NetworkChangeWatch.ts';
import { ClientAuditActionReporter } from '../reporting/ClientAuditActionReporter.ts';
import { ComingAndGoing } from '../reporting/ComingAndGoing.ts';
import { CustomerSosEventReporter } from '../reporting/CustomerSosEventReporter.ts';
import { telemetryHooks } from '../reporting/device/DeviceTelemetryReporter.ts';
import { getIt } from '../services.ts';
import { ChannelListBloc } from './bloc/ChannelListBloc.ts';
import { MapBloc } from './bloc/MapBloc.ts';
import { MessageBloc } from './bloc/MessageBloc.ts';
import { ParticipantsBloc } from './bloc/ParticipantsBloc.ts';
import { SocketBloc } from './bloc/SocketBloc.ts';
import { followTheRights } from './followTheRights.ts';
import { KnownRanks } from './KnownRanks.ts';
import { leaveChannelThatWasTakenAway } from './list/leaveChannelThatWasTakenAway.ts';
import { ownSosIsOver } from './list/ownSosIsOver.ts';
import { AccountLiveLink } from './live/AccountLiveLink.ts';
import { LiveStateService } from './live/LiveStateService.ts';
import { PresenceHeartbeat } from './live/PresenceHeartbeat.ts';
import { registerChannelServices } from './registerChannelServices.ts';
import { SocketRepository } from './SocketRepository.ts';
import { sayThatNotificationsAreOff } from './sayThatNotificationsAreOff.ts';
import { sayThatTheyWereSignedOut } from './sayThatTheyWereSignedOut.ts';
import { sayWhenOffline } from './sayWhenOffline.ts';
import { sessionHooks } from './session/SessionHooks.ts';
import { showChannelNotices } from './showChannelNotices.ts';
import { accountLeftItsSos } from './sos/accountLeftItsSos.ts';
import { OwnSos } from './sos/OwnSos.ts';
import { SosFromTheHeadset } from './sos/SosFromTheHeadset.ts';

/**
 * These services are registered for the app and outlast an account. forget() goes through this
 * list, so a holder that is left out keeps the last account's data for the next one.
 */
const holdSomethingOfTheAccount = [
  LiveStateService,
  MessageBloc,
  MapBloc,
  ParticipantsBloc,
  ChannelListBloc,
] as const;

/**
 * Looks the bloc up at each call, so it can be handed on as a plain callback. Without an argument,
 * SocketBloc gets undefined for how.
 */
const leave = (how?: { isTheirWish: boolean }) => getIt.get(SocketBloc).leave(how);

export const channel: SubjectStart = {
  register(store) {
    registerChannelServices(store);
    // Nothing is looked up while this is filled in. The services are fetched inside the callbacks,
    // when somebody calls them.
    handedToTheAccount.fill({
      startLiveLink: () => AccountLiveLink.instance.start(),
      async isCarried() {
        // Either is enough: a call for help that is being carried, or the floor being held from
        // this device. The floor is looked at only when the first is false.
        return getIt.get(SocketRepository).sos.isCarried || getIt.get(SocketBloc).floor.value.local;
      },
    });
    telemetryHooks.fill({ isMyPlaceElsewhere: () => getIt.get(SocketRepository).isMyPlaceElsewhere });
    // The reporters lie below the channel, which therefore fetches them itself.
    sessionHooks.fill({
      recordAction: (action) => ClientAuditActionReporter.record(action),
      reportSosEvent: (event) => CustomerSosEventReporter.submit(event),
      sendPendingSosEvents: () => CustomerSosEventReporter.flushPending(),
      rememberMyPlace: (fix) => ComingAndGoing.instance.theyAreAt(fix),
    });
  },

  atStart: {
    // They hear what happens on the channel from now on, whether a page shows it or not.
    stateHolders: () => [getIt.get(MessageBloc), getIt.get(MapBloc), getIt.get(ParticipantsBloc)],
    // A channel stays open while the app is stopped for a newer version, so this outlasts the shell as well.
    leaveWhenSignedOut: () => LeaveTheChannelWhenSignedOut.follow(leaveWithTheAccount),
    // Ties each right to what must stop without it. Talk and whispers end at once, while leaving
    // the channel may have to wait for the person's own call for help.
    lostRights({ store, running }) {
      const permissions = AppPermissionsController.instance;
      const { ownSos } = getIt.get(SocketBloc);
      // No right that is withdrawn ends a call for help. By the time that is over, they may have it again.
      const leaveWhatIsClosed = () => {
        // Reads both values afresh on each run. If channel_join goes during a call for help, the
        // first run returns here; when the call ends, the second run leaves, unless channelJoin is
        // true again by then.
        if (OwnSos.isUnderWay(ownSos.value) || AppPermissions.of(store).channelJoin) return;
        leaveChannelThatWasTakenAway(store, leave);
      };
      // A talk by a headset has no button on the screen that would end it.
      permissions.stopWhenLost('ptt', () => getIt.get(SocketBloc).stopRecord('service', { byItself: true }));
      permissions.stopWhenLost('whisper', () => getIt.get(SocketRepository).endPttWhispering());
      permissions.stopWhenLost('channel_join', leaveWhatIsClosed);
      // Without this second trigger, a right lost during a call for help would have no effect once
      // the call is over, since the loss itself was already reported.
      running.add(ownSosIsOver(ownSos).subscribe(leaveWhatIsClosed));
    },
    /** The phone's notice says whether they may talk. */
    rightToTalk({ running }) {
      // Two sources, because the answer can change with the account's rights or with the
      // permissions that come with a single channel in the list.
      const rights = merge(AppPermissions.changes, getIt.get(ChannelListBloc).state);
      running.add(rights.subscribe(() => getIt.get(SocketBloc).showOnTheNotice()));
    },
    network({ running }) {
      // The stop is added before the start, so it is already in place if starting throws halfway.
      // The hooks for an account that came keep the same order.
      running.add(() => NetworkChangeWatch.instance.stop());
      NetworkChangeWatch.instance.start(comeToAnotherNetwork);
    },
    offlineNotice: ({ running }) => running.add(sayWhenOffline()),
    notificationsOff: ({ running }) => running.add(sayThatNotificationsAreOff(getIt.get(SocketBloc))),
    channelNotices: ({ running }) =>
      running.add(showChannelNotices(getIt.get(SocketRepository), getIt.get(SocketBloc))),
  },

  accountCame: {
    myAccount(visit, { store }) {
      visit.add(() => MyAccount.instance.stop());
      // The changes of the live state are passed in, so the account's own data can follow what the
      // server pushes.
      MyAccount.instance.start(store, getIt.get(LiveStateService).changes);
    },
    permissions: (visit, { store }) => followTheRights(visit, store),
    choices(visit) {
      const tell = () => getIt.get(SocketRepository).tellWhetherWhispersAreOpen();
      // The first value is passed over; what counts here is a choice that changes during the
      // visit.
      visit.add(AccountChoices.changes.pipe(skip(1)).subscribe(tell));
    },
    liveLink(visit, { store }) {
      visit.add(() => AccountLiveLink.instance.stop());
      // Hands over a question instead of an answer, so the link can ask again whether somebody is
      // signed in at the time it matters.
      AccountLiveLink.instance.start(() => isSignedIn(store));
    },
    presence(visit) {
      visit.add(() => void PresenceHeartbeat.instance.stop());
      // An account can come while the app is in the background. Then nothing is reported here, and
      // the heartbeat hook under cameBack does it once the app is on the screen.
      if (appLifecycle.value === 'resumed') PresenceHeartbeat.instance.onScreen();
    },
  },

  cameBack: {
    channel: () => getIt.get(SocketBloc).appCameForeground(),
    liveLink: () => AccountLiveLink.instance.appCameBack(),
    // The app can come back with nobody signed in. Without a current visit there is no one to
    // report as present.
    heartbeat: () => AccountVisit.current.value && PresenceHeartbeat.instance.onScreen(),
    sosFromTheHeadset: () => SosFromTheHeadset.instance.appCameBack(),
  },

  wentAway: {
    // If the window lives on elsewhere, the person still counts as being on screen, so the
    // heartbeat is left as it is.
    heartbeat: () => !LivingWindow.instance.goesOnElsewhere && PresenceHeartbeat.instance.offScreen(),
  },

  signingOut: { heartbeat: () => PresenceHeartbeat.instance.stop() },

  // Clears what an account leaves behind in services that outlast it. An account that was not in
  // force returns at once, so the shared holders keep what they have.
  async forget(leaving, store) {
    if (!leaving.wasInForce) return;
    // A sign-in opens it, also one that never gets as far as the shell.
    AccountLiveLink.instance.stop();
    // Starts the closing without waiting for it. The holders below are emptied in the same go,
    // before any await, so no other code runs between these steps and sees half of them cleared.
    const closed = getIt.get(SocketRepository).forget();
    KnownRanks.instance.clear();
    for (const service of holdSomethingOfTheAccount) getIt.get<{ forget(): void }>(service).forget();
    // Waits for both together. If either fails, forget() fails too, and the caller gets that
    // error.
    await Promise.all([closed, accountLeftItsSos(store, leaving.scopeId)]);
  },
};

function leaveWithTheAccount(): void {
  // Has to be read before leave(), which may change the link; afterwards nobody could tell whether
  // they had been on a channel.
  const wasOnAChannel = getIt.get(SocketBloc).channelLink.value !== 'notOnAChannel';
  leave();
  // Somebody who signed out by themselves, or who was on no channel, gets no message.
  if (wasOnAChannel && BootstrapRouteGuard.sessionWasEndedByServer) sayThatTheyWereSignedOut();
}

/** The channel's session sees to it that everything is read anew. */
function comeToAnotherNetwork(): void {
  // The client is reset before the live link hears of the new network, so requests that the link
  // sets off do not go out through the old state.
  CustomerApiClient.instance.reset();
  AccountLiveLink.instance.comeToAnotherNetwork();
}
