/*
 * Lays WebSafeBlur over sharp stripes, where blurring is easy to see. The paragraph's background
 * lets 30% through, so the stripes still show behind the text. The blur inherits the 14 pixel
 * corners of the striped box.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { WebSafeBlur } from './WebSafeBlur.tsx';

export const page: GalleryPage = {
  title: 'WebSafeBlur',
  about: 'Under a panel that floats over a busy page.',
  examples: {
    'Over lines': () => (
      <div
        style={{
          padding: 24,
          borderRadius: 14,
          background: 'repeating-linear-gradient(45deg, var(--primary) 0 4px, var(--surface) 4px 16px)',
        }}
      >
        <WebSafeBlur sigma={16}>
          <p style={{ padding: 16, background: 'color-mix(in srgb, var(--surface) 70%, transparent)' }}>
            Still easy to read
          </p>
        </WebSafeBlur>
      </div>
    ),
  },
};
