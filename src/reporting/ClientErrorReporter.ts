import { notBuiltYet } from '../notBuiltYet.ts';

export interface HowItHappened {
  fatal: boolean;
  /** A short snake_case word for the place that caught it. */
  source: string;
  context?: string;
  library?: string;
}

export type ClientErrorReportResult =
  | 'sent'
  | 'queued'
  | 'skippedPolicyUnavailable'
  | 'skippedPolicyDisabled'
  | 'skippedEndpointUnavailable'
  | 'skippedRateLimited'
  | 'skippedServerDenied'
  | 'skippedQueueDisabled';

/** Tells the organisation's server of errors. It has no way to send yet: every report is skipped. */
export class ClientErrorReporter {
  private static reporting = false;

  /** One report at a time: an error raised while reporting must not start a chain of reports. */
  static async safely(action: () => Promise<unknown>): Promise<void> {
    if (ClientErrorReporter.reporting) return;
    ClientErrorReporter.reporting = true;
    try {
      await action();
    } catch {
      // A report that fails must not become the next error.
    } finally {
      ClientErrorReporter.reporting = false;
    }
  }

  installGlobalHandlers(): void {
    notBuiltYet('reporting');
  }

  async captureError(_error: unknown, _how: HowItHappened): Promise<ClientErrorReportResult> {
    notBuiltYet('reporting');
    return 'skippedPolicyUnavailable';
  }

  async flushPending(): Promise<number> {
    notBuiltYet('reporting');
    return 0;
  }
}

declare module '../services.ts' {
  interface ServiceTypes {
    ClientErrorReporter: ClientErrorReporter;
  }
}
