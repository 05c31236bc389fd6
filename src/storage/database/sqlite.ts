/*
 * Brings a connection to the current schema, runs statements in batches, and tells errors of an
 * unreadable file from others.
 */
import type { Database } from '@evolu/sqlite-wasm';
import type { Row, Statement } from './LocalDatabase.ts';
import { LocalDatabaseSchema } from './LocalDatabaseSchema.ts';

export type Connection = Database;

const schemaVersion = 3;

/** What every connection needs before it is used. */
export function prepare(connection: Connection): Connection {
  connection.exec('PRAGMA foreign_keys = ON');
  connection.transaction(() => {
    const version = Number(connection.selectValue('PRAGMA user_version'));
    // Version 2 is migrated and then marked 3. A new file reports 0 and skips the migration.
    if (version > 0 && version < schemaVersion) LocalDatabaseSchema.migrate(connection);
    LocalDatabaseSchema.ensureCompatible(connection);
    if (version < schemaVersion) connection.exec(`PRAGMA user_version = ${schemaVersion}`);
  });
  return connection;
}

/** The key doesn't fit, or something that was read is damaged. */
export function isOfDamage(error: unknown): boolean {
  // The low byte is the primary code: the extended code 267 gives 11, which is `corrupt`.
  const code = error instanceof Error && 'resultCode' in error ? Number(error.resultCode) & 0xff : 0;
  return code === notADatabase || code === corrupt;
}

const corrupt = 11;
const notADatabase = 26;

export function runStatements(connection: Connection, statements: readonly Statement[]): Row[] {
  // Only the last statement's rows come back. If one throws, the whole batch is rolled back.
  return connection.transaction(
    () => statements.map(({ sql, bind }) => connection.selectObjects(sql, bind)).at(-1) ?? [],
  );
}

export function throwIfDamaged(connection: Connection, table: string): void {
  const found = connection.selectValue(`PRAGMA quick_check("${table}")`);
  if (found !== 'ok') throw Object.assign(new Error(`${table} is damaged.`), { resultCode: corrupt });
}
