import loadSqlite, { type Sqlite3Static } from '@evolu/sqlite-wasm';
import wasmFile from '@evolu/sqlite-wasm/sqlite3.wasm?url';
import { type Connection, prepare } from './sqlite.ts';
import { unlock } from './unlock.ts';

declare global {
  interface FileSystemFileHandle {
    /** Only in workers. */
    createSyncAccessHandle?(): Promise<{ close(): void }>;
  }
}

const folderName = 'corvane_database';
const filesAreFreeWithin = 10_000;

/** Only one worker at a time can do this. Where the browser keeps no files for us, all is forgotten with the worker. */
export async function openDatabaseFile(password: string): Promise<Connection> {
  // It warns of a kind of storage that we don't use.
  Object.assign(globalThis, { sqlite3ApiConfig: { warn: () => {} } });
  const sqlite = await loadSqlite({ locateFile: () => wasmFile });
  const folder = await openFolder();
  const connection = folder === null ? new sqlite.oo1.DB(':memory:') : await openIn(folder, sqlite, password);
  prepare(connection);
  return connection;
}

async function openFolder(): Promise<FileSystemDirectoryHandle | null> {
  if (!globalThis.FileSystemFileHandle?.prototype.createSyncAccessHandle) return null;
  try {
    const root = await navigator.storage.getDirectory();
    return await root.getDirectoryHandle(folderName, { create: true });
  } catch {
    return null;
  }
}

async function openIn(folder: FileSystemDirectoryHandle, sqlite: Sqlite3Static, password: string) {
  await untilTheFilesAreFree(folder, performance.now() + filesAreFreeWithin);
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: folderName, directory: folderName });
  const files = pool.getFileNames();
  await pool.reserveMinimumCapacity(files.length + 4);

  let newest = 1;
  while (files.includes(fileName(newest + 1))) newest++;
  const open = (number: number) => openFile(sqlite, fileName(number), password);
  // A file that can't be read any more stays where it is, and the next one is the newest from now on.
  const connection = (await open(newest)) ?? (await open(newest + 1));
  if (!connection) throw new Error('Not even a new database can be read.');
  return connection;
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
  const { oo1, capi } = sqlite;
  const connection = new oo1.DB({ filename, flags: 'c', vfs: `multipleciphers-${folderName}` });
  try {
    await unlock(connection, sqlite, password);
    // After a crash in the middle of a write, these files are only put right from a write-ahead log. Then a power cut
    // costs the last writes at most, and no write waits for the disk.
    connection.exec(
      'PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL',
    );
    if (connection.selectValue('PRAGMA quick_check(1)') === 'ok') return connection;
  } catch (error) {
    const code = error instanceof Error && 'resultCode' in error ? Number(error.resultCode) & 0xff : 0;
    if (code !== capi.SQLITE_NOTADB && code !== capi.SQLITE_CORRUPT) throw error;
  }
  connection.close();
  return null;
}
