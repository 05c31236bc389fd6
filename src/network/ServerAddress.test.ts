/*
 * Feeds tables of typed text to `tidy`, `split` and `problemWith` and compares what comes back.
 * The rows share nothing but the texts below, which answer with their key, so a row can name the
 * message it expects without its wording.
 */
import { describe, expect, it } from 'vitest';
import { ServerAddress } from './ServerAddress.ts';

const texts = {
  text: (key: string) => key,
  format: (key: string, values: Record<string, string>) => `${key} ${values.scheme}`,
};

describe('ServerAddress', () => {
  // The first of two schemes is kept, in lower case, and repeats go. Without a slash or colon
  // after it, "https" is part of the name.
  it.each([
    ['  HTTPS://https://a.example ', 'https://a.example'],
    ['http:/a.example', 'http://a.example'],
    ['Https//a.exa\u200Bmple', 'https://a.example'],
    ['httpsa.example', 'httpsa.example'],
    ['ab 12', 'ab12'],
    ['\u2068(<https://a.example/join/K7>).\u2069', 'https://a.example/join/K7'],
  ])('tidies "%s"', (typed, tidy) => {
    expect(ServerAddress.tidy(typed)).toBe(tidy);
  });

  // Ports 80 and 443 vanish from the host, 8443 stays. Two path segments give a code only after
  // `join`, three never do.
  it.each([
    ['https://a.example:443/join/K7', 'K7', 'a.example'],
    ['a.example:8443/K%207/', 'K 7', 'a.example:8443'],
    ['a.example./Admin', '', 'a.example'],
    ['a.example/leave/K7', '', 'a.example'],
    ['a.example/join/K7/x?y=1', '', 'a.example'],
    ['http://[2001:db8::1]:99999', '', '[2001:db8::1]:99999'],
    ['münchen.example#top', '', 'münchen.example'],
    ['https://', '', 'https://'],
  ])('splits "%s"', (typed, code, host) => {
    expect(ServerAddress.split(typed)).toEqual({ code, host });
  });

  // "K7-north" has no dot, slash or colon, so it passes as a panel code. "0" and "99999" are
  // digits outside 1 to 65535, while "port" is no digits and spoils the whole address. `%C3` alone
  // is half a UTF-8 character, which fails to decode.
  it.each([
    [' ', 'address.enter'],
    ['K7-north', null],
    ['ftp://a.example', 'address.onlyHttps ftp'],
    ['a.example/https://b.example', 'address.notAnAddress'],
    ['https:///join/K7', 'address.notAnAddress'],
    ['a.example:0', 'address.badPort'],
    ['a.example:99999/K7', 'address.badPort'],
    ['a.example:port', 'address.notAnAddress'],
    ['a..example', 'address.notAnAddress'],
    ['-a.example', 'address.notAnAddress'],
    ['a.example.', null],
    ['https://[2001:db8::1]:8443', null],
    ['[2001:db8::g]', 'address.notAnAddress'],
    ['https://[team]', 'address.notAnAddress'],
    ['10.0.0.5:8443', null],
    ['m%C3%BCnchen.example', null],
    ['m%C3.example', 'address.notAnAddress'],
    ['سرور.example', null],
  ])('judges "%s"', (typed, problem) => {
    expect(ServerAddress.problemWith(typed, texts)).toBe(problem);
  });
});
