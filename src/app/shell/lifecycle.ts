/*
 * Builds two ordered tables of named steps, one for the return to the app and one for leaving it,
 * and runs neither itself. Building a table starts nothing: each step finds its singleton or
 * container entry only when it is called. Both tables report presence through one function, which
 * derives availability, foreground and connectivity from the lifecycle, so the two directions
 * cannot disagree. One step of the return also asks for a press made while nobody listened and
 * feeds it into the stream for live presses.
 */
import { AppPermissionsController } from '../../account/rights/AppPermissionsController.ts';
import { SessionKeeper } from '../../account/session/SessionKeeper.ts';
import { Reachability } from '../../alerts/Reachability.ts';
import { CallNotifications } from '../../calls/CallNotifications.ts';
import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import type { AppLifecycle } from '../../host/appLifecycle.ts';
import { ClientPlatform } from '../../host/ThisAppsPlatformDescriptor.ts';
import type { ClientAvailabilityState } from '../../reporting/ClientPresenceAvailabilityReporter.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';
import { getIt } from '../../services.ts';
import { recoverPendingSosCountdown } from './recoverPendingSosCountdown.ts';
import type { Shell } from './Shell.ts';
import { watchForCalls } from './watchForCalls.ts';

/**
 * The Record type makes the compiler demand an availability for every lifecycle that is added.
 */
const availabilities: Record<AppLifecycle, ClientAvailabilityState> = {
  resumed: 'available',
  hidden: 'away',
  paused: 'background',
  detached: 'offline',
};

/** What happens, in this order, when the person looks at the app again. */
export function cameBack(shell: Shell): Record<string, () => unknown> {
  const { store, onScreen } = shell;
  return {
    onScreen: () => onScreen.keepSaying(),
    callWatch: () => watchForCalls(store),
    rights: () => AppPermissionsController.instance.refresh(),
    session: () => SessionKeeper.instance.renewIfDueSoon(),
    channel: () => getIt.get('SocketBloc').appCameForeground(),
    missedPress: takeUpAnyPressThatDidNotLand,
    presence: () => reportPresence('resumed', 'app_lifecycle_resumed'),
    heartbeat: () => PresenceHeartbeat.instance.onScreen(),
    reachability: () => Reachability.instance.resumed(),
    sosFromTheHeadset: () => SosFromTheHeadset.instance.appCameBack(),
    sosCountdown: () => recoverPendingSosCountdown(shell),
    telemetry: () => getIt.get('DeviceTelemetryReporter').start(),
  };
}

/** And when they look elsewhere, or leave. */
export function wentAway(
  { onScreen }: Shell,
  state: Exclude<AppLifecycle, 'resumed'>,
): Record<string, () => unknown> {
  return {
    onScreen: () => onScreen.stopSaying(),
    // Only 'detached' forces the report. 'hidden' goes out as 'app_lifecycle_hidden' with force
    // false, so the reporter may hold it back.
    presence: () => reportPresence(state, `app_lifecycle_${state}`, state === 'detached'),
    heartbeat: () => PresenceHeartbeat.instance.offScreen(),
    reachability: () => Reachability.instance.backgrounded(),
    // For 'hidden' and 'paused' this yields false and notes nothing.
    leaving: () => state === 'detached' && ComingAndGoing.instance.noteLeaving(),
    telemetry: () => getIt.get('DeviceTelemetryReporter').stop(),
  };
}

/** `force` sends it however short ago the last report was. */
export function reportPresence(lifecycle: AppLifecycle, reasonCode: string, force = false): Promise<void> {
  const availability = availabilities[lifecycle];
  // Connectivity is derived here, not measured: 'paused' becomes 'background' and so 'online', and
  // just 'detached' becomes 'offline'.
  const snapshot = {
    capturedAt: new Date(),
    availability,
    lifecycle,
    foreground: lifecycle === 'resumed',
    platformClass: ClientPlatform.customerPlatform,
    connectivityQuality: availability === 'offline' ? 'offline' : 'online',
    reasonCode,
  } as const;
  return getIt.get('ClientPresenceAvailabilityReporter').report(snapshot, { force });
}

/** A call's notice may have been pressed while nobody here could hear it. */
async function takeUpAnyPressThatDidNotLand(): Promise<void> {
  const calls = CallNotifications.instance;
  const press = await calls.pressedWhileAway();
  // Sent through the same stream as a live press, so its subscribers need no second path.
  if (press) calls.pressed.next(press);
}
