import { BehaviorSubject, EMPTY, filter, from, fromEvent, merge, mergeMap, Subscription } from 'rxjs';
import { appCameBack } from '../../host/appLifecycle.ts';
import { browserPermission } from '../../host/browserPermission.ts';
import { PositionFix } from '../../host/PositionFix.ts';
import { searchPosition } from '../../host/readPosition.ts';
import { CurrentPlace } from '../CurrentPlace.ts';
import type { GeoPoint } from '../GeoPoint.ts';

export interface PlaceToSend extends GeoPoint {
  /** For how long it is shared live; 0 for this one place. */
  readonly forSeconds: number;
  /** A point on the map, and not where they are. */
  readonly isPicked: boolean;
}

export type PlaceProblem = Exclude<CurrentPlace['outcome'], 'ok'>;

export interface PlacePickerState {
  readonly finding: boolean;
  readonly whereIAm: PositionFix | null;
  /** When they were there, where nothing as good is found now. */
  readonly lastKnownAt: Date | null;
  /** Whoever followed a device that finds nothing would take where it was for where it is. */
  readonly isFound: boolean;
  /** What lies under the pin, once that is away from where the person is. */
  readonly picked: GeoPoint | null;
  readonly problem: PlaceProblem | null;
}

/** In degrees: some twenty metres. A finger that slips has picked nothing. */
const slack = 0.0002;

/** Which place to send: the person's own, or one that they have brought under the pin. */
export class PlacePicker {
  readonly state = new BehaviorSubject<PlacePickerState>({
    finding: true,
    whereIAm: null,
    lastKnownAt: null,
    isFound: false,
    picked: null,
    problem: null,
  });

  private running = Subscription.EMPTY;
  private search = Subscription.EMPTY;

  start(): void {
    // Whoever comes back may have been to the settings. A browser has its own beside the page.
    const wasAllowed = from(browserPermission('geolocation')).pipe(
      mergeMap((permission) => (permission ? fromEvent(permission, 'change') : EMPTY)),
    );
    this.running = merge(appCameBack, wasAllowed)
      .pipe(filter(() => this.state.value.problem !== null))
      .subscribe(() => void this.findThem({ mayAsk: false }));
    void this.findThem();
  }

  stop(): void {
    this.running.unsubscribe();
  }

  async findThem(how?: { mayAsk: boolean }): Promise<void> {
    const { running } = this;
    this.search.unsubscribe();
    // The map starts afresh afterwards: a point picked on the old one would be sent unseen.
    this.update({ finding: true, problem: null, picked: null });
    const place = await CurrentPlace.read(how);
    if (running.closed) return;
    if (place.outcome !== 'ok') return this.update({ finding: false, problem: place.outcome });
    this.areAt(place.fix, place.isFound);
    if (!PositionFix.isSure(place.fix)) this.searchOn();
  }

  mapMovedTo(centre: GeoPoint): void {
    const { whereIAm } = this.state.value;
    const isAway =
      !whereIAm ||
      Math.abs(centre.latitude - whereIAm.latitude) > slack ||
      Math.abs(centre.longitude - whereIAm.longitude) > slack;
    this.update({ picked: isAway ? centre : null });
  }

  /** A live share follows the device, never a picked point. */
  choice(forSeconds = 0): PlaceToSend | null {
    const { picked, whereIAm } = this.state.value;
    const place = forSeconds > 0 ? whereIAm : (picked ?? whereIAm);
    if (!place) return null;
    return { latitude: place.latitude, longitude: place.longitude, forSeconds, isPicked: place === picked };
  }

  /** Whoever gets a place takes it for exact. */
  private searchOn(): void {
    this.search = searchPosition().subscribe((fix) => this.areAt(fix, true));
    this.running.add(this.search);
  }

  private areAt(whereIAm: PositionFix, isFound: boolean): void {
    const isNew = PositionFix.isNew(whereIAm);
    const lastKnownAt = isNew ? null : whereIAm.at;
    this.update({ finding: false, whereIAm, lastKnownAt, isFound: isFound || isNew });
  }

  private update(change: Partial<PlacePickerState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}
