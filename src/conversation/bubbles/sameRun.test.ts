/*
 * Checks which neighbouring messages join into one run.
 */
import { expect, it } from 'vitest';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { sameRun } from './sameRun.ts';

// A pause of exactly 300 seconds still joins, 301 do not, whichever message comes first. An
// unknown time does not part them, and between own messages the sender's id is ignored.
it.each<[Partial<ChatMessage>, Partial<ChatMessage>, boolean]>([
  [{ at: new Date(0) }, { at: new Date(300_000) }, true],
  [{ at: new Date(301_000) }, { at: new Date(0) }, false],
  [{ at: null }, {}, true],
  [{ senderId: 3 }, {}, false],
  [{ origin: 'system' }, {}, false],
  [{ mine: true }, {}, false],
  [{ mine: true, senderId: 0 }, { mine: true }, true],
])('%j and %j are one run: %s', (one, other, expected) => {
  expect(sameRun(aMessage(one), aMessage(other))).toBe(expected);
});
