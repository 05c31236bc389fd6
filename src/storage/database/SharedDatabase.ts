import { withLock } from '../withLock.ts';
import type { LocalDatabase, Row, Statement } from './LocalDatabase.ts';
import { type Answer, meetingPlace, type Question } from './questions.ts';

interface Unanswered {
  question: Question;
  resolve(rows: readonly Row[]): void;
  reject(error: Error): void;
}

const silenceLastsAtMost = 20_000;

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
  private silence: ReturnType<typeof setTimeout> | undefined;

  /** Without a password, nothing is written to the disk. */
  static async open(password: string): Promise<SharedDatabase> {
    const database = new SharedDatabase();
    withLock(meetingPlace, () => holdTheFile(password)).catch(() => {
      database.failed = true;
      database.giveUp();
    });
    await database.run({ sql: 'SELECT 1' });
    return database;
  }

  private constructor() {
    this.hall.onmessage = ({ data }) => {
      if (typeof data === 'string' && data !== this.holder?.name) this.turnTo(data);
    };
    this.hall.postMessage(null);
    this.answers.onmessage = ({ data }: MessageEvent<Answer>) => this.hear(data);
  }

  run(...statements: readonly Statement[]): Promise<readonly Row[]> {
    if (this.failed) return Promise.reject(noAnswer());
    const question = { id: ++this.asked, answerTo: this.address, statements };
    return new Promise((resolve, reject) => {
      this.unanswered.set(question.id, { question, resolve, reject });
      if (this.unanswered.size === 1) this.waitForAnswers();
      this.holder?.postMessage(question);
    });
  }

  private turnTo(address: string): void {
    this.failed = false;
    this.holder?.close();
    this.holder = new BroadcastChannel(address);
    for (const { question } of this.unanswered.values()) this.holder.postMessage(question);
  }

  private hear({ id, rows, error }: Answer): void {
    const asked = this.unanswered.get(id);
    this.unanswered.delete(id);
    this.waitForAnswers();
    if (rows) asked?.resolve(rows);
    else asked?.reject(new Error(error));
  }

  /** A browser may put the window that holds the file to sleep. */
  private waitForAnswers(): void {
    clearTimeout(this.silence);
    if (this.unanswered.size > 0) this.silence = setTimeout(() => this.giveUp(), silenceLastsAtMost);
  }

  private giveUp(): void {
    const lost = [...this.unanswered.values()];
    this.unanswered.clear();
    for (const { reject } of lost) reject(noAnswer());
  }
}

const noAnswer = () => new Error('The local database does not answer.');

/** Until this window closes. Fails when the file can't be opened, and then leaves it to the next window. */
async function holdTheFile(password: string): Promise<never> {
  const worker = new Worker(new URL('./databaseWorker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise<never>((_resolve, reject) => {
      // It says only one thing: that it has failed.
      worker.onmessage = reject;
      worker.onerror = reject;
      worker.postMessage(password);
    });
  } finally {
    worker.terminate();
  }
}
