/** `dimmed` keeps more of the map's contrast than `night`, for picking a spot. */
export type TileLook = 'day' | 'night' | 'dimmed';

/** Changes red, green, blue and alpha values in place. */
type Recolour = (pixels: Uint8ClampedArray) => void;

/** White turns almost black, and black a light grey with a touch of green. */
export const nightMapTileBuilder: Recolour = (pixels) => {
  for (let at = 0; at < pixels.length; at += 4) {
    const light =
      0.1806 * (pixels[at] ?? 0) + 0.6077 * (pixels[at + 1] ?? 0) + 0.0614 * (pixels[at + 2] ?? 0);
    pixels[at] = 213 - light;
    pixels[at + 1] = 222 - light;
    pixels[at + 2] = 210 - light;
  }
};

const dim: Recolour = (pixels) => {
  for (let at = 0; at < pixels.length; at++) {
    if (at % 4 !== 3) pixels[at] = 235 - 0.7 * (pixels[at] ?? 0);
  }
};

/** Once for each tile: a filter over the whole map would be worked out anew for every frame. */
export function inLook(tile: ImageBitmap, look: TileLook): ImageBitmap {
  if (look === 'day') return tile;
  const canvas = new OffscreenCanvas(tile.width, tile.height);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return tile;
  context.drawImage(tile, 0, 0);
  tile.close();
  const image = context.getImageData(0, 0, canvas.width, canvas.height);
  (look === 'night' ? nightMapTileBuilder : dim)(image.data);
  context.putImageData(image, 0, 0);
  return canvas.transferToImageBitmap();
}
