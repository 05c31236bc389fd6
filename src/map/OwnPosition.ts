import { BehaviorSubject, filter, first, merge, Subject, Subscription } from 'rxjs';
import { askForTheLocation } from '../account/permissions/askForTheLocation.ts';
import { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import type { LocationTelemetryDecision } from '../account/rights/LocationTelemetryPolicy.ts';
import { locationDecision } from '../account/rights/locationDecision.ts';
import { ago } from '../host/ago.ts';
import { appCameBack } from '../host/appLifecycle.ts';
import { OwnPlace } from '../host/OwnPlace.ts';
import { PositionFix } from '../host/PositionFix.ts';
import { lastKnownPosition, watchPlace } from '../host/readPosition.ts';
import { DeviceLocation, type LocationReadiness } from '../places/DeviceLocation.ts';
import type { GeoPoint } from '../places/GeoPoint.ts';
import type { MapCamera } from '../places/map/MapCamera.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { locationToasts } from './locationToasts.ts';

const whereIAmZoom = 16;
const mayLookElsewhereFor = 30_000;

export interface OwnPositionServices {
  readonly store: SharedPrefsStorageService;
  /** Hands a fix to the channel's session, which decides whether it leaves the device. */
  readonly share: (fix: PositionFix) => void;
  readonly camera: () => MapCamera | null;
}

/** Where this person is: on their map, which follows them, and for the channel. */
export class OwnPosition {
  readonly fix = new BehaviorSubject<PositionFix | null>(null);

  /** Each time that the person comes to the map. */
  readonly mapIsShown = new Subject<void>();

  private readonly services: OwnPositionServices;
  private running = Subscription.EMPTY;
  private watch = Subscription.EMPTY;
  private lookedElsewhereAt = -Infinity;

  constructor(services: OwnPositionServices) {
    this.services = services;
  }

  /** Once the account may: asks for the permission where that is due, and follows the device until `close`. */
  async open(): Promise<void> {
    const running = new Subscription();
    this.running = running;
    const isWanted = () => !running.closed;
    if (!this.decision.allowed) {
      const mayNow = this.mapIsShown.pipe(first(() => this.decision.allowed));
      await new Promise<void>((resolve) => running.add(mayNow.subscribe(resolve)));
    }
    const isOn = await DeviceLocation.isSwitchedOn();
    if (!isWanted()) return;
    // Whoever refuses now, or takes it back, may allow it later.
    running.add(merge(appCameBack, this.mapIsShown).subscribe(() => this.keepWatching()));
    if (!isOn) locationToasts.switchedOff();
    else if ((await askForTheLocation(this.services.store, isWanted)) !== 'granted') return;
    if (!isWanted()) return;
    await this.find();
    if (isWanted() && this.fix.value) this.follow(this.fix.value);
  }

  close(): void {
    this.running.unsubscribe();
  }

  /** The person has asked for another part of the map. */
  looksElsewhere(): void {
    this.lookedElsewhereAt = Date.now();
  }

  /** At once to where the person was last, and then to where they are. */
  async goToCurrentLocation(): Promise<void> {
    if (!this.decision.allowed) return locationToasts.closedByPolicy();
    const { running } = this;
    const isWanted = () => !running.closed;
    const known = this.fix.value;
    if (known) this.showFromNear(known);

    const canBeAsked = (await PlatformPermissions.status('location')) === 'denied';
    if (canBeAsked && (await askForTheLocation(this.services.store, isWanted)) !== 'granted') return;
    if (!isWanted()) return;
    const outcome = await this.find();
    if (!isWanted()) return;
    const found = this.fix.value;
    if (found && found !== known) this.showFromNear(found);
    if (outcome === 'switchedOff') locationToasts.switchedOff();
    else if (outcome === 'refusedForGood') locationToasts.blocked();
    else if (outcome === 'refused' || !found) locationToasts.notFoundYet();
  }

  /** Looks for the device, and follows it from then on: a place that it doesn't find now may come later. */
  private async find(): Promise<LocationReadiness> {
    const { running } = this;
    const { outcome, position } = await DeviceLocation.read({ accuracy: this.accuracy });
    const known = position ?? this.fix.value ?? (await lastKnownPosition());
    if (running.closed) return outcome;
    if (position && PositionFix.isNew(position)) this.take(position);
    // Their own map shows where they were. Colleagues would take that for new.
    else if (known) this.fix.next(known);
    this.keepWatching();
    return outcome;
  }

  /** A refusal ends the watch. Begun anew, it asks nobody. */
  private keepWatching(): void {
    const { allowed, distanceFilterMetres, intervalSeconds } = this.decision;
    if (!allowed || !this.watch.closed) return;
    const steps = OwnPlace.inSteps({ metres: distanceFilterMetres, seconds: intervalSeconds });
    this.watch = watchPlace({ accuracy: this.accuracy })
      .pipe(filter(PositionFix.isNew), steps)
      .subscribe((fix) => {
        this.take(fix);
        this.follow(fix);
      });
    this.running.add(this.watch);
  }

  /** As far as the account and the customer go. */
  private get decision(): LocationTelemetryDecision {
    return locationDecision(this.services.store, 'granted');
  }

  private get accuracy(): 'low' | 'medium' {
    return this.decision.accuracyMetres > 50 ? 'low' : 'medium';
  }

  private take(fix: PositionFix): void {
    this.fix.next(fix);
    if (this.decision.allowed) this.services.share(fix);
  }

  private follow(fix: GeoPoint): void {
    const camera = this.services.camera();
    const since = Math.min(ago(this.lookedElsewhereAt), ago(camera?.touchedAt ?? 0));
    if (since >= mayLookElsewhereFor) camera?.move(fix);
  }

  private showFromNear(fix: GeoPoint): void {
    const camera = this.services.camera();
    camera?.move(fix, Math.max(camera.zoom, whereIAmZoom));
  }
}
