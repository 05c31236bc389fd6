export interface Box {
  readonly width: number;
  readonly height: number;
}

const tallest = 320;

/** How wide a picture's bubble is on a screen of this width. */
export const pictureWidthIn = (screenWidth: number): number => Math.min(280, 0.62 * screenWidth);

/** The box of a picture or a video within a width. Extreme shapes are cropped; an unknown one (0) is 4:3. */
export function pictureBoxFor(width: number, height: number, within: number): Box {
  if (width <= 0 || height <= 0 || within <= 0) return { width: within, height: (within * 3) / 4 };
  const shape = Math.min(2.4, Math.max(0.52, width / height));
  return within / shape > tallest
    ? { width: shape * tallest, height: tallest }
    : { width: within, height: within / shape };
}
