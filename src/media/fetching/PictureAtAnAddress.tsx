/*
 * Fetches a picture for as long as the component shows its address, and holds it in the
 * component's state alone.
 */
import { type ComponentProps, type ReactNode, useEffect, useState } from 'react';
import { BlobImage } from '../../account/pictures/BlobImage.tsx';
import { fetchMedia } from '../../account/requests/fetchMedia.ts';

interface PictureAtAnAddressProps extends Omit<ComponentProps<typeof BlobImage>, 'picture' | 'loading'> {
  address: string;
  loading: ReactNode;
  failed: ReactNode;
}

/** For a message that names no media record. Nothing says whether its picture may be kept, so it is not. */
export function PictureAtAnAddress({ address, loading, failed, ...image }: PictureAtAnAddressProps) {
  // The answer carries its address. After a change of address the old picture no longer matches,
  // so loading shows at once, before the effect has run.
  const [came, setCame] = useState<{ address: string; picture: Blob | null } | null>(null);

  useEffect(() => {
    const leaving = new AbortController();
    void fetchMedia(address, { signal: leaving.signal }).then((answer) => {
      // An abort on leaving ends as "stopped", which must not be shown as a failure.
      if (answer.kind !== 'stopped')
        setCame({ address, picture: answer.kind === 'fetched' ? answer.bytes : null });
    });
    return () => leaving.abort();
  }, [address]);

  if (came?.address !== address) return loading;
  if (!came.picture) return failed;
  // Bytes that cannot be drawn end in the same state as a failed fetch.
  return <BlobImage {...image} picture={came.picture} onError={() => setCame({ address, picture: null })} />;
}
