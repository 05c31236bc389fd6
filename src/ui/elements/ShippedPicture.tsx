import type { ReactNode } from 'react';
import { useState } from 'react';

interface ShippedPictureProps {
  src: string;
  /** Empty for a picture that only decorates. */
  alt?: string;
  size: number;
  /** What stands there when the picture is missing: `symbolInstead(…)`. */
  onMissing: (error: string) => ReactNode;
}

/** A picture out of the app's own files. */
export function ShippedPicture({ src, alt = '', size, onMissing }: ShippedPictureProps) {
  const [missing, setMissing] = useState<{ src: string; instead: ReactNode }>();
  if (missing?.src === src) return missing.instead;
  return (
    <img
      src={src}
      alt={alt}
      width={size}
      height={size}
      onError={() => setMissing({ src, instead: onMissing(`cannot load ${src}`) })}
    />
  );
}
