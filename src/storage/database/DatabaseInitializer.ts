/*
 * Opens the database in three steps that build on each other: the stores of this device, the
 * password from the secure one, and the worker that opens the file with it.
 */
import { browserBackends } from '../browserBackends.ts';
import { DatabaseInAWorker } from './DatabaseInAWorker.ts';
import type { LocalDatabase } from './LocalDatabase.ts';
import { LocalDatabaseKeyStore } from './LocalDatabaseKeyStore.ts';

export class LocalDatabaseOpenException extends Error {
  override readonly name = 'LocalDatabaseOpenException';

  constructor() {
    super('Encrypted local database could not be opened.');
  }
}

export const DatabaseInitializer = {
  async init(): Promise<LocalDatabase> {
    try {
      const { secure } = await browserBackends();
      const password = await LocalDatabaseKeyStore.readOrCreateDatabasePassword(secure);
      return await DatabaseInAWorker.open(password);
    } catch {
      // Callers get this one error whichever step failed, without the cause.
      throw new LocalDatabaseOpenException();
    }
  },
};
