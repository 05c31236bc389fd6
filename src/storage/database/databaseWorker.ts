import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { DatabaseInUse } from './DatabaseInUse.ts';
import { findDatabaseFile } from './findDatabaseFile.ts';
import type { Row, Statement } from './LocalDatabase.ts';
import { runStatements } from './sqlite.ts';

export interface Question {
  readonly statements: readonly Statement[];
  /** For the answer. */
  readonly port: MessagePort;
}

export type Answer = { readonly rows: readonly Row[] } | { readonly error: string };

/** By then an app that starts has what it needs. */
const lookForDamageAfter = 5_000;

// The page hands over the password; it lies nowhere else. It is told whether the file is open.
addEventListener(
  'message',
  async ({ data: password }: MessageEvent<string>) => {
    try {
      const openNewest = await findDatabaseFile(password);
      const database = new DatabaseInUse(openNewest, await openNewest());
      self.onmessage = ({ data: { statements, port } }: MessageEvent<Question>) =>
        void database
          .run((connection) => runStatements(connection, statements))
          .then(
            (rows) => port.postMessage({ rows } satisfies Answer),
            (error) => port.postMessage({ error: String(error) } satisfies Answer),
          );
      postMessage(true);
      setTimeout(() => database.lookForDamage(), lookForDamageAfter);
    } catch (error) {
      traceOnDevice('CorvaneStore', `not opened: ${String(error)}`);
      postMessage(false);
    }
  },
  { once: true },
);
