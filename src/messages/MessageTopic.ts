import { readText } from '../host/readers.ts';

/** What a system says that its message is about, as one lower-case word. */
export function readMessageTopic(value: unknown): string | null {
  return readText(value)?.trim().toLowerCase() || null;
}

export function isOrder(topic: string | null): boolean {
  return topic === 'order';
}
