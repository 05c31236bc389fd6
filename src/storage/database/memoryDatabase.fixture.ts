/*
 * Makes in-memory SQLite connections, either bare or prepared with the schema, and offers the
 * prepared one as a `LocalDatabase` that runs the statements of a call in one transaction.
 */
import loadSqlite from '@evolu/sqlite-wasm';
import type { LocalDatabase } from './LocalDatabase.ts';
import { type Connection, prepare, runStatements } from './sqlite.ts';

export async function memoryConnection(): Promise<Connection> {
  const { oo1 } = await loadSqlite();
  return new oo1.DB(':memory:');
}

/** For tests: the real database, without a file. */
export async function memoryDatabase(): Promise<LocalDatabase> {
  const connection = await memoryConnection();
  prepare(connection);
  return { run: async (...statements) => runStatements(connection, statements) };
}
