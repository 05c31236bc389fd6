/*
 * Prints the size of a text area that can be dragged larger, as the measuring box reports it.
 */
import { useState } from 'react';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { MeasuredSize } from './MeasuredSize.tsx';

function Example() {
  // Stands at 0 × 0 until the first report arrives after mounting.
  const [size, setSize] = useState({ width: 0, height: 0 });
  // The output is outside the measured box, so a new number in it does not change what is
  // measured.
  return (
    <>
      <MeasuredSize onSizeChanged={setSize}>
        <textarea defaultValue="Drag my corner" aria-label="Drag my corner" style={{ width: '100%' }} />
      </MeasuredSize>
      <output>
        {size.width} × {size.height}
      </output>
    </>
  );
}

export const page: GalleryPage = {
  title: 'MeasuredSize',
  about: 'When one part of a page must make room for another.',
  examples: { 'Its content is this large': Example },
};
