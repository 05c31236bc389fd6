/*
 * Gives Zoomable a plan with a detail that is worth coming closer for. At its usual size one unit
 * of the drawing is one pixel, so the words on it are 6 pixels high, and 30 at the closest factor
 * of 5. The outer box cuts off what grows beyond it.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { Zoomable } from './Zoomable.tsx';

export const page: GalleryPage = {
  title: 'Zoomable',
  about: 'For what people want to see from closer: two fingers, the wheel or a double press.',
  examples: {
    'A plan': () => (
      <div style={{ overflow: 'hidden', maxWidth: 240 }}>
        <Zoomable>
          <svg viewBox="0 0 240 160" width="240" height="160" role="img" aria-label="Plan of the harbour">
            <path fill="var(--primary-container)" d="M0 0h240v160H0z" />
            <path
              fill="none"
              stroke="var(--on-primary-container)"
              strokeWidth="2"
              d="M20 140V30h60v40h40V30h100v110z"
            />
            <text x="130" y="60" fontSize="6" fill="var(--on-primary-container)">
              Gate two
            </text>
          </svg>
        </Zoomable>
      </div>
    ),
  },
};
