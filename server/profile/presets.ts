/** Ready-made pictures for people who put up none of their own: hills under a sun, at different hours. */
export const presets = [
  { key: 'morning', name: 'Morning', sky: '#ffd8a8', sun: '#fff4e0', far: '#e8996b', near: '#a65a49' },
  { key: 'noon', name: 'Noon', sky: '#a5d8ff', sun: '#fff3bf', far: '#6bbf7b', near: '#2b7a4b' },
  { key: 'storm', name: 'Storm', sky: '#adb5bd', sun: '#dee2e6', far: '#748494', near: '#3d4a57' },
  { key: 'dusk', name: 'Dusk', sky: '#b197d8', sun: '#ffc9c9', far: '#7a5fa8', near: '#432f6b' },
  { key: 'night', name: 'Night', sky: '#1d2b4a', sun: '#f1f3f5', far: '#17223b', near: '#0c1220' },
];

/**
 * Painted from back to front: sky, sun, far hills, near hills. A later shape covers an earlier
 * one, so the order of the lines matters.
 */
export function drawPreset({ sky, sun, far, near }: (typeof presets)[number]): string {
  // Nothing may stand before the opening tag: a profile test compares the first ten characters of
  // the picture. Both hills close along the lower edge.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
<path fill="${sky}" d="M0 0h96v96H0z"/>
<circle cx="63" cy="33" r="11" fill="${sun}"/>
<path fill="${far}" d="M0 66 28 34 50 60 66 46 96 74V96H0z"/>
<path fill="${near}" d="M0 80 34 58 64 82 80 72 96 82V96H0z"/>
</svg>`;
}
