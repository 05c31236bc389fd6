import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import { isSignedIn } from '../../account/session/isSignedIn.ts';
import { Hooks } from '../../Hooks.ts';
import { ago } from '../../host/ago.ts';
import { hasMoved } from '../../host/OwnPlace.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { DeviceTelemetryCollector, type TelemetryRecord } from './DeviceTelemetryCollector.ts';

const looksEvery = 30_000;
const standingStillFor = 120_000;
const movedMetres = 25;

/** The channel lies above it, and knows this. */
export const telemetryHooks = new Hooks<{
  /** The person calls for help from another device, and must not be looked for here. */
  isMyPlaceElsewhere(): boolean;
}>({ isMyPlaceElsewhere: null });

/** Tells the organisation's server where the device is and how it does: when it has moved, or now and then. */
export class DeviceTelemetryReporter {
  static readonly instance = new DeviceTelemetryReporter();

  private timer: ReturnType<typeof setInterval> | undefined;
  private busy = false;
  private lastSent: { record: TelemetryRecord; at: number; scopeId: string | null } | null = null;

  start(): void {
    if (this.timer !== undefined) return;
    this.timer = setInterval(() => void this.reportOnce(), looksEvery);
    void this.reportOnce();
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** Whether the server took a record. Never fails. */
  async reportOnce(): Promise<boolean> {
    const { isMyPlaceElsewhere } = telemetryHooks.all;
    if (this.busy) return false;
    this.busy = true;
    try {
      const store = prefs();
      const scopeId = CustomerAccountScope.activeScopeId(store);
      const record = (await isSignedIn(store)) && (await DeviceTelemetryCollector.collect());
      if (!record || CustomerAccountScope.activeScopeId(store) !== scopeId) return false;
      if (isMyPlaceElsewhere() || !this.worthSending(record, scopeId)) return false;
      const taken = await getIt.get(CustomerAuthRemoteDataSource).reportLocationTelemetry(record);
      if (taken) this.lastSent = { record, at: Date.now(), scopeId };
      return taken;
    } catch {
      return false;
    } finally {
      this.busy = false;
    }
  }

  private worthSending(record: TelemetryRecord, scopeId: string | null): boolean {
    const last = this.lastSent;
    if (!last || last.scopeId !== scopeId) return true;
    return ago(last.at) >= standingStillFor || hasMoved(last.record, record, movedMetres);
  }
}
