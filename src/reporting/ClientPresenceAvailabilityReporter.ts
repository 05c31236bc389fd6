/** Tells the organisation's server whether this person can be reached. It has no way to send yet. */
export class ClientPresenceAvailabilityReporter {
  async flushPending(): Promise<void> {}
}

declare module '../services.ts' {
  interface ServiceTypes {
    ClientPresenceAvailabilityReporter: ClientPresenceAvailabilityReporter;
  }
}
