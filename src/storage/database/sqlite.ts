import type { Database } from '@evolu/sqlite-wasm';
import type { Row, Statement } from './LocalDatabase.ts';
import { LocalDatabaseSchema } from './LocalDatabaseSchema.ts';

export type Connection = Database;

const schemaVersion = 3;

/** What every connection needs before it is used. */
export function prepare(connection: Connection): void {
  connection.exec('PRAGMA foreign_keys = ON');
  connection.transaction(() => {
    const version = Number(connection.selectValue('PRAGMA user_version'));
    if (version > 0 && version < schemaVersion) LocalDatabaseSchema.migrate(connection);
    LocalDatabaseSchema.ensureCompatible(connection);
    if (version < schemaVersion) connection.exec(`PRAGMA user_version = ${schemaVersion}`);
  });
}

export function runStatements(connection: Connection, statements: readonly Statement[]): Row[] {
  return connection.transaction(
    () => statements.map(({ sql, bind }) => connection.selectObjects(sql, bind)).at(-1) ?? [],
  );
}
