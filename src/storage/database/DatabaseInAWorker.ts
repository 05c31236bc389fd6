/*
 * Sends SQL to a worker and brings the rows back. Opening posts the password and waits for a
 * single true or false; an instance is handed out only after true, and on failure its worker is
 * ended. From then on every call to run travels with a message port of its own.
 */
import type { Answer, Question } from './databaseWorker.ts';
import type { LocalDatabase, Row, Statement } from './LocalDatabase.ts';

/** The file is open in a worker, which answers one question after the other and never holds the page up. */
export class DatabaseInAWorker implements LocalDatabase {
  private readonly worker = new Worker(new URL('./databaseWorker.ts', import.meta.url), { type: 'module' });

  static async open(password: string): Promise<DatabaseInAWorker> {
    const database = new DatabaseInAWorker();
    const { worker } = database;
    try {
      await new Promise<void>((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<boolean>) => (data ? resolve() : reject());
        worker.onerror = reject;
        worker.postMessage(password);
      });
    } catch (error) {
      worker.terminate();
      throw error;
    }
    return database;
  }

  private constructor() {}

  run(...statements: readonly Statement[]): Promise<readonly Row[]> {
    // The port ties the answer to its question, so questions need no numbers. It is transferred to
    // the worker, and this end is closed after the one answer.
    const { port1: answers, port2: port } = new MessageChannel();
    const question: Question = { statements, port };
    this.worker.postMessage(question, [port]);
    return new Promise((resolve, reject) => {
      answers.onmessage = ({ data }: MessageEvent<Answer>) => {
        answers.close();
        if ('rows' in data) resolve(data.rows);
        else reject(new Error(data.error));
      };
    });
  }
}
