import { BehaviorSubject, Subscription } from 'rxjs';
import { askForTheLocation } from '../account/permissions/askForTheLocation.ts';
import { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import type { LocationTelemetryDecision } from '../account/rights/LocationTelemetryPolicy.ts';
import { locationDecision } from '../account/rights/locationDecision.ts';
import { DeviceLocation } from '../places/DeviceLocation.ts';
import type { GeoPoint } from '../places/GeoPoint.ts';
import type { MapCamera } from '../places/map/MapCamera.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { locationToasts } from './locationToasts.ts';

const whereIAmZoom = 16;

export interface OwnPositionServices {
  readonly store: SharedPrefsStorageService;
  /** Hands a fix to the channel's session, which decides whether it leaves the device. */
  readonly share: (fix: GeoPoint) => void;
  readonly camera: () => MapCamera | null;
}

/** Where this person is: on their map, which follows them, and for the channel. */
export class OwnPosition {
  readonly fix = new BehaviorSubject<GeoPoint | null>(null);

  private readonly services: OwnPositionServices;
  private running = Subscription.EMPTY;

  constructor(services: OwnPositionServices) {
    this.services = services;
  }

  /** Asks for the permission where that is due, and follows the device until `close`. */
  async open(): Promise<void> {
    const running = new Subscription();
    this.running = running;
    const isWanted = () => !running.closed;
    if (!this.mayUseLocation) return;
    const isOn = await DeviceLocation.isSwitchedOn();
    if (!isWanted()) return;
    if (!isOn) return locationToasts.switchedOff();
    if ((await askForTheLocation(this.services.store, isWanted)) !== 'granted') return;

    const { decision, isBlocked } = await this.decide();
    if (!isWanted()) return;
    if (!decision.allowed) return isBlocked ? locationToasts.blocked() : undefined;
    const settings = locationSettings(decision);
    const { outcome, position } = await DeviceLocation.read({ accuracy: settings.accuracy });
    if (!isWanted()) return;
    if (outcome === 'switchedOff') return locationToasts.switchedOff();
    const follow = (fix: GeoPoint) => {
      this.take(fix);
      this.services.camera()?.move(fix);
    };
    // While the device lies still, a browser's watch tells nothing.
    if (position) follow(position);
    running.add(DeviceLocation.watch(settings).subscribe(follow));
  }

  close(): void {
    this.running.unsubscribe();
  }

  /** At once to where the person was last, and then to where they are. */
  async goToCurrentLocation(): Promise<void> {
    if (!this.mayUseLocation) return locationToasts.closedByPolicy();
    const { running } = this;
    const known = this.fix.value;
    if (known) this.showFromNear(known);

    const { decision, isBlocked } = await this.decide();
    if (running.closed) return;
    if (!decision.allowed) return isBlocked ? locationToasts.blocked() : locationToasts.closedByPolicy();
    const { outcome, position } = await DeviceLocation.read({
      accuracy: locationSettings(decision).accuracy,
    });
    if (running.closed) return;
    if (position) {
      this.take(position);
      this.showFromNear(position);
    } else if (outcome === 'switchedOff') locationToasts.switchedOff();
    else if (outcome === 'refusedForGood') locationToasts.blocked();
    else if (outcome === 'refused' || !known) locationToasts.notFoundYet();
  }

  /** As far as the account and the customer go. */
  private get mayUseLocation(): boolean {
    return locationDecision(this.services.store, 'granted').allowed;
  }

  private async decide() {
    const status = await PlatformPermissions.status('location');
    const isBlocked = status === 'denied' || status === 'permanentlyDenied' || status === 'restricted';
    return { decision: locationDecision(this.services.store, status), isBlocked };
  }

  private take({ latitude, longitude }: GeoPoint): void {
    const fix = { latitude, longitude };
    this.fix.next(fix);
    if (this.mayUseLocation) this.services.share(fix);
  }

  private showFromNear(fix: GeoPoint): void {
    const camera = this.services.camera();
    camera?.move(fix, Math.max(camera.zoom, whereIAmZoom));
  }
}

function locationSettings({
  accuracyMetres,
  distanceFilterMetres,
  intervalSeconds,
}: LocationTelemetryDecision) {
  return { accuracy: accuracyMetres > 50 ? 'low' : 'medium', distanceFilterMetres, intervalSeconds } as const;
}
