/*
 * Compares whole texts before and after `redact`, then wraps the printers of a fake console and
 * looks at what reaches them.
 */
import { describe, expect, it } from 'vitest';
import { LogRedaction } from './LogRedaction.ts';

describe('LogRedaction', () => {
  // The key pattern needs no word boundary, so `newPassword` is covered, while a token prefix
  // needs one, so `xcvses_abc` stays. A closing mark must repeat the opening one, backslashes
  // included, with no further backslash before it.
  it.each([
    ['a token anywhere in free text', 'joined with cvses_a.B-9~z, ok', 'joined with cvses_***, ok'],
    ['not a longer word that holds a prefix', 'xcvses_abc', 'xcvses_abc'],
    ['an authorisation header', 'Authorization: bearer abc+/=.d next', 'Authorization: bearer *** next'],
    ['a query string', '/login?password=hunter2&next=/ptt', '/login?password=***&next=/ptt'],
    ['a JSON member', '{"session_token":"a b","room":"Dock"}', '{"session_token":"***","room":"Dock"}'],
    [
      'a quoted value with an escaped mark',
      String.raw`{"secret": "a\" b", "n": 1}`,
      '{"secret": "***", "n": 1}',
    ],
    ['a quoted value that never ends', 'password: "tide and', 'password: "***'],
    ['the end of a longer key', "newPassword='two words' saved", "newPassword='***' saved"],
    [
      'a request body inside a report',
      String.raw`{"data":"{\"secret\":\"a \\\" b\",\"n\":1}"}`,
      String.raw`{"data":"{\"secret\":\"***\",\"n\":1}"}`,
    ],
    ['text without secrets', 'joined room Dock 4', 'joined room Dock 4'],
  ])('hides %s', (_what, text, expected) => {
    expect(LogRedaction.redact(text)).toBe(expected);
  });

  it('covers every way of printing, and what hides inside objects and errors', () => {
    const printed: unknown[][] = [];
    const print = (...parts: unknown[]) => void printed.push(parts);
    const target = { debug: print, log: print, info: print, warn: print, error: print, trace: print };
    // `installed` belongs to the module and not to the target, so a later test that installs on
    // another target would find it unwrapped.
    LogRedaction.installOnDebugPrint(target);
    LogRedaction.installOnDebugPrint(target);

    target.warn('sent', 3, { headers: { Authorization: 'Bearer abc' } }, null);
    // `JSON.stringify` would lose the message of an error, so `asText` takes its stack or `String`
    // instead.
    target.error(new Error('refused: token=abc'));

    expect(printed[0]).toEqual(['sent', 3, '{"headers":{"Authorization":"Bearer ***"}}', null]);
    expect(String(printed[1])).toContain('refused: token=***');
  });
});
