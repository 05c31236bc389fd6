import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { DatabaseInitializer } from './DatabaseInitializer.ts';
import type { LocalDatabase } from './LocalDatabase.ts';

const slowFrom = 2000;
const triesEvery = 60_000;

/** The encrypted database of this device. Nothing of it is loaded before it is first asked for. */
export class LocalStore {
  private readonly open: () => Promise<LocalDatabase>;
  private opening: Promise<LocalDatabase> | undefined;
  private failedAt = Number.POSITIVE_INFINITY;

  constructor(open: () => Promise<LocalDatabase> = DatabaseInitializer.init) {
    this.open = open;
  }

  /** Opened once. After a failure nobody waits for it again before a minute has passed. */
  get database(): Promise<LocalDatabase> {
    if (performance.now() - this.failedAt > triesEvery) {
      this.opening = undefined;
      this.failedAt = Number.POSITIVE_INFINITY;
    }
    this.opening ??= this.timed('opening the store', this.open).catch((error) => {
      this.failedAt = performance.now();
      throw error;
    });
    return this.opening;
  }

  warmUp(): void {
    // What needs the database later hears of a failure.
    this.database.catch(() => {});
  }

  async timed<T>(label: string, action: () => Promise<T>): Promise<T> {
    const started = performance.now();
    try {
      return await action();
    } finally {
      const took = Math.round(performance.now() - started);
      if (took > slowFrom) traceOnDevice('CorvaneStore', `${label} took ${took}ms`);
    }
  }
}
