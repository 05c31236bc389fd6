/** Tells the organisation how the device is: its battery, its network. It has no way to send yet. */
export class DeviceTelemetryReporter {
  start(): void {}

  stop(): void {}
}

declare module '../services.ts' {
  interface ServiceTypes {
    DeviceTelemetryReporter: DeviceTelemetryReporter;
  }
}
