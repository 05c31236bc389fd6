import type { ComponentType } from 'react';

/** One shared element on the developers' page: every example is drawn by itself, in each theme and size. */
export interface GalleryPage {
  title: string;
  /** When to use it, in a sentence. */
  about: string;
  examples: Record<string, ComponentType>;
}
