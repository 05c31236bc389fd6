import { type ComponentProps, useCallback } from 'react';
import { objectAddressOf } from '../../host/files/objectAddressOf.ts';

interface BlobImageProps extends Omit<ComponentProps<'img'>, 'src' | 'ref'> {
  picture: Blob;
}

/** Shows a picture that the app has fetched itself, and lets go of it with the element. */
export function BlobImage({ picture, alt, ...rest }: BlobImageProps) {
  const show = useCallback(
    (image: HTMLImageElement) =>
      picture.type.includes('svg') ? showDrawing(image, picture) : showPhoto(image, picture),
    [picture],
  );
  return <img {...rest} alt={alt} ref={show} />;
}

/** One face may stand beside every message of a conversation, and is read once for all of them. */
const drawings = new WeakMap<Blob, string | Promise<string>>();

/** A drawing can hold a script. At an address of our origin, opened in a tab, it would run as the app. */
function showDrawing(image: HTMLImageElement, drawing: Blob): () => void {
  const address = drawings.get(drawing) ?? readDrawing(drawing);
  let isWanted = true;
  const show = (read: string) => {
    if (isWanted) image.src = read;
  };
  if (typeof address === 'string') show(address);
  else void address.then(show);
  return () => {
    isWanted = false;
  };
}

function readDrawing(drawing: Blob): Promise<string> {
  const reader = new FileReader();
  const reading = new Promise<string>((resolve) => {
    reader.onload = () => {
      const address = String(reader.result);
      drawings.set(drawing, address);
      resolve(address);
    };
  });
  reader.onerror = () => drawings.delete(drawing);
  drawings.set(drawing, reading);
  reader.readAsDataURL(drawing);
  return reading;
}

function showPhoto(image: HTMLImageElement, photo: Blob): () => void {
  const { address, release } = objectAddressOf(photo);
  image.src = address;
  return release;
}
