import loadSqlite, { type Sqlite3Static } from '@evolu/sqlite-wasm';
import wasmFile from '@evolu/sqlite-wasm/sqlite3.wasm?url';
import { type Connection, isOfDamage, prepare } from './sqlite.ts';
import { unlock } from './unlock.ts';

declare global {
  interface FileSystemFileHandle {
    /** Only in workers. */
    createSyncAccessHandle?(): Promise<{ close(): void }>;
  }
}

const folderName = 'corvane_database';
const filesAreFreeWithin = 10_000;

/** Opens the newest file, or the next one in place of a damaged one, which stays where it is. */
export type OpenNewest = (isDamaged?: boolean) => Promise<Connection>;

/** Only one worker at a time can do this. Where the browser keeps no files for us, all is forgotten with the worker. */
export async function findDatabaseFile(password: string): Promise<OpenNewest> {
  // It warns of a kind of storage that we don't use.
  Object.assign(globalThis, { sqlite3ApiConfig: { warn: () => {} } });
  const sqlite = await loadSqlite({ locateFile: () => wasmFile });
  const folder = await openFolder();
  return folder === null
    ? async () => prepare(new sqlite.oo1.DB(':memory:'))
    : findIn(folder, sqlite, password);
}

/** Null in a browser without such files. On a full disk it fails, which may pass. */
async function openFolder(): Promise<FileSystemDirectoryHandle | null> {
  if (!globalThis.FileSystemFileHandle?.prototype.createSyncAccessHandle) return null;
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle(folderName, { create: true });
}

async function findIn(
  folder: FileSystemDirectoryHandle,
  sqlite: Sqlite3Static,
  password: string,
): Promise<OpenNewest> {
  await untilTheFilesAreFree(folder, performance.now() + filesAreFreeWithin);
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: folderName, directory: folderName });
  const files = pool.getFileNames();
  await pool.reserveMinimumCapacity(files.length + 4);

  let newest = 1;
  while (files.includes(fileName(newest + 1))) newest++;
  return async (isDamaged = false) => {
    if (isDamaged) newest++;
    const open = () => openFile(sqlite, fileName(newest), password);
    const connection = await open();
    if (connection) return connection;
    newest++;
    return (await open()) ?? Promise.reject(new Error('Not even a new database can be read.'));
  };
}

const fileName = (number: number) => `/app_database${number > 1 ? `_${number}` : ''}.db`;

/** A page that has just closed may still hold them. The pool would take that for a failure, and delete everything. */
async function untilTheFilesAreFree(folder: FileSystemDirectoryHandle, giveUpAt: number): Promise<void> {
  for await (const entry of folder.values()) {
    if (entry.kind === 'directory') await untilTheFilesAreFree(entry, giveUpAt);
    else await untilFree(entry, giveUpAt);
  }
}

async function untilFree(file: FileSystemFileHandle, giveUpAt: number): Promise<void> {
  try {
    (await file.createSyncAccessHandle?.())?.close();
  } catch (error) {
    if (performance.now() > giveUpAt) throw error;
    await new Promise((resolve) => setTimeout(resolve, 50));
    await untilFree(file, giveUpAt);
  }
}

/** Null when the key doesn't fit or the file is damaged. */
async function openFile(
  sqlite: Sqlite3Static,
  filename: string,
  password: string,
): Promise<Connection | null> {
  const connection = new sqlite.oo1.DB({ filename, flags: 'c', vfs: `multipleciphers-${folderName}` });
  try {
    await unlock(connection, sqlite, password);
    // After a crash in the middle of a write, these files are only put right from a write-ahead log. Then a power cut
    // costs the last writes at most, and no write waits for the disk.
    connection.exec(
      'PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL',
    );
    return prepare(connection);
  } catch (error) {
    connection.close();
    if (!isOfDamage(error)) throw error;
    return null;
  }
}
