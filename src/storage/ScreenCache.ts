import { ago } from '../host/ago.ts';

interface Entry<T> {
  value: T;
  writtenAt: number;
}

/** The last answers of a screen, shown at once while it asks the server again. In memory only. */
export class ScreenCache<T> {
  private readonly capacity: number;
  private readonly maximumAge: number;
  /** The oldest first. */
  private readonly entries = new Map<string, Entry<T>>();

  constructor(capacity: number, maximumAge: number) {
    this.capacity = capacity;
    this.maximumAge = maximumAge;
  }

  get length(): number {
    return this.entries.size;
  }

  read(key: string): T | null {
    const entry = this.entries.get(key);
    if (!entry) return null;
    if (ago(entry.writtenAt) <= this.maximumAge) return entry.value;
    this.entries.delete(key);
    return null;
  }

  /** All that are not too old. */
  values(): T[] {
    return [...this.entries.keys()].map((key) => this.read(key)).filter((value) => value !== null);
  }

  write(key: string, value: T): void {
    this.entries.delete(key);
    this.entries.set(key, { value, writtenAt: Date.now() });
    for (const oldest of this.entries.keys()) {
      if (this.entries.size <= this.capacity) break;
      this.entries.delete(oldest);
    }
  }

  clear(): void {
    this.entries.clear();
  }
}
