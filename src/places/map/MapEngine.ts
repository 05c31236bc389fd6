import DataTile from 'ol/DataTile.js';
import { boundingExtent } from 'ol/extent.js';
import { defaults as everyGesture } from 'ol/interaction/defaults.js';
import TileLayer from 'ol/layer/Tile.js';
import OpenLayersMap from 'ol/Map.js';
import { fromLonLat, toLonLat, transformExtent } from 'ol/proj.js';
import ImageTile from 'ol/source/ImageTile.js';
import type Tile from 'ol/Tile.js';
import TileState from 'ol/TileState.js';
import View from 'ol/View.js';
import { Subject } from 'rxjs';
import { pause } from '../../network/pause.ts';
import { readPlace } from '../../network/readPlace.ts';
import type { GeoPoint } from '../GeoPoint.ts';
import { KeptMapTiles, NoSuchTile } from './KeptMapTiles.ts';
import type { CameraFit, CameraMove, MapCamera } from './MapCamera.ts';
import { inLook, type TileLook } from './tileLooks.ts';

export interface MapSetup {
  readonly centre: GeoPoint;
  readonly zoom: number;
  readonly minZoom: number;
  readonly maxZoom: number;
  readonly interactive: boolean;
}

/** The width of the world in the map's own units. */
const worldWidth = 2 * Math.PI * 6_378_137;

/** How long a tile that could not be fetched waits until it is asked for again. */
const asksAgainAfter = 10_000;

/** Whatever comes here: the library counts tiles up to a place that can't be for ever, and the whole app stands still. */
function projected({ latitude, longitude }: GeoPoint): number[] {
  const place = readPlace(latitude, longitude);
  return place ? fromLonLat([place.longitude, place.latitude]) : [0, 0];
}

/** The only file that knows the map library. `SlippyMap` loads it when a map is first shown. */
export class MapEngine implements MapCamera {
  readonly moves = new Subject<void>();
  readonly rests = new Subject<void>();

  private readonly map: OpenLayersMap;
  private readonly view: View;
  private readonly tiles = new TileLayer();
  private readonly markers = new Map<HTMLElement, GeoPoint>();
  /** Holds the markers. A drag moves it as a whole, so that none of them is painted anew. */
  private readonly pane = document.createElement('div');
  /** The camera for which the markers were laid out, and how many pixels the map has been dragged since. */
  private laidOut = { scale: '', centre: [0, 0] };
  private shift: [number, number] = [0, 0];
  private lastFrame = '';
  private readonly ending = new AbortController();
  private readonly fingers = new Set<number>();
  private lastTouch = 0;

  constructor(target: HTMLElement, { centre, zoom, minZoom, maxZoom, interactive }: MapSetup) {
    this.view = new View({
      center: projected(centre),
      zoom,
      minZoom,
      maxZoom,
      multiWorld: true,
      constrainRotation: false,
    });
    this.map = new OpenLayersMap({
      target,
      view: this.view,
      layers: [this.tiles],
      controls: [],
      interactions: interactive ? everyGesture() : [],
      // The tiles have no more pixels than that, and drawing more costs half of the frames.
      pixelRatio: 1,
    });
    this.pane.style.cssText = 'position: absolute; top: 0; left: 0; will-change: transform';
    this.map.getOverlayContainer()?.append(this.pane);
    this.map.on('postrender', () => this.afterFrame());
    this.map.on('moveend', () => this.rests.next());
    this.ignoreClicksThatEndADrag();
    this.noteTouches(target);
    // Pixels are known only after a first frame.
    this.map.renderSync();
  }

  get centre(): GeoPoint {
    const [longitude = 0, latitude = 0] = toLonLat(this.view.getCenter() ?? [0, 0]);
    return { latitude, longitude };
  }

  get zoom(): number {
    return this.view.getZoom() ?? 0;
  }

  get rotation(): number {
    return (this.view.getRotation() * 180) / Math.PI;
  }

  get touchedAt(): number {
    return this.fingers.size > 0 ? Date.now() : this.lastTouch;
  }

  get bounds(): [number, number, number, number] {
    const extent = this.view.calculateExtent();
    const [west = 0, south = 0, east = 0, north = 0] = transformExtent(extent, 'EPSG:3857', 'EPSG:4326');
    return [west, south, east, north];
  }

  move(to: GeoPoint, zoom = this.zoom, { durationMs = 0 }: CameraMove = {}): void {
    this.view.cancelAnimations();
    this.view.animate({ center: this.nearest(to), zoom, duration: durationMs });
  }

  fit(points: readonly GeoPoint[], { padding = 0, maxZoom, durationMs = 0 }: CameraFit = {}): boolean {
    const [top, right, bottom, left] =
      typeof padding === 'number' ? [padding, padding, padding, padding] : padding;
    const [width = 0, height = 0] = this.map.getSize() ?? [];
    if (points.length === 0 || width <= left + right || height <= top + bottom) return false;
    this.view.cancelAnimations();
    // On both sides of the date line, people are neighbours.
    const [around = 0] = points[0] ? projected(points[0]) : [];
    this.view.fit(boundingExtent(points.map((point) => this.nearest(point, around))), {
      padding: [top, right, bottom, left],
      maxZoom: maxZoom ?? this.view.getMaxZoom(),
      ...(durationMs > 0 && { duration: durationMs }),
    });
    return true;
  }

