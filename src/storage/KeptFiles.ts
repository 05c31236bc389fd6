import { withLock } from './withLock.ts';

export type KeptFolder = 'videos' | 'received' | 'voice';

const top = 'Corvane';

/**
 * One folder of one account's files, in the origin's private file system. Nothing here throws: where files cannot be
 * kept, there are none. A file that was read becomes unreadable when it is removed or written again.
 */
export class KeptFiles {
  /** When the person has signed out, or their account is removed from the device. */
  static async removeAllOf(scopeId: string): Promise<void> {
    await changeFilesOf(scopeId, async () => {
      await (await folderAt([top])).removeEntry(folderNameOf(scopeId), { recursive: true });
    });
  }

  /** What is left of accounts that the device knows no more: the browser may lose the settings and keep the files. */
  static async removeAllUnless(isWanted: (scopeId: string) => boolean): Promise<void> {
    await orElse(undefined, async () => {
      for await (const name of (await folderAt([top])).keys()) {
        const scopeId = scopeIdOf(name);
        if (scopeId !== null && !isWanted(scopeId)) await KeptFiles.removeAllOf(scopeId);
      }
    });
  }

  private readonly scopeId: string;
  private readonly path: readonly string[];

  constructor(scopeId: string, folder: KeptFolder) {
    this.scopeId = scopeId;
    this.path = [top, folderNameOf(scopeId), folder];
  }

  /** Only ever a whole file. */
  read(name: string): Promise<File | null> {
    return orElse(null, async () => {
      const file = await (await (await folderAt(this.path)).getFileHandle(name)).getFile();
      return file.size > 0 ? file : null;
    });
  }

  /** The file as it is kept, or null when it could not be. */
  async write(name: string, bytes: Blob): Promise<File | null> {
    const isWritten = await changeFilesOf(this.scopeId, async () => {
      const handle = await (await folderAt(this.path, true)).getFileHandle(name, { create: true });
      // The browser writes beside the file, which stays empty until the last byte is there.
      const beside = await handle.createWritable();
      await beside.write(bytes);
      await beside.close();
    });
    return isWritten ? this.read(name) : null;
  }

  /** The whole files. */
  list(): Promise<File[]> {
    return orElse([], async () => {
      const files: (File | null)[] = [];
      for await (const name of (await folderAt(this.path)).keys()) {
        if (!name.endsWith('.crswap')) files.push(await this.read(name));
      }
      return files.filter((file) => file !== null);
    });
  }

  /** Whether it was removed. */
  remove(name: string): Promise<boolean> {
    return orElse(false, async () => {
      await (await folderAt(this.path)).removeEntry(name);
      return true;
    });
  }
}

const nameStart = 'account-';
const folderNameOf = (scopeId: string) => nameStart + encodeURIComponent(scopeId);
const scopeIdOf = (folderName: string) =>
  folderName.startsWith(nameStart) ? decodeURIComponent(folderName.slice(nameStart.length)) : null;

async function folderAt(path: readonly string[], create = false): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const name of path) folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}

/** Whether it went well. One at a time: the browser removes no folder in which a file is being written. */
function changeFilesOf(scopeId: string, change: () => Promise<void>): Promise<boolean> {
  return orElse(false, () => withLock(`corvane_files::${scopeId}`, change).then(() => true));
}

function orElse<T>(fallback: T, work: () => Promise<T>): Promise<T> {
  return work().catch(() => fallback);
}
