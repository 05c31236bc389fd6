import { useState } from 'react';
import CellTower from '~icons/material-symbols/cell-tower-rounded';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { CustomExpansionTile } from './CustomExpansionTile.tsx';

function Example() {
  const [channel, setChannel] = useState('Harbour north');
  return (
    <CustomExpansionTile
      title={channel}
      options={['Harbour north', 'Harbour south', 'Night shift of the container terminal', 'Workshop']}
      onSelected={setChannel}
      leading={<CellTower aria-hidden="true" width={30} height={30} />}
    />
  );
}

export const page: GalleryPage = {
  title: 'CustomExpansionTile',
  about: 'To pick one of a few channels in the middle of a page.',
  examples: { 'Press to open': Example },
};
