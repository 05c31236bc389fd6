import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { openDatabaseFile } from './openDatabaseFile.ts';
import { type Answer, meetingPlace, type Question } from './questions.ts';
import { type Connection, runStatements } from './sqlite.ts';

// The window hands over the password; it lies nowhere else.
addEventListener(
  'message',
  async ({ data }: MessageEvent<string>) => {
    try {
      answerTheWindows(await openDatabaseFile(data));
    } catch (error) {
      traceOnDevice('CorvaneStore', `not opened: ${String(error)}`);
      postMessage('failed');
    }
  },
  { once: true },
);

function answerTheWindows(connection: Connection): void {
  const address = `${meetingPlace}/${crypto.randomUUID()}`;
  new BroadcastChannel(address).onmessage = ({ data }: MessageEvent<Question>) => {
    const asker = new BroadcastChannel(data.answerTo);
    asker.postMessage(answer(connection, data));
    asker.close();
  };

  const hall = new BroadcastChannel(meetingPlace);
  hall.onmessage = ({ data }) => {
    if (data === null) hall.postMessage(address);
  };
  hall.postMessage(address);
}

function answer(connection: Connection, { id, statements }: Question): Answer {
  try {
    return { id, rows: runStatements(connection, statements) };
  } catch (error) {
    return { id, error: String(error) };
  }
}
