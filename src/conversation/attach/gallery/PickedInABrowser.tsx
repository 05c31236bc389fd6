/*
 * Stands in for a photo library in a browser. Files from the file picker go into the picking, and
 * its state decides the view: an invitation while it has no items, the grid with a tile for adding
 * more afterwards. The camera is offered in both, if the caller passes onCamera.
 */
import Add from '~icons/material-symbols/add-photo-alternate-outline-rounded';
import Library from '~icons/material-symbols/photo-library-outline-rounded';
import { chooseFiles } from '../../../host/files/chooseFiles.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { CenteredNote } from '../../../ui/elements/CenteredNote.tsx';
import { useValue } from '../../../ui/useValue.ts';
import { ActionTile, GalleryGrid, type GalleryGridProps } from './GalleryGrid.tsx';
import { mostInOneSend } from './GalleryPick.ts';

const names = { image: 'photos', video: 'videos' };

/** A browser has no photo library: the grid holds what the person has picked with its file picker. */
export function PickedInABrowser({ picking, onCamera }: GalleryGridProps) {
  const { items } = useValue(picking.state);
  const what = picking.allowed.map((kind) => names[kind]).join(' or ');
  const accept = picking.allowed.map((kind) => `${kind}/*`).join(',');
  // Adds to what is there, so browsing a second time keeps the earlier picks.
  const browse = async () => picking.add(await chooseFiles({ accept, multiple: true }));

  if (items.length > 0) {
    return (
      <GalleryGrid picking={picking} onCamera={onCamera}>
        <ActionTile icon={Add} label="Add more" testId="attach-gallery-browse" onPress={browse} />
      </GalleryGrid>
    );
  }
  return (
    <CenteredNote icon={Library} body={`Send up to ${mostInOneSend} ${what} from this device at once.`}>
      <Button data-testid="attach-gallery-browse" onClick={browse}>
        Choose {what}
      </Button>
      {onCamera && (
        <Button kind="text" data-testid="gallery-camera" onClick={onCamera}>
          Camera
        </Button>
      )}
    </CenteredNote>
  );
}
