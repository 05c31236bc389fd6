import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { FaceWithPresence } from './FaceWithPresence.tsx';

/**
 * The letters grow with the circle: 104 pixels wide gives 40 pixel letters.
 */
const face = (size: number) => (
  <span
    style={{
      display: 'grid',
      placeItems: 'center',
      width: size,
      height: size,
      borderRadius: '50%',
      background: 'var(--primary-container)',
      color: 'var(--on-primary-container)',
      fontSize: size / 2.6,
    }}
  >
    MK
  </span>
);

/**
 * The outer call fixes `online`; the function it returns is the example.
 */
const faces = (online: boolean) => () => (
  <div style={{ display: 'flex', gap: 16, alignItems: 'center', flexWrap: 'wrap' }}>
    {[20, 40, 56, 104].map((size) => (
      <FaceWithPresence key={size} size={size} online={online}>
        {face(size)}
      </FaceWithPresence>
    ))}
  </div>
);

export const page: GalleryPage = {
  title: 'FaceWithPresence',
  about: 'Around a person’s picture, wherever it matters whether they can be reached.',
  examples: { Online: faces(true), Offline: faces(false) },
};
