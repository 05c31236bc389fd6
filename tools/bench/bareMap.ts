/*
 * Puts a function on `window` that draws a tile map with OpenLayers and lays cluster badges over
 * it. The people go into a Supercluster index once. After each rendered frame the index is asked
 * for what is in view, and the badges on the map are brought into line with the answer.
 */
import TileLayer from 'ol/layer/Tile.js';
import OpenLayersMap from 'ol/Map.js';
import Overlay from 'ol/Overlay.js';
import { fromLonLat, transformExtent } from 'ol/proj.js';
import ImageTile from 'ol/source/ImageTile.js';
import View from 'ol/View.js';
import Supercluster from 'supercluster';

export interface BareMapSetup {
  tiles: string;
  /** Each as longitude and latitude. */
  people: number[][];
  centre: number[];
  zoom: number;
}

declare global {
  interface Window {
    showBareMap(setup: BareMapSetup): void;
  }
}

const badge = 'width:38px;line-height:38px;border-radius:50%;background:#30a46c;color:#fff;text-align:center';

/** The libraries alone: tiles, and a plain badge for each cluster in view. */
window.showBareMap = ({ tiles, people, centre, zoom }) => {
  const view = new View({ center: fromLonLat(centre), zoom });
  const layers = [new TileLayer({ source: new ImageTile({ url: tiles }) })];
  const map = new OpenLayersMap({ target: 'map', view, layers, controls: [], pixelRatio: 1 });
  const clusters = new Supercluster({ radius: 44, extent: 256, maxZoom: 16 }).load(
    people.map((coordinates) => ({
      type: 'Feature',
      properties: {},
      geometry: { type: 'Point', coordinates },
    })),
  );

  // Supercluster gives `point_count` to clusters only, so a person who stands alone gets a badge
  // with 1.
  function overlayAt(place: number[], count: unknown): Overlay {
    const element = Object.assign(document.createElement('div'), { textContent: String(count ?? 1) });
    element.style.cssText = badge;
    const overlay = new Overlay({
      element,
      position: fromLonLat(place),
      positioning: 'center-center',
      stopEvent: false,
    });
    map.addOverlay(overlay);
    return overlay;
  }

  // The badges now on the map, by the coordinates of their cluster.
  let drawn = new Map<string, Overlay>();
  map.on('postrender', () => {
    // The view's extent is in Web Mercator metres, whereas Supercluster expects degrees as west,
    // south, east, north.
    const [west = 0, south = 0, east = 0, north = 0] = transformExtent(
      view.calculateExtent(),
      'EPSG:3857',
      'EPSG:4326',
    );
    const before = drawn;
    drawn = new Map();
    for (const { geometry, properties } of clusters.getClusters([west, south, east, north], zoom)) {
      const key = geometry.coordinates.join();
      drawn.set(key, before.get(key) ?? overlayAt(geometry.coordinates, properties.point_count));
    }
    // Badges still in view were carried over from `before`, so only those without a place in
    // `drawn` leave the map.
    for (const [key, overlay] of before) if (!drawn.has(key)) map.removeOverlay(overlay);
  });
};
