/*
 * Keeps the words the app hands over; a later `keep` overwrites equal keys and leaves others.
 */
import { readObject } from '../../src/host/readers.ts';
import type { HostWire } from './HostWire.ts';

export function noticeWords(wire: HostWire) {
  const kept: Record<string, unknown> = {};
  wire.answer('corvane/notice_words', {
    keep({ words }) {
      Object.assign(kept, readObject(words));
    },
  });
  return kept;
}
