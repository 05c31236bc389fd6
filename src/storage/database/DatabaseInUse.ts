import type { OpenNewest } from './findDatabaseFile.ts';
import { type Connection, isOfDamage, throwIfDamaged } from './sqlite.ts';

/** An open database that goes on with a new file as soon as it meets damage in its own. */
export class DatabaseInUse {
  private readonly openNewest: OpenNewest;
  private connection: Connection;
  private last: Promise<unknown> = Promise.resolve();

  constructor(openNewest: OpenNewest, connection: Connection) {
    this.openNewest = openNewest;
    this.connection = connection;
  }

  /** One after the other, also while another file is being opened. */
  run<T>(work: (connection: Connection) => T): Promise<T> {
    const result = this.last.then(async () => {
      try {
        return work(this.connection);
      } catch (error) {
        if (!isOfDamage(error)) throw error;
        this.connection.close();
        this.connection = await this.openNewest(true);
        return work(this.connection);
      }
    });
    this.last = result.catch(() => {});
    return result;
  }

  /** Reads all that is stored, one table at a time: questions come in between. */
  async lookForDamage(): Promise<void> {
    const tables = await this.run((connection) =>
      connection.selectValues("SELECT name FROM sqlite_master WHERE type = 'table'"),
    );
    for (const table of tables) {
      await new Promise((resolve) => setTimeout(resolve));
      await this.run((connection) => throwIfDamaged(connection, String(table)));
    }
  }
}
