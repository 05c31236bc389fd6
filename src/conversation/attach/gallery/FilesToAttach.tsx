/*
 * Offers two ways to pick a file, the device's own chooser and the files saved for the current
 * account, and hands either result to `onPicked`. The saved list has three states that decide what
 * is drawn: null shows the spinner, an empty list the note, and anything else one row for each
 * file.
 */
import { useEffect, useRef, useState } from 'react';
import Document from '~icons/material-symbols/description-outline-rounded';
import Arrow from '~icons/material-symbols/north-east-rounded';
import Storage from '~icons/material-symbols/storage-rounded';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { chooseFiles } from '../../../host/files/chooseFiles.ts';
import { preciseBytes, readableBytes } from '../../../messages/readableBytes.ts';
import { dayAndMonth } from '../../../messages/whenItWasSent.ts';
import { CenteredNote } from '../../../ui/elements/CenteredNote.tsx';
import { Waiting } from '../../../ui/elements/Waiting.tsx';
import { useValue } from '../../../ui/useValue.ts';
import { RowWords } from '../../information/RowWords.tsx';
import styles from './FilesToAttach.module.css';
import { type SavedFile, savedFilesOf } from './SavedFile.ts';

/**
 * In milliseconds.
 */
const longestSpin = 6000;

/** Files to choose one from: any on this device, or one that was received. It fills the height that it is given. */
export function FilesToAttach({ onPicked }: { onPicked: (file: File) => void }) {
  const saved = useSavedFiles();
  const list = useRef<HTMLDivElement>(null);

  async function browse() {
    // Nothing chosen leaves `file` undefined.
    const [file] = await chooseFiles();
    // The chooser may be answered after this list has gone. React has then set the ref to null,
    // and the late file is ignored.
    if (file && list.current) onPicked(file);
  }

  return (
    <div ref={list} className={styles.list} data-testid="attach-files-list">
      <button type="button" className={styles.row} data-testid="attach-files-browse" onClick={browse}>
        <Storage className={styles.storage} aria-hidden="true" />
        <RowWords title="Internal storage" details={['Browse the files on this device']} />
      </button>
      <h2 className={styles.heading}>Recent files</h2>
      {!saved && <Waiting />}
      {saved?.length === 0 && (
        <CenteredNote
          icon={Document}
          body="Nothing here yet. Files you open from a conversation are kept here, ready to send on -- and everything else on this device is above."
        />
      )}
      {saved?.map(({ keptAs, file, Icon }) => (
        <button key={keptAs} type="button" className={styles.row} onClick={() => onPicked(file)}>
          <Icon className={styles.kind} aria-hidden="true" />
          <RowWords title={file.name} details={[sizeOf(file), dayAndMonth(new Date(file.lastModified))]} />
          <Arrow aria-hidden="true" />
        </button>
      ))}
    </div>
  );
}

/** Whole KB, but MB with their decimal: "2.0 MB". */
const sizeOf = ({ size }: File) => (size < 1024 * 1024 ? readableBytes : preciseBytes)(size);

/** Null while they are read. A slow reading counts as empty until it ends. */
function useSavedFiles(): SavedFile[] | null {
  // Undefined while there is no current visit; the effect then reads nothing and the list stays
  // null.
  const scopeId = useValue(AccountVisit.current)?.scopeId;
  const [saved, setSaved] = useState<SavedFile[] | null>(null);
  useEffect(() => {
    if (scopeId === undefined) return;
    // Only replaces null, since the timer still fires after a reading that was quick. With files
    // read after 2 seconds, the list is kept at 6; with a reading of 8 seconds, the note shows
    // from 6 on and the files replace it at 8.
    const giveUp = setTimeout(() => setSaved((read) => read ?? []), longestSpin);
    // Sets the list even after the timer has put an empty one there.
    void savedFilesOf(scopeId).then(setSaved);
    return () => clearTimeout(giveUp);
  }, [scopeId]);
  return saved;
}
