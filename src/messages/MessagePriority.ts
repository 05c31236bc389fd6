/*
 * Reads a priority whatever its case and outer spaces: " HIGH " is high, an unknown word normal.
 */
import { readText } from '../host/readers.ts';

export type MessagePriority = 'normal' | 'high' | 'critical';

export function readMessagePriority(value: unknown): MessagePriority {
  const word = readText(value)?.trim().toLowerCase();
  return word === 'high' || word === 'critical' ? word : 'normal';
}
