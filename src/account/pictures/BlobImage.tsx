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

/** A drawing can hold a script. At an address of our origin, opened in a tab, it would run as the app. */
function showDrawing(image: HTMLImageElement, drawing: Blob): () => void {
  const reader = new FileReader();
  reader.onload = () => {
    image.src = String(reader.result);
  };
  reader.readAsDataURL(drawing);
  return () => reader.abort();
}

function showPhoto(image: HTMLImageElement, photo: Blob): () => void {
  const { address, release } = objectAddressOf(photo);
  image.src = address;
  return release;
}
