/*
 * Checks `unlock` against the library's own handling of a password by opening one file in both
 * ways, in either order.
 */
import loadSqlite from '@evolu/sqlite-wasm';
import { expect, it } from 'vitest';
import type { Connection } from './sqlite.ts';
import { unlock } from './unlock.ts';

const sqlite = await loadSqlite();

/** Adds a row, and tells how many there are. */
async function use(filename: string, open: (connection: Connection) => unknown) {
  const connection = new sqlite.oo1.DB({ filename, flags: 'c', vfs: 'multipleciphers-unix-none' });
  // `unlock` is asynchronous, and the key must be set before the first statement that touches the
  // file.
  await open(connection);
  connection.exec('CREATE TABLE IF NOT EXISTS notes (text); INSERT INTO notes VALUES (1)');
  const rows = connection.selectValue('SELECT count(*) FROM notes');
  connection.close();
  return rows;
}

const byPassword = (connection: Connection) =>
  connection.exec("PRAGMA cipher = 'sqlcipher'; PRAGMA legacy = 4; PRAGMA key = 'open-sesame'");
const byUs = (connection: Connection) => unlock(connection, sqlite, 'open-sesame');

it('opens a file that was made with the password, and makes one that the password opens', async () => {
  await use('/earlier.db', byPassword);
  // One row was there before, so 2 means that the old content was read.
  expect(await use('/earlier.db', byUs)).toBe(2);
  await use('/new.db', byUs);
  expect(await use('/new.db', byPassword)).toBe(2);
});
