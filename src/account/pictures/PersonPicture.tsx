import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { first, Subscription } from 'rxjs';
import { type AppLifecycle, appLifecycle } from '../../host/appLifecycle.ts';
import { useIsNear } from '../../ui/useIsNear.ts';
import { useValue } from '../../ui/useValue.ts';
import { BlobImage } from './BlobImage.tsx';
import { PersonPictureStore } from './PersonPictureStore.ts';

/** In milliseconds. Each pause is twice as long as the one before. */
const [firstPause, longestPause] = [15_000, 600_000];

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

const isResumed = (lifecycle: AppLifecycle) => lifecycle === 'resumed';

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
    let pause = firstPause;
    const fetch = async () => {
      const found = await store.read(freshest, () => isWanted);
      if (!isWanted) return;
      if (found !== 'notNow')
        return setShown({ address, freshest, picture: found === 'none' ? null : found });
      setShown((before) => (before?.address === address ? before : { address, freshest: '', picture: null }));
      later = setTimeout(fetchOnceSeen, pause);
      pause = Math.min(2 * pause, longestPause);
    };
    const seen = new Subscription();
    // In a pocket nobody looks at faces.
    const fetchOnceSeen = () => seen.add(appLifecycle.pipe(first(isResumed)).subscribe(fetch));
    void fetch();
    return () => {
      isWanted = false;
      clearTimeout(later);
      seen.unsubscribe();
    };
  }, [address, freshest, isNear]);

  // The old picture stays until the new one has come. One that was fetched before is there at once.
  const picture = shown?.address === address ? shown.picture : (store.keptAt(freshest) ?? undefined);
  return [picture, shown?.freshest === freshest ? null : watchThePlace] as const;
}
