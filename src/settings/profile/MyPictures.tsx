/*
 * Lists the person's own photographs and lets them view, show or delete each. A tap on the picture
 * opens the viewer, while the button below it opens a menu whose actions go through one shared
 * change step. That step marks the picture as busy, and the tile shows it. A picture that is still
 * waiting has a plain note in place of the menu button.
 */
import { useState } from 'react';
import DropDownIcon from '~icons/material-symbols/arrow-drop-down-rounded';
import NoEntryIcon from '~icons/material-symbols/block';
import CheckIcon from '~icons/material-symbols/check-rounded';
import DeleteIcon from '~icons/material-symbols/delete-outline-rounded';
import HourglassIcon from '~icons/material-symbols/hourglass-top-rounded';
import { MyPicture } from '../../account/profile/AvatarChoices.ts';
import type { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import { PictureViewer } from '../../account/profile/PictureViewer.tsx';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { showActionMenu } from '../../ui/elements/showActionMenu.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './AvatarChoiceSheet.module.css';
import { ownPictureIsSaved } from './ownPictureIsSaved.ts';
import { PictureTile } from './PictureTile.tsx';
import type { Addresses } from './useAddresses.ts';

interface MyPicturesProps {
  service: CustomerProfileService;
  pictures: readonly MyPicture[];
  addresses: Addresses;
}

/** The photographs that the person has put up: each can be looked at, shown or deleted. */
export function MyPictures({ service, pictures, addresses }: MyPicturesProps) {
  // The id of the picture being changed, or 0 for none.
  const [busyId, setBusyId] = useState(0);

  // Serves both menu actions; the name of the action is the name of the service method.
  const change = async (how: 'usePicture' | 'deletePicture', { id }: MyPicture) => {
    setBusyId(id);
    await ownPictureIsSaved(service[how](id));
    // Clears only its own mark. If picture 4 finishes after a change to picture 7 has begun, the
    // busy id is 7 and stays.
    setBusyId((busy) => (busy === id ? 0 : busy));
  };

  // The entry for showing is false when the picture is already shown or was turned down, which
  // leaves only the deletion. Waiting pictures don't come this far, as they have no menu button.
  const openMenu = (picture: MyPicture) =>
    showActionMenu(
      [
        !picture.showing &&
          !MyPicture.turnedDown(picture) && {
            icon: CheckIcon,
            title: t('pictures.show'),
            run: () => change('usePicture', picture),
          },
        {
          icon: DeleteIcon,
          title: t('pictures.delete'),
          danger: true,
          // Deletes only after a yes; a no ends the action without a request.
          run: async () => (await confirmDeleting()) && change('deletePicture', picture),
        },
      ],
      t('pictures.menu'),
    );

  // Opens the viewer at the tapped picture, with the others there to leaf through.
  const lookAt = (picture: MyPicture) => {
    const address = addresses.get(picture.id);
    // A tap does nothing while the address is unknown or the picture is being changed.
    if (!address || busyId === picture.id) return;
    // Pictures without an address drop out, so the position is looked up in this shorter list.
    // With ids 4, 5 and 6 and no address for 5, picture 6 starts at 1, not 2.
    const known = pictures.flatMap(({ id }) => addresses.get(id) ?? []);
    void PictureViewer.open({
      displayName: t('pictures.yours'),
      subtitle: noteOn(picture),
      addresses: known,
      startAt: known.indexOf(address),
    });
  };

  return (
    <ul className={styles.own}>
      {pictures.map((picture) => (
        <li key={picture.id}>
          <PictureTile
            aria-label={labelOf(picture)}
            address={addresses.get(picture.id)}
            isChosen={picture.showing}
            isBusy={busyId === picture.id}
            isFaint={MyPicture.waiting(picture)}
            onClick={() => lookAt(picture)}
          >
            {MyPicture.waiting(picture) && <HourglassIcon color="var(--tertiary)" aria-hidden="true" />}
            {MyPicture.turnedDown(picture) && <NoEntryIcon color="var(--error)" aria-hidden="true" />}
          </PictureTile>
          {MyPicture.waiting(picture) ? (
            <span className={styles.under}>{t('pictures.waitingShort')}</span>
          ) : (
            <button
              type="button"
              className={styles.under}
              title={t('pictures.menu')}
              aria-haspopup="dialog"
              data-showing={picture.showing || undefined}
              onClick={() => openMenu(picture)}
            >
              {t(picture.showing ? 'pictures.showing' : 'pictures.choose')}
              <DropDownIcon aria-hidden="true" />
            </button>
          )}
        </li>
      ))}
    </ul>
  );
}

/**
 * The words that a screen reader gets for the tile. Being shown comes before waiting, and a
 * picture that was turned down is named like any other.
 */
function labelOf(picture: MyPicture): string {
  if (picture.showing) return t('pictures.showingOne');
  return t(MyPicture.waiting(picture) ? 'pictures.waitingOne' : 'pictures.oneOfYours');
}

/**
 * The viewer's subtitle; it is empty for a picture that is neither waiting nor turned down.
 */
function noteOn(picture: MyPicture): string {
  if (MyPicture.waiting(picture)) return t('pictures.waiting');
  return MyPicture.turnedDown(picture) ? t('pictures.notAccepted') : '';
}

/**
 * Asks before a photograph goes, with the yes marked as dangerous.
 */
function confirmDeleting(): Promise<boolean> {
  return askQuestion({
    title: t('pictures.deleteTitle'),
    body: t('pictures.deleteBody'),
    no: { label: t('pictures.keep') },
    yes: { label: t('pictures.delete'), danger: true },
  });
}
