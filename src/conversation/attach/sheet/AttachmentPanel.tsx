/*
 * Draws the attachment panel: a row of choices at the foot and, above it, the picker of the chosen
 * one. The chosen entry is the only state here. Each picker reports in its own form, and `Picker`
 * wraps that in an `AttachmentPicked` before it goes up through `onPicked`. The panel sends
 * nothing itself. With `grow` it is laid out for a sheet, without it for a dialog.
 */
import { type CSSProperties, useState } from 'react';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import type { PeerCard } from '../../../messages/PeerCard.ts';
import { SendAPlaceSheet } from '../../../places/sheet/SendAPlaceSheet.tsx';
import { readableAccent } from '../../../ui/theme/colourRules.ts';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../../ui/useValue.ts';
import { PickAPersonPanel } from '../../PickAPersonPanel.tsx';
import type { AttachmentOptions } from '../AttachmentOptions.ts';
import { FilesToAttach } from '../gallery/FilesToAttach.tsx';
import { InAppGallerySheet } from '../gallery/InAppGallerySheet.tsx';
import styles from './AttachmentPanel.module.css';
import type { AttachmentPicked } from './AttachmentPicked.ts';
import { type AttachmentChoice, attachmentChoices } from './attachmentChoices.ts';
import { OwnLivePlaces } from './OwnLivePlaces.tsx';

export interface AttachmentPanelProps {
  first: AttachmentChoice;
  options: AttachmentOptions;
  /**
   * Handed on to the contact picker as it is; the type lets it give null instead of a list.
   */
  loadPeople: () => Promise<readonly PeerCard[] | null>;
  pasted: readonly File[];
  takePhoto: () => Promise<File | null>;
  onPicked: (picked: AttachmentPicked) => void;
  /** Gives a sheet its full height. A dialog has none. */
  grow: (() => void) | undefined;
}

/** The four things that can be attached, under the picker of the chosen one. */
export function AttachmentPanel(props: AttachmentPanelProps) {
  const { first, options, grow } = props;
  // `first` counts only when the panel is mounted. A later change of the prop does not move the
  // choice.
  const [chosen, setChosen] = useState(first);

  function choose(choice: AttachmentChoice) {
    // A refused choice stays clickable, so that a tap can say why it is refused. The chosen picker
    // stays where it is.
    if (!choice.isAllowed(options)) {
      AppNotifications.instance.warning(choice.refusal, { icon: choice.Icon });
    } else if (choice !== chosen) {
      // Entries are compared by identity, which works because `first` and the row both come from
      // `attachmentChoices`. A second tap on the chosen one does nothing.
      setChosen(choice);
      // The place picker asks for the full height as soon as it is chosen. The gallery and the
      // contacts ask only when their caption or search is tapped.
      if (choice.name === 'location') grow?.();
    }
  }

  // The key on the body makes React mount a new picker for each choice, so what was entered in the
  // one before is lost.
  return (
    <div className={grow ? styles.inASheet : styles.inADialog}>
      <div key={chosen.name} className={styles.body} data-testid={`attach-body-${chosen.name}`}>
        <Picker {...props} name={chosen.name} />
      </div>
      <div className={styles.foot} data-testid="attach-foot">
        {attachmentChoices.map((choice) => {
          // `CSSProperties` knows no custom properties, so the type is widened by `--accent` for
          // the style sheet to read.
          const look: CSSProperties & { '--accent': string } = { '--accent': readableAccent(choice.accent) };
          return (
            <button
              key={choice.name}
              type="button"
              className={styles.choice}
              style={look}
              data-testid={`attach-${choice.name}`}
              data-refused={choice.isAllowed(options) ? undefined : ''}
              aria-pressed={choice === chosen}
              onClick={() => choose(choice)}
            >
              <choice.Icon aria-hidden="true" />
              <span>{choice.label}</span>
            </button>
          );
        })}
      </div>
    </div>
  );
}

/**
 * The cases cover each name in `attachmentChoices`. A new choice needs a case here, and a new kind
 * in `AttachmentPicked` if none of the present ones fits.
 */
function Picker(props: AttachmentPanelProps & { name: AttachmentChoice['name'] }) {
  const { name, options, loadPeople, pasted, takePhoto, onPicked, grow } = props;
  // Read before the switch although only the location case uses it: a hook has to run at each
  // render, whatever `name` is.
  const visit = useValue(AccountVisit.current);
  switch (name) {
    case 'gallery':
      return (
        <InAppGallerySheet
          picturesAllowed={options.pictures}
          videosAllowed={options.videos}
          camera={options.camera}
          pasted={pasted}
          onPicked={(pick) => onPicked({ kind: 'gallery', pick })}
          takePhoto={takePhoto}
          onPhotoTaken={(file) => onPicked({ kind: 'image', file })}
          onCaptionTap={grow}
        />
      );
    case 'file':
      return <FilesToAttach onPicked={(file) => onPicked({ kind: 'file', file })} />;
    // The person's running shares stand above the place picker, and only while there is a current
    // visit.
    case 'location':
      return (
        <>
          {visit && <OwnLivePlaces visit={visit} />}
          <SendAPlaceSheet
            canSendLocation={options.places}
            canShareLive={options.livePlaces}
            onChosen={(place) => onPicked({ kind: 'place', place })}
          />
        </>
      );
    case 'contact':
      return (
        <PickAPersonPanel
          load={loadPeople}
          nobody="Nobody to send a card for."
          onPick={(card) => onPicked({ kind: 'card', card })}
          onSearchTap={() => grow?.()}
        />
      );
  }
}
