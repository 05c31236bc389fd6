/*
 * Holds the three checks of the guard against tables of cases: what a payload may carry, which
 * paths count as staying on the server, and how free words shrink to a token for statistics.
 */
import { describe, expect, it } from 'vitest';
import { Cli001SensitiveDataGuard } from './Cli001SensitiveDataGuard.ts';

describe('a payload', () => {
  it.each([
    [{ session_token: 'x' }, 'payload contains a sensitive field: payload.session_token'],
    [{ a: [{ 'X-Api-Key': 1 }] }, 'payload contains a sensitive field: payload.a[0].X-Api-Key'],
    [{ me: { Latitude: 1 } }, 'payload contains a sensitive field: payload.me.Latitude'],
    [{ items: ['fine', 'Bearer abc'] }, 'payload contains sensitive content: payload.items[1]'],
    [{ where: 'lost WSS://radio' }, 'payload contains sensitive content: payload.where'],
    [{ trace: 'at start (Startup.ts:12:3)' }, 'payload contains sensitive content: payload.trace'],
  ])('%j is refused', (payload, message) => {
    // A string given to `toThrow` needs to be only a part of the message, so the tables leave out
    // its first words.
    expect(() => Cli001SensitiveDataGuard.assertSafePayload(payload)).toThrow(message);
  });

  // The key `lat` passes because only the full word `latitude` is listed, and `list.json` because
  // a letter follows its `.js`, so it doesn't end there like a source file's name.
  it('passes with places, ids and numbers that a report is made of', () => {
    const payload = {
      lat: 52.1,
      lng: 4.3,
      channel_id: 'a',
      request_id: 7,
      file: 'list.json',
      none: null,
      on: true,
    };
    expect(() => Cli001SensitiveDataGuard.assertSafePayload(payload)).not.toThrow();
  });
});

describe('an endpoint', () => {
  it.each(['/presence/events', ' /a/./b ', '/a?x=1', '/a..b', '/a%20b'])('%j stays on the server', (path) => {
    expect(Cli001SensitiveDataGuard.isSafeRelativeEndpoint(path)).toBe(true);
  });

  // Dots are judged after decoding: `.%2E` becomes `..`, and `/a/..?x=1` is split at the question
  // mark, which leaves `..` as a segment.
  it.each([
    '',
    'presence',
    '//evil.example/a',
    '/\t/evil.example/a',
    'https://evil.example/a',
    '/a?next=https://evil.example',
    '/a\\b',
    '/a/../b',
    '/a/..?x=1',
    '/a/.%2E/b',
    '/a%2Fb',
    '/a%zz',
    '/a/..\u0000',
  ])('%j is refused', (path) => {
    expect(Cli001SensitiveDataGuard.isSafeRelativeEndpoint(path)).toBe(false);
  });
});

// Trimming, replacing and merging turn `___` into nothing, hence the fallback.
it.each([
  [' App Lifecycle: Resumed! ', 'app_lifecycle:_resumed'],
  ['Resumed.', 'resumed'],
  ['___', 'Other'],
  [' ', 'Other'],
  ['token=abc', 'Other'],
  ['x'.repeat(70), 'x'.repeat(64)],
])('%j is reported as %j', (words, token) => {
  expect(Cli001SensitiveDataGuard.sanitizeClassificationToken(words, 'Other')).toBe(token);
});
