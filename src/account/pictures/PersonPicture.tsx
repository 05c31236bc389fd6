import { type ReactNode, useEffect, useState } from 'react';
import { useValue } from '../../ui/useValue.ts';
import { BlobImage } from './BlobImage.tsx';
import { PersonPictureStore } from './PersonPictureStore.ts';

interface PersonPictureProps {
  address: string;
  /** Width and height in pixels. */
  size: number;
  /** What stands there without a picture, such as the person's initial. */
  fallback: ReactNode;
  /** What stands there until the picture has come, if that is something else. */
  loading?: ReactNode;
  fit?: 'cover' | 'contain';
  /** Not needed beside the person's name. */
  alt?: string;
}

/** A person's picture. When they change it, it changes here. */
export function PersonPicture({
  address,
  size,
  fallback,
  loading = fallback,
  fit = 'cover',
  alt = '',
}: PersonPictureProps) {
  const picture = usePicture(address);
  const [unreadable, setUnreadable] = useState<Blob>();
  if (picture === undefined) return loading;
  if (picture === null || picture === unreadable) return fallback;
  return (
    <BlobImage
      picture={picture}
      alt={alt}
      width={size}
      height={size}
      draggable={false}
      style={{ display: 'block', objectFit: fit }}
      onError={() => setUnreadable(picture)}
    />
  );
}

/** Undefined until it is known whether there is one. */
function usePicture(address: string): Blob | null | undefined {
  const store = PersonPictureStore.instance;
  useValue(store.changes);
  const freshest = store.freshestAddress(address);
  const [shown, setShown] = useState<{ address: string; picture: Blob | null }>();

  useEffect(() => {
    let isWanted = true;
    void store.read(freshest).then((picture) => {
      if (isWanted) setShown({ address, picture });
    });
    return () => {
      isWanted = false;
    };
  }, [address, freshest]);

  // The old picture stays until the new one has come. One that was fetched before is there at once.
  return shown?.address === address ? shown.picture : (store.keptAt(freshest) ?? undefined);
}
