/** A colour for styles that is one thing in the dark theme and another in the light one, and follows a change. */
export const themed = (dark: string, light: string): string =>
  `color-mix(in srgb, ${light} var(--light-share), ${dark})`;

const percent = (share: number): string => `${Number((share * 100).toFixed(2))}%`;

/** The ground of a panel on the page, at other strengths than the usual `--app-panel`. */
export function appPanelColor({ dark = 0.24, light = 0.78 } = {}): string {
  const grey = Math.min(Math.max(1 - light, 0), 1);
  return themed(
    `rgb(0 0 0 / ${percent(dark)})`,
    `color-mix(in srgb, var(--surface), #edeff2 ${percent(grey)})`,
  );
}

/** A team's or status's own colour (#rrggbb), darkened in the light theme until it can be read there. */
export const readableAccent = (accent: string): string => themed(accent, accentOnLight(accent));

export function accentOnLight(accent: string): string {
  const part = (start: number) => Number.parseInt(accent.slice(start, start + 2), 16) / 255;
  const [red, green, blue] = [part(1), part(3), part(5)];
  const most = Math.max(red, green, blue);
  const least = Math.min(red, green, blue);
  const spread = most - least;
  const lightness = (most + least) / 2;
  // A grey has no hue to strengthen: it would turn red.
  if (spread === 0) return `hsl(0 0% ${percent(Math.min(lightness, 0.34))})`;
  const saturation = Math.max(spread / (1 - Math.abs(2 * lightness - 1)), 0.45);
  const hue = hueOf(red, green, blue, most, spread);
  return `hsl(${Number(hue.toFixed(1))} ${percent(saturation)} ${percent(Math.min(lightness, 0.34))})`;
}

function hueOf(red: number, green: number, blue: number, most: number, spread: number): number {
  if (most === red) return (60 * ((green - blue) / spread) + 360) % 360;
  return most === green ? 60 * ((blue - red) / spread + 2) : 60 * ((red - green) / spread + 4);
}
