import { startDownload } from '../files/startDownload.ts';
import { hostLink, saidYes, whatItSaid } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { readText } from '../readers.ts';

const channel = 'corvane/files';

/** The host takes texts, so a file goes to it in pieces that hold up neither side. */
const pieceBytes = 384 * 1024;

/** The host may first ask the person for access. */
const longestQuestion = 10 * 60_000;

/** `downloading` is all that a browser can do, and all that it knows. */
export type OpenOutcome = 'opened' | 'noApp' | 'denied' | 'failed' | 'downloading';
export type SaveOutcome = 'saved' | 'failed' | 'downloading';

/** Files that leave the app. A name has its ending, by which the phone knows what the file is. */
export const filesChannel = {
  /** Copies a file to the host's temporary folder, and gives its path there; null when that failed. */
  async handOver(file: Blob, name: string): Promise<string | null> {
    const path = readText(whatItSaid(await hostLink.call(channel, 'create', { name: plainName(name) })));
    if (path === null) return null;
    for (let at = 0; at < file.size; at += pieceBytes) {
      const data = await base64Of(file.slice(at, at + pieceBytes));
      if (data === null || !saidYes(await hostLink.call(channel, 'append', { path, data }))) return null;
    }
    return path;
  },

  async openWithAnotherApp(file: Blob, name: string): Promise<OpenOutcome> {
    if (!inAndroidHost) return download(file, name);
    const path = await filesChannel.handOver(file, name);
    return path ? filesChannel.open(path) : 'failed';
  },

  /** A file that was handed over. */
  async open(path: string): Promise<OpenOutcome> {
    const answer = whatItSaid(await hostLink.call(channel, 'open', { path }, longestQuestion));
    return answer === 'opened' || answer === 'noApp' || answer === 'denied' ? answer : 'failed';
  },

  /** Into the phone's photo library, and there into an album if one is named. */
  async saveToLibrary(
    file: Blob,
    name: string,
    kind: 'image' | 'video',
    album?: string,
  ): Promise<SaveOutcome> {
    if (!inAndroidHost) return download(file, name);
    const path = await filesChannel.handOver(file, name);
    if (path === null) return 'failed';
    const values = { path, kind, album: album ?? null };
    return saidYes(await hostLink.call(channel, 'saveToLibrary', values, longestQuestion))
      ? 'saved'
      : 'failed';
  },
};

function download(file: Blob, name: string): 'downloading' {
  startDownload(file, name);
  return 'downloading';
}

/** Whoever sent a file chose its name, which must not lead out of the folder. */
function plainName(name: string): string {
  return name.replace(/[\\/\p{Cc}]|^\./gu, '_') || 'file';
}

function base64Of(piece: Blob): Promise<string | null> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onloadend = () => resolve(readText(reader.result)?.split(',').at(-1) ?? null);
    reader.readAsDataURL(piece);
  });
}
