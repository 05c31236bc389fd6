/*
 * Decides whether one kind of report may go out now, and to which path. Configuration, telemetry
 * switch, session and endpoint are tried in that order, and the first that fails names the closed
 * gate. An open gate carries the configuration, path and account along, so the sender works with
 * the very values that were checked.
 */
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import type { CustomerBootstrapConfigModel } from '../../account/contract/CustomerBootstrapConfigModel.ts';
import { lastConfig } from '../../account/rights/lastConfig.ts';
import { isSignedIn } from '../../account/session/isSignedIn.ts';
import type { WhichAccount } from '../../account/visit/AccountVisit.ts';
import { Cli001SensitiveDataGuard } from '../../network/Cli001SensitiveDataGuard.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

export type ReportEndpointName = 'incident' | 'audit_event' | 'presence' | 'sos_event';

export interface OpenGate {
  readonly code: 'ready';
  readonly config: CustomerBootstrapConfigModel;
  readonly endpointPath: string;
  /** Whose report it is. Without an account nothing can be queued. */
  readonly account: WhichAccount | null;
}

export type Cli001ReportingGate =
  | OpenGate
  | {
      readonly code:
        | 'bootstrapUnavailable'
        | 'telemetryDisabled'
        | 'sessionUnavailable'
        | 'endpointUnavailable';
    };

/** The organisation's configuration says which reports it wants, and where. It is read anew for each of them. */
export const Cli001ReportingPolicy = {
  async resolveReportEndpoint(
    store: SharedPrefsStorageService,
    name: ReportEndpointName,
    needsTelemetry: boolean,
  ): Promise<Cli001ReportingGate> {
    // Account and configuration are read before the first `await`, so both belong to the same
    // moment even if another account comes into force while the session is looked up.
    const account = CustomerAccountScope.accountInForce(store);
    const config = lastConfig(store);
    if (!config) return { code: 'bootstrapUnavailable' };
    if (needsTelemetry && !config.telemetryPolicy.enabled) return { code: 'telemetryDisabled' };
    if (!(await isSignedIn(store))) return { code: 'sessionUnavailable' };
    // A kind without a path becomes empty text, and the guard decides on that too. The trimmed
    // form is both judged and handed on: " /errors " goes out as "/errors".
    const endpointPath = config.reportEndpoints[name]?.trim() ?? '';
    if (!Cli001SensitiveDataGuard.isSafeRelativeEndpoint(endpointPath))
      return { code: 'endpointUnavailable' };
    return { code: 'ready', config, endpointPath, account };
  },
};
