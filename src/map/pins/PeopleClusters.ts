import Supercluster from 'supercluster';
import type { GeoPoint } from '../../places/GeoPoint.ts';
import { MapPoint } from '../MapPoint.ts';

/** From this zoom on, everybody has a pin of their own. */
export const partedAtZoom = 17;
const withinPixels = 44;

/** One person, or several who are too close for a pin each. */
export interface Spot {
  /** The same for as long as the same people stand together. */
  readonly key: string;
  readonly at: GeoPoint;
  readonly people: readonly [MapPoint, ...MapPoint[]];
}

/** Which people stand together at which zoom. */
export class PeopleClusters {
  private readonly index = new Supercluster<{ person: MapPoint }>({
    radius: withinPixels,
    extent: 256,
    maxZoom: partedAtZoom - 1,
  });
  /** Each is made once, so that a pin which stays in view is not drawn again. */
  private readonly spots = new Map<MapPoint | number, Spot>();

  constructor(people: readonly MapPoint[]) {
    this.index.load(
      people.map((person) => ({
        type: 'Feature',
        properties: { person },
        geometry: { type: 'Point', coordinates: [person.lng, person.lat] },
      })),
    );
  }

  /** `bounds`: west, south, east and north. */
  within(bounds: [number, number, number, number], zoom: number): Spot[] {
    return this.index.getClusters(bounds, Math.floor(zoom)).flatMap(({ properties, geometry }) => {
      const [longitude = 0, latitude = 0] = geometry.coordinates;
      const which = 'cluster_id' in properties ? properties.cluster_id : properties.person;
      return this.spots.get(which) ?? this.makeSpot(which, { latitude, longitude }) ?? [];
    });
  }

  /** Whether their pins would still lie on each other where nobody is clustered any more. */
  static cannotBeParted(people: readonly MapPoint[]): boolean {
    const pixelsPerDegree = (256 * 2 ** partedAtZoom) / 360;
    const stretch = 1 / Math.cos(((people[0]?.lat ?? 0) * Math.PI) / 180);
    const span = (degrees: number[]) => (Math.max(...degrees) - Math.min(...degrees)) * pixelsPerDegree;
    const [width, height] = [
      span(people.map(({ lng }) => lng)),
      span(people.map(({ lat }) => lat)) * stretch,
    ];
    return Math.hypot(width, height) < withinPixels;
  }

  private makeSpot(which: MapPoint | number, at: GeoPoint): Spot | null {
    const [first, ...others] =
      typeof which === 'number'
        ? this.index.getLeaves(which, Number.POSITIVE_INFINITY).map(({ properties }) => properties.person)
        : [which];
    if (!first) return null;
    const spot: Spot =
      others.length === 0
        ? { key: `pin-${first.userId}`, at: MapPoint.spot(first), people: [first] }
        : { key: `cluster-${first.userId}-${others.length}`, at, people: [first, ...others] };
    this.spots.set(which, spot);
    return spot;
  }
}
