import type { AuditedAction } from '../account/session/AccountHooks.ts';

/** Keeps the organisation's records of who came in and what went wrong. It has no way to send yet. */
export class ClientAuditActionReporter {
  async record(_action: AuditedAction): Promise<void> {}

  /** How many were sent. */
  async flushPending(): Promise<number> {
    return 0;
  }
}

declare module '../services.ts' {
  interface ServiceTypes {
    ClientAuditActionReporter: ClientAuditActionReporter;
  }
}