  pixelOf(point: GeoPoint): [number, number] {
    const [x = 0, y = 0] = this.map.getPixelFromCoordinate(this.nearest(point)) ?? [];
    return [x, y];
  }

  showTiles(look: TileLook): void {
    const source = new ImageTile({
      maxZoom: 19,
      loader: async (z, x, y, { signal }) =>
        inLook(await KeptMapTiles.store.getImage({ z, x, y }, signal), look),
    });
    source.on('tileloaderror', ({ tile }) => void this.askAgain(tile));
    this.tiles.setSource(source);
  }

  /** Keeps the element's top left corner on the point. A drag that begins on it moves the map. */
  placeMarker(element: HTMLElement, at: GeoPoint): void {
    if (!this.markers.has(element)) this.pane.append(element);
    this.markers.set(element, at);
    this.position(element, at);
  }

  removeMarker(element: HTMLElement): void {
    this.markers.delete(element);
    element.remove();
  }

  dispose(): void {
    this.ending.abort();
    this.moves.complete();
    this.rests.complete();
    this.map.dispose();
    this.tiles.dispose();
  }

  /**
   * The library asks for no tile twice. An idle one is asked for in its turn, once a frame shows it. `load` would fetch it at
   * once, beside all others, and also out of sight.
   */
  private async askAgain(tile: Tile): Promise<void> {
    if (tile instanceof DataTile && tile.getError() instanceof NoSuchTile) return;
    await pause(asksAgainAfter, this.ending.signal);
    if (this.ending.signal.aborted) return;
    tile.setState(TileState.IDLE);
    this.map.render();
  }

  private afterFrame(): void {
    const { view } = this;
    const centre = view.getCenter() ?? [0, 0];
    const scale = [view.getResolution(), view.getRotation(), this.map.getSize()].join();
    const frame = [centre, scale].join();
    if (frame === this.lastFrame) return;
    this.lastFrame = frame;
    this.moveMarkers(centre, scale);
    this.moves.next();
  }

  private moveMarkers(centre: number[], scale: string): void {
    const [thenX = 0, thenY = 0] = this.map.getPixelFromCoordinate(this.laidOut.centre) ?? [];
    const [nowX = 0, nowY = 0] = this.map.getPixelFromCoordinate(centre) ?? [];
    const [x, y] = [Math.round(thenX - nowX), Math.round(thenY - nowY)];
    // After a longer way, a marker may belong on another copy of the world.
    const farthest = Math.min(2000, worldWidth / 16 / (this.view.getResolution() ?? 1));
    const isOnlyDragged = scale === this.laidOut.scale && Math.hypot(x, y) < farthest;
    this.shift = isOnlyDragged ? [x, y] : [0, 0];
    this.pane.style.transform = `translate(${this.shift[0]}px, ${this.shift[1]}px)`;
    if (isOnlyDragged) return;
    this.laidOut = { scale, centre };
    for (const [element, at] of this.markers) this.position(element, at);
  }

  private position(element: HTMLElement, at: GeoPoint): void {
    const [x, y] = this.pixelOf(at);
    element.style.transform = `translate(${Math.round(x) - this.shift[0]}px, ${Math.round(y) - this.shift[1]}px)`;
  }

  /** The world repeats to the east and the west: this is the point on the copy that is in view, or near `middle`. */
  private nearest(point: GeoPoint, middle = this.view.getCenter()?.[0] ?? 0): [number, number] {
    const [x = 0, y = 0] = projected(point);
    return [x + Math.round((middle - x) / worldWidth) * worldWidth, y];
  }

  private noteTouches(target: HTMLElement): void {
    const touched = () => {
      this.lastTouch = Date.now();
    };
    const { signal } = this.ending;
    target.addEventListener('pointerdown', ({ pointerId }) => this.fingers.add(pointerId), { signal });
    for (const event of ['wheel', 'keydown'])
      target.addEventListener(event, touched, { signal, passive: true });
    for (const event of ['pointerup', 'pointercancel'] as const) {
      const lifted = ({ pointerId }: PointerEvent) => this.fingers.delete(pointerId) && touched();
      window.addEventListener(event, lifted, { signal, capture: true });
    }
  }

  /** A marker travels with the pointer, so to the browser a drag that began on it is a click. */
  private ignoreClicksThatEndADrag(): void {
    let wasDragged = false;
    this.map.on('pointerdrag', () => {
      wasDragged = true;
    });
    const viewport = this.map.getViewport();
    viewport?.addEventListener('pointerdown', () => {
      wasDragged = false;
    });
    viewport?.addEventListener(
      'click',
      (event) => wasDragged && event.detail > 0 && event.stopPropagation(),
      true,
    );
  }
}
