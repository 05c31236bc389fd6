import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { useIsNear } from '../../ui/useIsNear.ts';
import { useValue } from '../../ui/useValue.ts';
import { BlobImage } from './BlobImage.tsx';
import { PersonPictureStore } from './PersonPictureStore.ts';

const triesAgainAfter = 15_000;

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

/** A person's picture, fetched when its place comes near the screen. When they change it, it changes here. */
export function PersonPicture({
  address,
  size,
  fallback,
  loading = fallback,
  fit = 'cover',
  alt = '',
}: PersonPictureProps) {
  const [picture, watch] = usePicture(address);
  const [unreadable, setUnreadable] = useState<Blob>();

  function draw() {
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
  return (
    <>
      {draw()}
      {watch && <span ref={watch} style={{ display: 'none' }} />}
    </>
  );
}

/** Undefined until it is known whether there is one. While a newer one is to be had, an element beside it takes the ref. */
function usePicture(address: string) {
  const store = PersonPictureStore.instance;
  useValue(store.changes);
  const freshest = store.freshestAddress(address);
  const [shown, setShown] = useState<{ address: string; freshest: string; picture: Blob | null }>();
  const [isNear, watch] = useIsNear();
  const watchThePlace = useCallback((beside: Element | null) => watch(beside?.parentElement), [watch]);

  useEffect(() => {
    if (!isNear && !store.keptAt(freshest)) return;
    let isWanted = true;
    let later: ReturnType<typeof setTimeout> | undefined;
    const fetch = async () => {
      const found = await store.read(freshest, () => isWanted);
      if (!isWanted) return;
      if (found !== 'notNow')
        return setShown({ address, freshest, picture: found === 'none' ? null : found });
      setShown((before) => (before?.address === address ? before : { address, freshest: '', picture: null }));
      later = setTimeout(fetch, triesAgainAfter);
    };
    void fetch();
    return () => {
      isWanted = false;
      clearTimeout(later);
    };
  }, [address, freshest, isNear]);

  // The old picture stays until the new one has come. One that was fetched before is there at once.
  const picture = shown?.address === address ? shown.picture : (store.keptAt(freshest) ?? undefined);
  return [picture, shown?.freshest === freshest ? null : watchThePlace] as const;
}
