import type { HowItHappened } from './errors/describeIncident.ts';
import type { ClientErrorReportResult, IncidentReports } from './errors/IncidentReports.ts';
import type { SendOptions } from './sending/ReportOutbox.ts';

export type { HowItHappened };

/** Tells the organisation's server of errors. The first page needs only this much: the rest is loaded when it is used. */
export class ClientErrorReporter {
  /** Takes the errors that React has caught, once a reporter is installed. */
  static onToolkitError: ((error: unknown, componentStack?: string) => void) | undefined;
  private static reporting = false;

  private reports: IncidentReports | undefined;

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

  /** A page has one hook for uncaught errors, and that is the guarded zone's: a second would report it twice. */
  installGlobalHandlers(): void {
    ClientErrorReporter.onToolkitError = (error, context) =>
      void ClientErrorReporter.safely(() =>
        this.captureError(error, { fatal: false, source: 'react_framework', context, library: 'react' }),
      );
  }

  async captureError(error: unknown, how: HowItHappened): Promise<ClientErrorReportResult> {
    return (await this.load()).capture(error, how);
  }

  async flushPending(options?: SendOptions): Promise<number> {
    return (await this.load()).flush(options);
  }

  private async load(): Promise<IncidentReports> {
    const { IncidentReports } = await import('./errors/IncidentReports.ts');
    this.reports ??= new IncidentReports();
    return this.reports;
  }
}
