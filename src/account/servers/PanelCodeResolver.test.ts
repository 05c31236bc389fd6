/*
 * Drives the resolver through a real axios client whose `fetch` is replaced, so that URL building
 * and error handling run as in the app while nothing reaches a network. A good answer, each kind
 * of failure and an empty code are tried in turn.
 */
import { expect, it, vi } from 'vitest';
import { plainClient } from '../../network/plainClient.ts';
import { PanelCodeResolver } from './PanelCodeResolver.ts';

function resolverOver(answer: () => Response) {
  const fetch = vi.fn<typeof globalThis.fetch>(async () => answer());
  const http = plainClient();
  Object.assign(http.defaults, { adapter: 'fetch', env: { fetch } });
  return { fetch, resolver: new PanelCodeResolver(http, 'maker.example') };
}

it('asks the maker for the server behind a code', async () => {
  const { fetch, resolver } = resolverOver(() =>
    Response.json({ data: { customer_domain: ' harbour.example ' } }),
  );
  expect(await resolver.resolve(' North/7 ')).toEqual({ customerDomain: 'harbour.example' });
  // The code is trimmed first and encoded after, so the slash in "North/7" becomes %2F and stays
  // within one path segment.
  expect(fetch.mock.calls[0]?.[0]).toHaveProperty('url', 'https://maker.example/api/v1/resolve/North%2F7');
});

// A 404 alone doesn't prove that a code is unknown: with a web page as its body it must count as a
// failed lookup.
it.each([
  ['panel_code_not_found', 'an unknown code', () => Response.json({}, { status: 404 })],
  ['panel_code_not_found', 'no domain', () => Response.json({ data: { customer_domain: ' ' } })],
  ['panel_code_not_found', 'nothing', () => new Response('')],
  ['panel_code_lookup_unavailable', 'the page of a network', () => new Response('<html>')],
  ['panel_code_lookup_unavailable', 'that of a firewall', () => new Response('<html>', { status: 404 })],
  ['panel_code_lookup_unavailable', 'trouble', () => Response.json({}, { status: 500 })],
  [
    'panel_code_lookup_unavailable',
    'silence',
    () => {
      // Browsers reject with such a TypeError when no answer comes; axios turns it into an error
      // of its own without a response.
      throw new TypeError('Failed to fetch');
    },
  ],
])('says %s when the maker answers with %s', async (code, _what, answer) => {
  await expect(resolverOver(answer).resolver.resolve('north')).rejects.toMatchObject({ code });
});

it('asks nobody about an empty code', async () => {
  const { fetch, resolver } = resolverOver(() => Response.json({}));
  await expect(resolver.resolve('  ')).rejects.toMatchObject({ code: 'panel_code_required' });
  expect(fetch).not.toHaveBeenCalled();
});
