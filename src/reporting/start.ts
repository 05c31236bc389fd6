/*
 * Ties the reporters to the life of the app and of the account. `register` hands the account code
 * two callbacks, and the other entries are hooks for starting, coming back, going away and signing
 * out. Presence, telemetry and the record of comings and goings each follow these moments on their
 * own.
 */
import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { quietly } from '../network/quietly.ts';
import { getIt } from '../services.ts';
import { ClientAuditActionReporter } from './ClientAuditActionReporter.ts';
import { ClientErrorReporter } from './ClientErrorReporter.ts';
import { ComingAndGoing } from './ComingAndGoing.ts';
import { DeviceTelemetryReporter } from './device/DeviceTelemetryReporter.ts';
import { reportPresence } from './reportPresence.ts';

export const reporting: SubjectStart = {
  register() {
    handedToTheAccount.fill({
      recordAction: (action) => ClientAuditActionReporter.record(action),
      sendPendingReports() {
        // The session is new. Renewing it for a refused report would only bring us here again.
        const once = { renews: false };
        // Neither flush is awaited, so a slow one holds up neither the other nor the caller.
        void quietly(() => getIt.get(ClientErrorReporter).flushPending(once));
        void quietly(() => ClientAuditActionReporter.flushPending(once));
      },
    });
  },

  atStart: { comingAndGoing: () => ComingAndGoing.instance.noteOpened() },

  // For each account, since a sign-out ends the watch.
  accountCame: { comingAndGoing: () => ComingAndGoing.instance.watchForLeaving() },

  later: {
    // The app may have gone to the background before this runs. Then nothing is sent here, and
    // `cameBack` reports it on return.
    presence: () => appLifecycle.value === 'resumed' && reportPresence('resumed', 'startup_ready', true),
    telemetry({ running }) {
      // Handed over even when telemetry doesn't start now, because `cameBack` may start it later
      // and it must still be stopped.
      running.add(() => DeviceTelemetryReporter.instance.stop());
      if (appLifecycle.value === 'resumed') DeviceTelemetryReporter.instance.start();
    },
  },

  cameBack: {
    presence: () => reportPresence('resumed', 'app_lifecycle_resumed'),
    telemetry: () => DeviceTelemetryReporter.instance.start(),
  },

  wentAway: {
    // Silent while the app goes on in another window. The state becomes part of the reason:
    // "detached" gives `app_lifecycle_detached`, and it alone sets the last argument to true.
    presence: (_shell, state) =>
      !LivingWindow.instance.goesOnElsewhere &&
      reportPresence(state, `app_lifecycle_${state}`, state === 'detached'),
    // Only "detached" counts as leaving; telemetry below stops on whatever state comes.
    comingAndGoing: (_shell, state) =>
      state === 'detached' && !LivingWindow.instance.goesOnElsewhere && ComingAndGoing.instance.noteLeaving(),
    telemetry: () => DeviceTelemetryReporter.instance.stop(),
  },

  signingOut: { comingAndGoing: () => ComingAndGoing.instance.noteSignedOut() },
};
