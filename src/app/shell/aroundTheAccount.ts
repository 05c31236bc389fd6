import { MyAccount } from '../../account/profile/MyAccount.ts';
import type { LocalAccountData } from '../../account/saved/AccountLocalDataSource.ts';
import type { AccountHooks } from '../../account/session/AccountHooks.ts';
import { PhoneWake } from '../../alerts/PhoneWake.ts';
import { AccountLiveLink } from '../../channel/live/AccountLiveLink.ts';
import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { ObservationRecorder } from '../../places/ObservationRecorder.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';
import { getIt } from '../../services.ts';
import { ScopedLocalDataCleanup } from '../../storage/ScopedLocalDataCleanup.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { configureSignedInDependencies } from './signedInDependencies.ts';

configureSignedInDependencies();

/** What the rest of the app does when an account comes, changes and goes. */
export const accountHooks: AccountHooks = {
  startLiveLink: () => AccountLiveLink.instance.start(),
  recordAction: (action) => getIt.get('ClientAuditActionReporter').record(action),
  sendPendingReports() {
    void getIt.get('ClientErrorReporter').flushPending();
    void getIt.get('ClientAuditActionReporter').flushPending();
  },
  noteSignedOut: () =>
    Promise.all([ComingAndGoing.instance.noteSignedOut(), PresenceHeartbeat.instance.stop()]),
  pushToken: async () => PhoneWake.instance.token,
  heardOfMe: (me) => MyAccount.instance.heard(prefs(), me),
  keepFixForLater: (fix) => ObservationRecorder.recordSelfFix(prefs(), fix),
};

export const localAccountData: LocalAccountData = new ScopedLocalDataCleanup(getIt.get('LocalStore'));
