import { traceOnDevice } from '../../host/traceOnDevice.ts';
import type { Row, Statement } from './LocalDatabase.ts';
import { openDatabaseFile } from './openDatabaseFile.ts';
import { type Connection, runStatements } from './sqlite.ts';

export interface Question {
  readonly statements: readonly Statement[];
  /** For the answer. */
  readonly port: MessagePort;
}

export type Answer = { readonly rows: readonly Row[] } | { readonly error: string };

// The page hands over the password; it lies nowhere else. It is told whether the file is open.
addEventListener(
  'message',
  async ({ data: password }: MessageEvent<string>) => {
    try {
      const connection = await openDatabaseFile(password);
      self.onmessage = ({ data: { statements, port } }: MessageEvent<Question>) =>
        port.postMessage(answer(connection, statements));
      postMessage(true);
    } catch (error) {
      traceOnDevice('CorvaneStore', `not opened: ${String(error)}`);
      postMessage(false);
    }
  },
  { once: true },
);

function answer(connection: Connection, statements: readonly Statement[]): Answer {
  try {
    return { rows: runStatements(connection, statements) };
  } catch (error) {
    return { error: String(error) };
  }
}
