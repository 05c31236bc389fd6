/*
 * Shows `PersonPicture` in the gallery at three sizes, without a picture, and with an address that
 * changes. The examples draw it through `Face`, which cuts it round and gives it an initial as
 * fallback.
 */
import { useState } from 'react';
import { Button } from '../../ui/controls/Button.tsx';
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { PersonPicture } from './PersonPicture.tsx';
import { sampleFace } from './sampleFace.fixture.ts';

/**
 * The letter grows with the circle: at 92 pixels it is about 35 high, at 30 about 11.5.
 */
const initial = (size: number) => (
  <span
    style={{
      display: 'grid',
      placeItems: 'center',
      width: size,
      height: size,
      background: 'var(--primary-container)',
      color: 'var(--on-primary-container)',
      fontSize: size / 2.6,
    }}
  >
    M
  </span>
);

const row = { display: 'flex', gap: 16, alignItems: 'center' } as const;

/**
 * No `loading` is given, so the initial also stands there while a picture is on its way.
 */
function Face({ address, size }: { address: string; size: number }) {
  return (
    <span style={{ display: 'grid', overflow: 'hidden', borderRadius: '50%' }}>
      <PersonPicture address={address} size={size} fallback={initial(size)} />
    </span>
  );
}

function Sizes() {
  return (
    <div style={row}>
      {[30, 42, 92].map((size) => (
        <Face key={size} address={sampleFace('#6fe07f')} size={size} />
      ))}
    </div>
  );
}

/**
 * A new colour is a new address, not a newer picture at the same one, so the old face doesn't stay
 * until the next has come.
 */
function Another() {
  const [colour, setColour] = useState('#6fe07f');
  return (
    <div style={row}>
      <Face address={sampleFace(colour)} size={92} />
      <Button kind="outlined" onClick={() => setColour(colour === '#6fe07f' ? '#f0a020' : '#6fe07f')}>
        Another picture
      </Button>
    </div>
  );
}

export const page: GalleryPage = {
  title: 'PersonPicture',
  about: 'A person’s picture from the server, which a plain image can’t fetch. Its place decides the shape.',
  examples: {
    Sizes,
    'No picture': () => <Face address="data:," size={92} />,
    Another,
  },
};
