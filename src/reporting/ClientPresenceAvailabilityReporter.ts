import type { AppLifecycle } from '../host/appLifecycle.ts';
import { notBuiltYet } from '../notBuiltYet.ts';

export type ClientAvailabilityState = 'available' | 'away' | 'background' | 'offline';

/** Whether this person could be reached at one moment. */
export interface ClientPresenceSnapshot {
  readonly capturedAt: Date;
  readonly availability: ClientAvailabilityState;
  readonly lifecycle: AppLifecycle;
  readonly foreground: boolean;
  readonly platformClass: string;
  readonly connectivityQuality: 'online' | 'offline';
  readonly reasonCode: string;
}

/** Tells the organisation's server whether this person can be reached. It has no way to send yet. */
export class ClientPresenceAvailabilityReporter {
  /** `force` sends it however short ago the last one was. */
  async report(_snapshot: ClientPresenceSnapshot, _options: { force: boolean }): Promise<void> {
    notBuiltYet('reporting');
  }

  async flushPending(): Promise<void> {
    notBuiltYet('reporting');
  }
}

declare module '../services.ts' {
  interface ServiceTypes {
    ClientPresenceAvailabilityReporter: ClientPresenceAvailabilityReporter;
  }
}
