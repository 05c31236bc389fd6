/*
 * Shows the search field empty, and filled with a button beside it. The example holds the text,
 * since the field only shows what it is given and reports changes.
 */
import { useState } from 'react';
import Tune from '~icons/material-symbols/tune-rounded';
import { IconButton } from '../controls/IconButton.tsx';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { InlineSearchField } from './InlineSearchField.tsx';

function Example({ start = '', filter = false }: { start?: string; filter?: boolean }) {
  // `start` counts only for the first render; after that the typed text rules. Without `filter`,
  // `trailing` is false and React draws nothing.
  const [text, setText] = useState(start);
  return (
    <InlineSearchField
      text={text}
      onChanged={setText}
      hint="Search people and messages"
      trailing={filter && <IconButton label="Filter" icon={<Tune aria-hidden="true" />} />}
    />
  );
}

export const page: GalleryPage = {
  title: 'InlineSearchField',
  about: 'Above a list that people look through.',
  examples: {
    Empty: () => <Example />,
    'With a text and a button beside it': () => <Example start="Northern harbour" filter />,
  },
};
