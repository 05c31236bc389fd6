/*
 * Lists by name what is started for somebody signed in, and ties together parts that do not know
 * each other: permissions to the channel, the push-to-talk service to its action handler, the
 * debug record to those who feed it. The caller runs the steps and gets back whatever each
 * returns, a promise included. Most container entries are looked up inside the steps, so a lazily
 * registered one comes into being when its step runs. A change of network has a path of its own,
 * which resets the API client and then starts the live link again.
 */
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { CustomerApiClient } from '../../account/requests/CustomerApiClient.ts';
import { AppPermissionsController } from '../../account/rights/AppPermissionsController.ts';
import { LeaveTheChannelWhenSignedOut } from '../../account/session/LeaveTheChannelWhenSignedOut.ts';
import { SessionKeeper } from '../../account/session/SessionKeeper.ts';
import { LiveEventNotifier } from '../../alerts/LiveEventNotifier.ts';
import { Reachability } from '../../alerts/Reachability.ts';
import { TheFirstFrameOverTheKeyguard } from '../../calls/TheFirstFrameOverTheKeyguard.ts';
import { leaveChannelThatWasTakenAway } from '../../channel/list/leaveChannelThatWasTakenAway.ts';
import { AccountLiveLink } from '../../channel/live/AccountLiveLink.ts';
import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { speakCuesWith } from '../../channel/sayOutLoud.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { GlobalPreparedMessages } from '../../chat/GlobalPreparedMessages.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { OperatorPreparedMessages } from '../../chat/OperatorPreparedMessages.ts';
import { PreparedMessagesSettings } from '../../chat/PreparedMessagesSettings.ts';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { TheScreenTurns } from '../../host/TheScreenTurns.ts';
import { VideoQuality } from '../../media/VideoQuality.ts';
import { VoicePlayback } from '../../media/VoicePlayback.ts';
import { NetworkChangeWatch } from '../../network/NetworkChangeWatch.ts';
import { DirectoryWatch } from '../../people/DirectoryWatch.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { PttSessionServiceController } from '../../voice/PttSessionServiceController.ts';
import { followTheSession } from './followTheSession.ts';
import { handlePttServiceAction } from './handlePttServiceAction.ts';
import { liveDebugHeader } from './liveDebugHeader.ts';
import type { Shell } from './Shell.ts';
import { sosHooks } from './sosHooks.ts';

/** Of these texts, each account of the device has a copy of its own. */
const copiedForTheAccount = [
  'app_permissions',
  'connected_system',
  'active_restriction',
  'avatar_privacy',
  'display_name',
  'my_handle',
  'my_bio',
  'password_from',
];

