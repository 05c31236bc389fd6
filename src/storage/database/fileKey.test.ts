/*
 * Opens the same real database file in two ways, with the plain password and with the raw key from
 * `fileKey`, so that a count of 2 proves the second opening could read what the first had written.
 */
import loadSqlite from '@evolu/sqlite-wasm';
import { expect, it } from 'vitest';
import { fileKey } from './fileKey.ts';

const { oo1 } = await loadSqlite();

/** Adds a row, and tells how many there are and with what the file begins. */
function use(filename: string, key: string) {
  const connection = new oo1.DB({ filename, flags: 'c', vfs: 'multipleciphers-unix-none' });
  connection.exec(`PRAGMA cipher = 'sqlcipher'; PRAGMA legacy = 4; PRAGMA key = '${key}'`);
  connection.exec('CREATE TABLE IF NOT EXISTS notes (text); INSERT INTO notes VALUES (1)');
  const rows = connection.selectValue('SELECT count(*) FROM notes');
  const salt = String(connection.selectValue("SELECT sqlite3mc_codec_data('cipher_salt')"));
  connection.close();
  return { rows, beginning: new Uint8Array(Buffer.from(salt, 'hex')) };
}

it('opens a file that was made with the password, and makes one that the password opens', async () => {
  const { beginning } = use('/earlier.db', 'open-sesame');
  expect(use('/earlier.db', await fileKey('open-sesame', beginning)).rows).toBe(2);

  // An empty array is shorter than the 16 bytes of a salt, so `fileKey` draws a random one, whose
  // digits follow the key's.
  use('/new.db', await fileKey('open-sesame', new Uint8Array()));
  expect(use('/new.db', 'open-sesame').rows).toBe(2);
});
