import { withLock } from '../withLock.ts';
import type { LocalDatabase, Row, Statement } from './LocalDatabase.ts';
import { type Answer, meetingPlace, type Question } from './questions.ts';

interface Unanswered {
  question: Question;
  settle(answer: Omit<Answer, 'id'>): void;
}

const answersTakeAtMost = 20_000;

/**
 * One database for all windows of the app, although only one worker can hold its file. A lock decides in whose window
 * that worker runs, and every window, this one too, asks it in the same way. When it closes, the next one in the queue
 * takes over, and what was left without an answer is asked again.
 */
export class SharedDatabase implements LocalDatabase {
  private readonly address = `${meetingPlace}/${crypto.randomUUID()}`;
  private readonly unanswered = new Map<number, Unanswered>();
  private readonly hall = new BroadcastChannel(meetingPlace);
  private readonly answers = new BroadcastChannel(this.address);
  private holder: BroadcastChannel | undefined;
  private asked = 0;
  private failed = false;

  /** Without a password, nothing is written to the disk. */
  static async open(password: string | null): Promise<SharedDatabase> {
    const database = new SharedDatabase();
    withLock(meetingPlace, () => holdTheFile(password)).catch(() => database.giveUp());
    await database.run({ sql: 'SELECT 1' });
    return database;
  }

  private constructor() {
    this.hall.onmessage = ({ data }) => {
      if (typeof data === 'string' && data !== this.holder?.name) this.turnTo(data);
    };
    this.hall.postMessage(null);
    this.answers.onmessage = ({ data }: MessageEvent<Answer>) => this.unanswered.get(data.id)?.settle(data);
  }

  run(...statements: readonly Statement[]): Promise<readonly Row[]> {
    const question = { id: ++this.asked, answerTo: this.address, statements };
    return new Promise((resolve, reject) => {
      const settle = ({ rows, error = 'The local database does not answer.' }: Omit<Answer, 'id'>) => {
        clearTimeout(timer);
        this.unanswered.delete(question.id);
        if (rows) resolve(rows);
        else reject(new Error(error));
      };
      const timer = setTimeout(settle, answersTakeAtMost, {});
      if (this.failed) return settle({});
      this.unanswered.set(question.id, { question, settle });
      this.holder?.postMessage(question);
    });
  }

  private turnTo(address: string): void {
    this.holder?.close();
    this.holder = new BroadcastChannel(address);
    for (const { question } of this.unanswered.values()) this.holder.postMessage(question);
  }

  private giveUp(): void {
    this.failed = true;
    for (const { settle } of this.unanswered.values()) settle({});
  }
}

/** Until this window closes. Fails when the file can't be opened, and then leaves it to the next window. */
async function holdTheFile(password: string | null): Promise<never> {
  const worker = new Worker(new URL('./databaseWorker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise<never>((_resolve, reject) => {
      worker.onmessage = reject;
      worker.onerror = reject;
      worker.postMessage(password);
    });
  } finally {
    worker.terminate();
  }
}
