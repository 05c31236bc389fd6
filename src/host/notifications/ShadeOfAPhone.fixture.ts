import type { LocalNotification } from './LocalNotification.ts';

const mostOfOneApp = 24;

/** For tests: what a phone shows, the latest last. It drops what is too much without a word, as some phones do. */
export class ShadeOfAPhone<T = LocalNotification> extends Map<number, T> {
  override set(id: number, notification: T): this {
    if (this.size >= mostOfOneApp && !this.has(id)) return this;
    this.delete(id);
    return super.set(id, notification);
  }
}
