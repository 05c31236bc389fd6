/*
 * Connects the live debug recorder to the parts of the app that report to it: audio route, press
 * events, presence and screen orientation. It also stops the support session when the account
 * makes way, and has the recorder forget when the account is forgotten.
 */
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { PresenceHeartbeat } from '../channel/live/PresenceHeartbeat.ts';
import { TheScreenTurns } from '../host/TheScreenTurns.ts';
import { audioRouteHooks } from '../voice/AudioRouteController.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { LiveDebug } from './LiveDebug.ts';
import { liveDebugHeader } from './liveDebugHeader.ts';

export const diagnostics: SubjectStart = {
  register() {
    const debug = LiveDebug.instance;
    debug.appFacts = liveDebugHeader;
    audioRouteHooks.fill({ routeDecided: (decision) => debug.record('audio', 'route_decided', decision) });
    PttSessionServiceController.instance.pressReceived = (...press) => debug.pressReceived(...press);
    PresenceHeartbeat.instance.liveDebug = debug;
    TheScreenTurns.instance.reporter = (decision) => debug.record('app', 'orientation', decision);
  },

  // Support would go on waiting for its rows.
  makingWay: { supportSession: () => LiveDebug.instance.stop('signed_out') },

  // An account that was not in force leaves the recorder as it is.
  forget({ wasInForce }) {
    if (wasInForce) LiveDebug.instance.forget();
  },
};
