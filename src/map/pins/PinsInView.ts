import { BehaviorSubject, Subscription } from 'rxjs';
import type { GeoPoint } from '../../places/GeoPoint.ts';
import type { MapCamera } from '../../places/map/MapCamera.ts';
import { MapPoint } from '../MapPoint.ts';
import { PeopleClusters, partedAtZoom, type Spot } from './PeopleClusters.ts';

export const clusterAnimationMs = 500;
/** Top, right, bottom and left: the outermost pins and their names must not end under the chips or the dock, or off the map. */
const clearOfTheControls = () => [90, 88, globalThis.innerHeight < lowWindow ? 130 : 170, 88] as const;
/** On a phone held sideways, a bunch would not open any more with so much kept clear. */
const lowWindow = 400;
const fanRadius = 48;
/** How much is drawn beyond each edge, as a share of the view: a short drag then draws nothing anew. */
const margin = 0.2;

type Bounds = [west: number, south: number, east: number, north: number];

export interface DrawnSpot extends Spot {
  /** Where its people were drawn before the zoom changed. */
  readonly cameFrom?: GeoPoint | undefined;
  /** In a fan: so many pixels to the right and down from `at`. */
  readonly offset?: readonly [number, number];
}

/** The pins and clusters that a camera sees. */
export class PinsInView {
  readonly spots = new BehaviorSubject<readonly DrawnSpot[]>([]);

  private readonly camera: MapCamera;
  private clusters = new PeopleClusters([]);
  private drawn: { bounds: Bounds; level: number } | null = null;
  /** The ids of those who are fanned out. */
  private fanned = new Set<number>();

  constructor(camera: MapCamera) {
    this.camera = camera;
  }

  follow(): Subscription {
    const following = new Subscription();
    following.add(this.camera.moves.subscribe(() => this.isCovered || this.draw()));
    following.add(this.camera.rests.subscribe(() => this.level < partedAtZoom && this.fanned.clear()));
    return following;
  }

  show(people: readonly MapPoint[]): void {
    this.clusters = new PeopleClusters(people);
    this.draw();
  }

  /** Goes near enough to tell a cluster's people apart. */
  openUp(cluster: Spot): void {
    const spots = cluster.people.map(MapPoint.spot);
    const ids = cluster.people.map(({ userId }) => userId);
    this.fanned = new Set(PeopleClusters.cannotBeParted(cluster.people) ? ids : []);
    const how = { maxZoom: partedAtZoom, durationMs: clusterAnimationMs };
    // A watch has no room to spare.
    if (!this.camera.fit(spots, { ...how, padding: clearOfTheControls() })) this.camera.fit(spots, how);
  }

  /** A zoom that was flown to can end a hair short of its whole number. */
  private get level(): number {
    return Math.min(Math.floor(this.camera.zoom + 0.001), partedAtZoom);
  }

  private get isCovered(): boolean {
    if (this.drawn?.level !== this.level) return false;
    const [west, south, east, north] = this.camera.bounds;
    const { bounds } = this.drawn;
    return west >= bounds[0] && south >= bounds[1] && east <= bounds[2] && north <= bounds[3];
  }

  private draw(): void {
    const { level } = this;
    const [west, south, east, north] = this.camera.bounds;
    const [across, up] = [(east - west) * margin, (north - south) * margin];
    const bounds: Bounds = [west - across, south - up, east + across, north + up];
    const found = this.clusters.within(bounds, level);
    const spots = this.drawn && this.drawn.level !== level ? withOrigins(found, this.spots.value) : found;
    this.drawn = { bounds, level };
    this.spots.next(level === partedAtZoom ? withFan(spots, this.fanned) : spots);
  }
}

function withOrigins(spots: Spot[], before: readonly Spot[]): DrawnSpot[] {
  const drawnAt = new Map(
    before.flatMap(({ people, at }) => people.map(({ userId }) => [userId, at] as const)),
  );
  return spots.map((spot) => ({ ...spot, cameFrom: drawnAt.get(spot.people[0].userId) }));
}

function withFan(spots: DrawnSpot[], fanned: ReadonlySet<number>): DrawnSpot[] {
  const opened = spots.filter(({ people }) => fanned.has(people[0].userId));
  const together = opened.flatMap(({ people }) => people);
  const [first, second] = opened;
  // One of them may have walked off since.
  if (!first || !second || !PeopleClusters.cannotBeParted(together)) return spots;
  // Somebody else may have come to them.
  const fan = spots.filter(({ people }) => PeopleClusters.cannotBeParted([...together, ...people]));
  return spots.map((spot) => {
    if (!fan.includes(spot)) return spot;
    const angle = (2 * Math.PI * fan.indexOf(spot)) / fan.length;
    return { ...spot, at: first.at, offset: [fanRadius * Math.sin(angle), -fanRadius * Math.cos(angle)] };
  });
}
