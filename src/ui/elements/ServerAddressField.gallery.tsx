/*
 * Shows ServerAddressField empty and with an address marked as wrong.
 */
import { useState } from 'react';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { ServerAddressField } from './ServerAddressField.tsx';

/**
 * The field keeps no text of its own, so the state lives here. `start` counts only at the first
 * render; typing replaces it.
 */
function Example({ start, showProblem }: { start: string; showProblem: boolean }) {
  const [value, setValue] = useState(start);
  return <ServerAddressField value={value} onValueChange={setValue} showProblem={showProblem} />;
}

export const page: GalleryPage = {
  title: 'ServerAddressField',
  about: 'Where people say which server they belong to.',
  examples: {
    Empty: () => <Example start="" showProblem={false} />,
    'A wrong address': () => <Example start="ftp://panel.example.com" showProblem />,
  },
};
