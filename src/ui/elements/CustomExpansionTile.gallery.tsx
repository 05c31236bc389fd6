/*
 * Shows the tile with a parent that remembers the choice: the tile reports a place, the state
 * keeps it, and the title is looked up from it.
 */
import { useState } from 'react';
import CellTower from '~icons/material-symbols/cell-tower-rounded';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { CustomExpansionTile } from './CustomExpansionTile.tsx';

const channels = ['Harbour north', 'Harbour south', 'Night shift of the container terminal', 'Workshop'];

function Example() {
  // A place, not a name: choosing 'Workshop' stores 3, and channels[3] becomes the title.
  const [place, choose] = useState(0);
  return (
    <CustomExpansionTile
      title={channels[place] ?? ''}
      options={channels}
      onSelected={choose}
      leading={<CellTower aria-hidden="true" width={30} height={30} />}
    />
  );
}

export const page: GalleryPage = {
  title: 'CustomExpansionTile',
  about: 'To pick one of a few channels in the middle of a page.',
  examples: { 'Press to open': Example },
};
