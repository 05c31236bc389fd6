/*
 * Lets a person add, exchange or remove the picture of a report. The picture belongs to the
 * parent: each change goes out through onChange and comes back as a prop. Without a picture the
 * row is one large button; with one it shows a thumbnail, which also serves as the test whether
 * the browser can read the file.
 */
import { useEffect, useState } from 'react';
import AddPictureIcon from '~icons/material-symbols/add-photo-alternate-outline-rounded';
import CloseIcon from '~icons/material-symbols/close-rounded';
import { chooseFiles } from '../host/files/chooseFiles.ts';
import { objectAddressOf } from '../host/files/objectAddressOf.ts';
import { IconButton } from '../ui/controls/IconButton.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import styles from './PictureRow.module.css';

interface PictureRowProps {
  picture: File | null;
  /**
   * Null takes the picture out.
   */
  onChange: (picture: File | null) => void;
  disabled: boolean;
}

/** The one picture that may go with a report. */
export function PictureRow({ picture, onChange, disabled }: PictureRowProps) {
  async function pick() {
    // Only the first file counts. If none was chosen, the picture from before stays.
    const [chosen] = await chooseFiles({ accept: 'image/*' });
    if (chosen) onChange(chosen);
  }

  // Runs when the thumbnail fails to load. The file may call itself an image and still be
  // unreadable, so it is taken out before it can be sent, and the person is told why it vanished.
  function takeOut() {
    onChange(null);
    AppNotifications.instance.error(t('pictures.crop.unreadable'));
  }

  if (!picture) {
    return (
      <button
        type="button"
        className={styles.row}
        data-testid="report-add-picture"
        disabled={disabled}
        onClick={pick}
      >
        <AddPictureIcon aria-hidden="true" />
        <span className={styles.words}>
          <strong>{t('reports.form.addPicture')}</strong>
          <small>{t('reports.form.addPictureHint')}</small>
        </span>
      </button>
    );
  }
  return (
    <div className={styles.row}>
      <Thumbnail picture={picture} onUnreadable={takeOut} />
      <span className={styles.words}>
        <strong>{picture.name || t('reports.form.pictureAttached')}</strong>
        <button type="button" disabled={disabled} onClick={pick}>
          {t('reports.form.pictureOther')}
        </button>
      </span>
      <IconButton
        icon={<CloseIcon aria-hidden="true" />}
        label={t('reports.form.pictureRemove')}
        data-testid="report-remove-picture"
        disabled={disabled}
        onClick={() => onChange(null)}
      />
    </div>
  );
}

function Thumbnail({ picture, onUnreadable }: { picture: File; onUnreadable: () => void }) {
  // Undefined until the effect has run, so the image is first drawn without a source.
  const [source, setSource] = useState<string>();
  // Each address is paired with its own release, which React calls when the picture changes or the
  // row goes away. Without it, the addresses of exchanged pictures would pile up.
  useEffect(() => {
    const { address, release } = objectAddressOf(picture);
    setSource(address);
    return release;
  }, [picture]);
  return <img src={source} alt="" onError={onUnreadable} />;
}
