import type { Sqlite3Static } from '@evolu/sqlite-wasm';
import type { Connection } from './sqlite.ts';

/**
 * Opens a file in SQLCipher's format with its password, or has a new one made in it. The database would work out the
 * key by itself, in several times the time that the browser needs, and the channel list waits.
 */
export async function unlock(
  connection: Connection,
  { wasm }: Sqlite3Static,
  password: string,
): Promise<void> {
  const { pointer } = connection;
  // Not as SQL: messages about errors quote that.
  const setKey = (key: string) =>
    connection.checkRc(
      wasm.xCallWrapped('sqlite3_key', 'i32', ['i32', 'string', 'i32'], [pointer, key, key.length]),
    );
  connection.exec("PRAGMA cipher = 'sqlcipher'; PRAGMA legacy = 4");
  // With any key, the database tells the file's salt.
  setKey(`raw:${'0'.repeat(64)}`);
  const salt = wasm.xCallWrapped(
    'sqlite3mc_codec_data',
    'string:dealloc',
    ['i32', 'string', 'string'],
    [pointer, 'main', 'cipher_salt'],
  );
  setKey(`raw:${await keyFor(password, salt)}${salt}`);
}

async function keyFor(password: string, salt: string): Promise<string> {
  const secret = new TextEncoder().encode(password);
  const key = await crypto.subtle.deriveBits(
    { name: 'PBKDF2', hash: 'SHA-512', salt: bytesOf(salt), iterations: 256_000 },
    await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits']),
    256,
  );
  return [...new Uint8Array(key)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}

const bytesOf = (hex: string) => Uint8Array.from(hex.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
