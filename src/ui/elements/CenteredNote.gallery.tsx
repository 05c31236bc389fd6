/*
 * Shows the note with an icon and a body only; the icon is passed as a component, not as an
 * element.
 */
import PeopleIcon from '~icons/material-symbols/group-outline-rounded';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { CenteredNote } from './CenteredNote.tsx';

export const page: GalleryPage = {
  title: 'CenteredNote',
  about: 'Where a list or a page has nothing to show.',
  examples: { 'An empty list': () => <CenteredNote icon={PeopleIcon} body="No people in team yet" /> },
};
