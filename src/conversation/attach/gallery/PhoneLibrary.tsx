/*
 * Shows the phone's library in whichever phase the picking is in: waiting, refused, failed, empty
 * or as a grid. Everything is read from picking.state, and the buttons only call methods of the
 * picking, whose new state then draws the next view. The notice about limited access and the
 * choice of kinds stand above the body in every phase.
 */
import Photo from '~icons/material-symbols/image-outline-rounded';
import Movie from '~icons/material-symbols/movie-outline-rounded';
import Library from '~icons/material-symbols/photo-library-outline-rounded';
import { permissionsChannel } from '../../../host/channels/permissionsChannel.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { CenteredNote } from '../../../ui/elements/CenteredNote.tsx';
import { Waiting } from '../../../ui/elements/Waiting.tsx';
import { useValue } from '../../../ui/useValue.ts';
import { GalleryGrid, type GalleryGridProps } from './GalleryGrid.tsx';
import type { GalleryKind } from './GalleryPicking.ts';
import styles from './InAppGallerySheet.module.css';

/**
 * The first of each pair is the value given to picking.show and compared with the current kind;
 * the second is the visible label. The const assertion keeps the values as literal types, so a
 * misspelt kind does not compile.
 */
const kinds = [
  ['everything', 'All'],
  ['photos', 'Photos'],
  ['videos', 'Videos'],
] as const;

/**
 * The keys are the names of phases, as Body looks the text up by phase. Another refusing phase
 * needs a text here and a case there.
 */
const refusals = {
  denied: 'The app has not been allowed to see your pictures.',
  unavailable: 'Your pictures are not available on this device.',
};

/** The phone's photo library, or why it is not shown. */
export function PhoneLibrary(props: GalleryGridProps) {
  const { picking } = props;
  // The buttons for the kinds are drawn only when more than one kind is allowed, since with a
  // single one there is nothing to switch between.
  const { kind, isLimited } = useValue(picking.state);
  return (
    <>
      {isLimited && (
        <div className={styles.limited}>
          <p>Only the pictures you chose are visible to this app.</p>
          <Button kind="text" onClick={() => picking.chooseMore()}>
            Choose more
          </Button>
        </div>
      )}
      {picking.allowed.length > 1 && (
        <div className={styles.kinds}>
          {kinds.map(([one, label]) => (
            <button key={one} type="button" aria-pressed={one === kind} onClick={() => picking.show(one)}>
              {label}
            </button>
          ))}
        </div>
      )}
      <Body {...props} />
    </>
  );
}

/**
 * Turns each phase into one view. Both refusals share a view that leads to the settings, because
 * the permission is changed there, whereas a failed reading can simply be tried again.
 */
function Body(props: GalleryGridProps) {
  const { picking } = props;
  const { phase, kind, items } = useValue(picking.state);
  switch (phase) {
    case 'loading':
      return <Waiting />;
    case 'denied':
    case 'unavailable':
      return (
        <CenteredNote icon={Library} body={refusals[phase]}>
          <Button onClick={() => permissionsChannel.openSettings()}>Open settings</Button>
        </CenteredNote>
      );
    case 'failed':
      return (
        <CenteredNote icon={Library} body="Your pictures could not be read.">
          <Button onClick={() => picking.reload()}>Try again</Button>
        </CenteredNote>
      );
    case 'shown':
      // An empty list counts as "nothing here" only in this phase; while loading or after a
      // failure it says nothing about the device.
      if (items.length > 0) return <GalleryGrid {...props} />;
      return <GalleryHasNothing kind={kind} onShowEverything={() => picking.show('everything')} />;
  }
}

/**
 * Names the kind that was looked for: with "videos" it reads "There are no videos on this device."
 * and offers to show everything. With "everything" that button is left out, as it would lead back
 * to the same view.
 */
function GalleryHasNothing({ kind, onShowEverything }: { kind: GalleryKind; onShowEverything: () => void }) {
  const what = kind === 'everything' ? 'photos or videos' : kind;
  return (
    <div className={styles.waiting} data-testid="gallery-nothing-here">
      <CenteredNote icon={kind === 'videos' ? Movie : Photo} body={`There are no ${what} on this device.`}>
        {kind !== 'everything' && (
          <Button kind="text" data-testid="gallery-show-everything" onClick={onShowEverything}>
            Show everything
          </Button>
        )}
      </CenteredNote>
    </div>
  );
}
