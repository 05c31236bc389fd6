/*
 * Brings a received file from the server or from what is kept on the device, and hands it to
 * another app or the downloads. open looks for the kept copy first and fetches only without one;
 * fetch shows a system notice while bytes arrive and stores the whole file. Each ending that the
 * person should know of becomes a toast, and the caller gets a boolean.
 */
import { Subject, throttleTime } from 'rxjs';
import { fetchMedia, type MediaProgress } from '../../account/requests/fetchMedia.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { filesChannel } from '../../host/channels/filesChannel.ts';
import { InFlight } from '../../network/InFlight.ts';
import { quietly } from '../../network/quietly.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { KeptFiles } from '../../storage/KeptFiles.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

const toasts = AppNotifications.instance;
/**
 * One key for all toasts about opening, apart from the key for a failed fetch.
 */
const opening = { dedupeKey: 'attachment-open' };

/** A phone drops the updates of a notification that changes faster. */
const noticePace = 500;

/** Fetches a received file once, and hands it to the phone's apps or the browser's downloads. Never a page of ours. */
export class AttachmentOpener {
  static readonly of = perVisit((visit) => new AttachmentOpener(visit));

  /** The name under which a received file is kept. */
  static safeName(name: string, id: number): string {
    // The id in front keeps two files of the same name apart: "re:port?.pdf" with id 42 becomes
    // "42_re_port_.pdf". A name of nothing but spaces becomes "file_42".
    const cleaned = cleanName(name);
    return cleaned ? `${id}_${cleaned}` : `file_${id}`;
  }

  private readonly visit: AccountVisit;
  private readonly received: KeptFiles;
  /**
   * Openings under way by kept name, so that a double press neither fetches nor opens twice.
   */
  private readonly opening = new InFlight<boolean>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.received = new KeptFiles(visit.scopeId, 'received');
  }

  /** Whether the file was handed on; why not, it tells the person. A second press joins the first. */
  open(name: string, id: number, address: string): Promise<boolean> {
    const keptAs = AttachmentOpener.safeName(name, id);
    return this.opening.share(keptAs, async () => {
      const file = (await this.received.read(keptAs)) ?? (await this.fetch(name, id, address));
      // The account may have been left during the download. Its file is then not opened, and no
      // toast appears in whatever came after.
      if (this.visit.isOver) return false;
      // The other app sees the name without the id, here "re_port_.pdf", while toasts use the name
      // as it was sent.
      if (file) return handOn(file, name, cleanName(name) || keptAs);
      toasts.error(`Couldn't fetch ${name}`, { dedupeKey: 'attachment-get' });
      return false;
    });
  }

  /** For a file that is here already. `name` is for the person, `fileName` for the other app. */
  async openFile(file: Blob, name: string, fileName = name): Promise<boolean> {
    const outcome = await filesChannel.openWithAnotherApp(file, fileName);
    if (outcome === 'downloading') toasts.info('Download started', opening);
    else if (outcome === 'noApp') toasts.info(`No app on this phone can open ${name}.`, opening);
    else if (outcome !== 'opened') toasts.info(`Couldn't open ${name}`, opening);
    return outcome === 'opened' || outcome === 'downloading';
  }

  private async fetch(name: string, id: number, address: string): Promise<Blob | null> {
    const keptAs = AttachmentOpener.safeName(name, id);
    const key = `get:${id}:${keptAs}`;
    const notices = SystemNotices.instance;
    const tell = (sent = 0, total = 0) =>
      void quietly(() => notices.sending(name, key, { incoming: true, sent, total }));
    const progress = new Subject<MediaProgress>();
    // throttleTime lets the first update through at once and drops the others until the pace has
    // passed, so the last numbers may go untold.
    progress.pipe(throttleTime(noticePace)).subscribe(({ got, total }) => tell(got, total));
    // Shows the notice before the first byte, with 0 of 0.
    tell();
    const answer = await fetchMedia(address, {
      visit: this.visit,
      size: 'long',
      name,
      onProgress: (one) => progress.next(one),
    });
    // Ends the updates before the notice is withdrawn, so that no late progress calls it up again.
    progress.complete();
    void quietly(() => notices.sent(key));
    if (answer.kind !== 'fetched') return null;
    // Only a fully fetched answer gets this far, so no partial file is stored. If the write yields
    // nothing, the bytes in memory are opened instead.
    return (await this.received.write(keptAs, answer.bytes)) ?? answer.bytes;
  }
}

/**
 * Unlike openFile, this follows a file that was received, so "noApp" says that it was saved.
 */
async function handOn(file: Blob, name: string, fileName: string): Promise<boolean> {
  const outcome = await filesChannel.openWithAnotherApp(file, fileName);
  if (outcome === 'downloading') toasts.info('Download started', opening);
  if (outcome === 'noApp') toasts.info(`Saved ${name}. No app on this phone can open it.`, opening);
  if (outcome === 'denied') toasts.error('This phone would not let the file be opened.', opening);
  if (outcome === 'failed') toasts.error(`Couldn't open ${name}`, opening);
  return outcome === 'opened' || outcome === 'downloading';
}

function cleanName(name: string): string {
  return name
    .replace(/[\\/:*?"<>|]/g, '_')
    .replace(/\s+/g, ' ')
    .trim();
}
