/*
 * Shows UserHandle as plain text, as a button that copies, and in a box of 160 pixels that is too
 * narrow for the long handle.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { UserHandle } from './UserHandle.tsx';

export const page: GalleryPage = {
  title: 'UserHandle',
  about: 'Beside or below a person’s name.',
  examples: {
    'To read': () => <UserHandle handle="mina.k" size={12} />,
    'To copy': () => <UserHandle handle="mina.k" size={13.5} copyable />,
    'Too long': () => (
      <div style={{ width: 160 }}>
        <UserHandle handle="harbour.master.of.the.night" size={13.5} copyable />
      </div>
    ),
  },
};
