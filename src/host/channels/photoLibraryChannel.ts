import { readJpeg } from '../files/readJpeg.ts';
import { hostLink, whatItSaid } from '../HostLink.ts';
import { PhoneFiles } from '../PhoneFiles.ts';
import { readInt, readList, readObject, readText } from '../readers.ts';

const channel = 'corvane/photo_library';
/** `docs/host.md` promises hosts that long. */
const longestLook = 30_000;
/** A person reads before they answer, and a file may first have to come from the cloud. */
const longestWait = 600_000;

const accesses = ['authorized', 'limited', 'denied', 'restricted', 'notDetermined'] as const;

export type LibraryAccess = (typeof accesses)[number];
export type LibraryKinds = readonly ('image' | 'video')[];

export interface LibraryItem {
  readonly id: string;
  readonly isVideo: boolean;
  readonly durationMs: number;
}

/** The phone's pictures and videos. A browser has no such library. Null is the answer to whatever fails. */
export const photoLibraryChannel = {
  async requestAccess(kinds: LibraryKinds): Promise<LibraryAccess> {
    const answer = whatItSaid(await hostLink.call(channel, 'requestAccess', { kinds }, longestWait));
    return accesses.find((access) => access === answer) ?? 'notDetermined';
  },

  /** Resolves when the person has widened a limited access, or left it as it was. */
  async chooseMore(kinds: LibraryKinds): Promise<void> {
    await hostLink.call(channel, 'chooseMore', { kinds }, longestWait);
  },

  /** Their ids. The first holds everything. */
  async albums(kinds: LibraryKinds): Promise<string[] | null> {
    const answer = whatItSaid(await hostLink.call(channel, 'albums', { kinds }, longestLook));
    return Array.isArray(answer) ? readList(answer).flatMap((id) => readText(id) ?? []) : null;
  },

  async page(album: string, kinds: LibraryKinds, page: number, size: number): Promise<LibraryItem[] | null> {
    const answer = whatItSaid(
      await hostLink.call(channel, 'page', { album, kinds, page, size }, longestLook),
    );
    return Array.isArray(answer) ? readList(answer).flatMap((item) => readItem(item) ?? []) : null;
  },

  async thumbnail(id: string): Promise<Blob | null> {
    return readJpeg(
      whatItSaid(await hostLink.call(channel, 'thumbnail', { id, side: 200, quality: 80 }, longestLook)),
    );
  },

  /** As it was first recorded, else as it is now. */
  async file(id: string): Promise<File | null> {
    return (await fileOf(id, true)) ?? fileOf(id, false);
  },
};

async function fileOf(id: string, original: boolean): Promise<File | null> {
  const path = readText(whatItSaid(await hostLink.call(channel, 'file', { id, original }, longestWait)));
  return path ? PhoneFiles.read(path) : null;
}

function readItem(value: unknown): LibraryItem | null {
  const json = readObject(value) ?? {};
  const id = readText(json.id);
  return id ? { id, isVideo: json.kind === 'video', durationMs: readInt(json.durationMs) ?? 0 } : null;
}
