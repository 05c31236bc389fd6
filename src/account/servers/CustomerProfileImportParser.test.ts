/*
 * Holds links against what the parser makes of them: a panel code, the name or host of a server,
 * or a refusal with its message. A code is looked for first, and only a link without one is read
 * as naming a server.
 */
import { describe, expect, it, vi } from 'vitest';
import { CustomerProfileImportParser } from './CustomerProfileImportParser.ts';

const panel = 'https://panel.corvane.example';

describe('CustomerProfileImportParser', () => {
  // A named parameter wins whatever the host says. In the last link the blank code is passed over
  // for panel_code, and the domain is never looked at.
  it.each([
    ['corvane://code/%20AB-12', 'AB-12'],
    ['corvane:code/AB-12', 'AB-12'],
    ['corvane://setup/code/AB-12', 'AB-12'],
    ['CORVANE://anything?code=%20&panel_code=AB-12&domain=team.example', 'AB-12'],
  ])('reads the panel code in %s', (link, value) => {
    expect(CustomerProfileImportParser.tryParse(link)).toEqual({ value, source: 'code_link' });
  });

  // The word that makes it a setup link may be the host or the first part of the path, in any
  // case. 'code' is such a word too, and with no code behind it the link falls through to its
  // domain.
  it.each([
    ['corvane://setup?domain=Team.Example', 'team.example'],
    ['corvane://open/Bootstrap?server=%20&manifest_url=https://team.example', 'team.example'],
    ['corvane:setup/team.example', 'team.example'],
    ['corvane://code?domain=team.example:9443', 'team.example:9443'],
    [`corvane://setup?server=${panel}/.well-known/corvane/customer-bootstrap.json`, 'panel'],
    ['corvane://setup?domain=https://localhost/', 'local_mock'],
    [`${panel}/client/setup/?profile=stage`, 'staging'],
    ['https://STAGING.corvane.example/bootstrap?selector=team.example', 'team.example'],
  ])('reads the server that %s names', (link, value) => {
    expect(CustomerProfileImportParser.tryParse(link)).toEqual({ value, source: 'setup_link' });
  });

  const missing = 'Missing customer profile selector.';
  const unsupported = 'Unsupported customer profile selector.';
  const notAnImport = 'Unsupported customer profile import.';
  it.each([
    ['corvane://open?domain=team.example', 'Unsupported Corvane setup link.'],
    ['corvane://setup/team.example', missing],
    ['corvane://setup/x/%20', missing],
    [`${panel}/setup?code=AB-12`, missing],
    [`corvane://setup?domain=https://team.example/chat`, 'Unsupported customer setup URL.'],
    ['corvane://setup?domain=https://team.example/%3Fa=b', 'Unsupported customer setup URL.'],
    ['corvane://setup?domain=http://team.example', unsupported],
    ['corvane://setup?domain=a.legacy.corvane.example', unsupported],
    ['corvane://setup?domain=other://team.example/', unsupported],
    [`${panel}/ptt?domain=team.example`, notAnImport],
    [`http://panel.corvane.example/setup?domain=team.example`, notAnImport],
    ['https://team.example/setup?domain=team.example', notAnImport],
  ])('refuses %s', (link, message) => {
    expect(() => CustomerProfileImportParser.parse(link)).toThrow(new SyntaxError(message));
    expect(CustomerProfileImportParser.tryParse(link)).toBeNull();
  });

  // The parser takes the words from href, which is the same in either browser, and not from
  // hostname or pathname.
  it('reads a link whose host the browser leaves in the path', () => {
    class OlderURL extends URL {
      override hostname = '';
      override pathname = `//${super.host}${super.pathname}`;
    }
    vi.stubGlobal('URL', OlderURL);
    const read = ['corvane://code/AB-12', 'corvane://setup/code/AB-12'].map(
      CustomerProfileImportParser.tryParse,
    );
    // The stub is taken back before the comparison, so that a failure here can not leave it to
    // later tests.
    vi.unstubAllGlobals();
    expect(read.map((setup) => setup?.value)).toEqual(['AB-12', 'AB-12']);
  });

  // The first two are refused by URL itself. The last is a good URL, but its path can not be
  // decoded, and that error must end in null as well.
  it.each(['', 'team.example', 'corvane://code/%E0'])('ignores what is no address: "%s"', (link) => {
    expect(CustomerProfileImportParser.tryParse(link)).toBeNull();
  });
});