/** What runs as long as somebody is signed in, in its order. */
export function services(shell: Shell): Record<string, () => unknown> {
  const { store } = shell;
  const permissions = AppPermissionsController.instance;
  const pttService = PttSessionServiceController.instance;
  // A function and not a value, so that building the table does not yet create the socket service.
  const channel = () => getIt.get('SocketService');
  // Shared by two steps below: a lost right to join and a refused rejoin both end in the same way
  // of leaving.
  const leaveWhatWasTakenAway = () =>
    leaveChannelThatWasTakenAway(store, () => getIt.get('SocketBloc').leave());

  return {
    // The hooks close over this shell, so a later shell has to run this step again to put its own
    // in place.
    sosFromTheHeadset() {
      SosFromTheHeadset.instance.hooks = sosHooks(shell);
    },
    // They hear what happens on the channel from now on, whether a page shows it or not.
    messages: () => getIt.get('MessageBloc'),
    // The lookup is the whole step: it builds the lazily registered bloc, which would otherwise
    // not exist until a page asked for it.
    map: () => getIt.get('MapBloc'),
    participants: () => getIt.get('ParticipantsBloc'),
    liveEventNotifier: () => LiveEventNotifier.instance.start(),
    speech: () => getIt.get('TtsService').becomeTheApp(),
    // Only the flag for an SOS and the language are taken from the cue and handed on in the order
    // that speakCue expects.
    spokenCues: () =>
      speakCuesWith((words, cue) => getIt.get('TtsService').speakCue(words, cue.isSos, cue.languageTag)),
    reachability: () => Reachability.instance.start(),
    phoneLock: () => ThePhoneIsLocked.instance.start(),
    firstFrame: () => TheFirstFrameOverTheKeyguard.start(),
    blockedUsers: () => BlockedUsers.instance.refresh(),
    preparedMessages: () => GlobalPreparedMessages.instance.load(),
    preparedMessagesSettings: () => PreparedMessagesSettings.instance.load(),
    operatorPreparedMessages: () => OperatorPreparedMessages.instance.start(),
    groupChats: () => GroupChats.instance.start(),
    leaveWhenSignedOut: () =>
      LeaveTheChannelWhenSignedOut.follow(store, () => getIt.get('SocketBloc').leave()),
    sessionKeeper: () => SessionKeeper.instance.start(store),
    audioRoute: () =>
      AudioRouteController.instance.start(store, {
        // Each decision about the route goes into the debug record, under the area 'audio'.
        routeDecided: (decision) => LiveDebug.instance.record('audio', 'route_decided', decision),
      }),
    audio: () => AudioRouteController.takeTheAudioFromWebRtc(),
    opened: () => ComingAndGoing.instance.noteOpened(),
    leaving: () => ComingAndGoing.instance.watchForLeaving(),
    // These changes come from the same LiveStateService that the socket service is built with, so
    // both work on one state.
    myAccount: () => MyAccount.instance.start(store, getIt.get('LiveStateService').changes),
    directory: () => DirectoryWatch.instance.start(store),
    videoQuality: () => VideoQuality.instance.begin(store),
    accountScope: () => CustomerAccountScope.keepActiveAccountInStep(store, copiedForTheAccount),
    // A talk by a headset has no button on the screen that would end it.
    stopATalk: () => permissions.stopWhenLost('ptt', () => getIt.get('SocketBloc').stopRecord('service')),
    // Goes straight to the socket service, whereas the end of a talk above goes through
    // SocketBloc.
    stopAWhisper: () => permissions.stopWhenLost('whisper', () => channel().endPttWhispering()),
    leaveTheChannel: () => permissions.stopWhenLost('channel_join', leaveWhatWasTakenAway),
    // This is a single slot: running the step again replaces the callback and does not add a
    // second one.
    refusedRejoin() {
      channel().onRejoinRefused = leaveWhatWasTakenAway;
    },
    session: () => followTheSession(store),
    pttService() {
      // Set before the bridge is opened, so that no press can come over the bridge ahead of its
      // receiver.
      pttService.pressReceived = (...press) => LiveDebug.instance.pressReceived(...press);
      // The result is returned so that the caller can see how the opening of the bridge ends.
      return pttService.initializeActionBridge((action) => handlePttServiceAction(shell, action));
    },
    liveDebug() {
      // The function itself is handed over, not its result, so the header is read when it is
      // wanted and not at the start.
      LiveDebug.instance.header = liveDebugHeader;
      PresenceHeartbeat.instance.liveDebug = LiveDebug.instance;
      TheScreenTurns.instance.reporter = (decision) =>
        LiveDebug.instance.record('app', 'orientation', decision);
    },
    voicePlayback: () => VoicePlayback.instance.pickUpWhatIsPlaying(),
    network: () => NetworkChangeWatch.instance.start(() => comeToAnotherNetwork(store)),
  };
}

/** That everybody reads anew, the channel's session sees to. */
function comeToAnotherNetwork(store: SharedPrefsStorageService): void {
  // The client is reset before the link starts, so the new attempt does not begin ahead of the
  // reset. Without a signed-in account that can be routed, the reset is all that happens.
  CustomerApiClient.instance.reset();
  // Without this it may be a minute until the next attempt, and nobody would hear of an alert.
  if (BootstrapRouteGuard.hasRoutableSignedInAccount(store)) AccountLiveLink.instance.start();
}
