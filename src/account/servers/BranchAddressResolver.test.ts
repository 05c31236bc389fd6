/*
 * Runs the resolver against a mocked fetch and an in-memory store, to show when a server is asked
 * and what is remembered of its answer. The store and the mock are renewed before each test, while
 * the client is shared by all of them. A second resolver on the same store plays the next start of
 * the app.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { plainClient } from '../../network/plainClient.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BranchAddressResolver } from './BranchAddressResolver.ts';

let store: SharedPrefsStorageService;
const fetch = vi.fn<typeof globalThis.fetch>();
const http = plainClient();
Object.assign(http.defaults, { adapter: 'fetch', env: { fetch } });
const branch = (panel_code: string) => Response.json({ data: { panel_code } });

beforeEach(async () => {
  store = await memoryPrefs();
  fetch.mockReset();
});

const stored = () => JSON.parse(store.getStringValue('branch_for_address') ?? '{}');

describe('BranchAddressResolver', () => {
  it('asks a server once, however its address is written, and remembers across starts', async () => {
    fetch.mockResolvedValueOnce(branch(' north '));
    const resolver = new BranchAddressResolver(http, store);
    // Both calls begin before an answer is there. Each address comes down to harbour.example:8443,
    // so the second call joins the request of the first.
    const both = [
      resolver.codeFor(' HTTPS://Harbour.example:8443/login '),
      resolver.codeFor('harbour.example:8443'),
    ];
    expect(await Promise.all(both)).toEqual(['north', 'north']);
    // This resolver has nothing in memory and can only know the code from the store.
    expect(await new BranchAddressResolver(http, store).codeFor('harbour.example:8443')).toBe('north');
    expect(fetch).toHaveBeenCalledTimes(1);
    expect(fetch.mock.calls[0]?.[0]).toHaveProperty(
      'url',
      'https://harbour.example:8443/api/customer/v1/branch',
    );
  });

  it.each([
    ['answers without a code', () => branch(' ')],
    ['knows no branches', () => Response.json({ ok: false }, { status: 404 })],
  ])('remembers a server that %s', async (_what, answer) => {
    // An empty code is stored in both cases. It reads as null but is not undefined, so the second
    // call asks nobody.
    fetch.mockResolvedValueOnce(answer());
    const resolver = new BranchAddressResolver(http, store);
    expect(await resolver.codeFor('harbour.example')).toBeNull();
    expect(await resolver.codeFor('harbour.example')).toBeNull();
    expect(fetch).toHaveBeenCalledTimes(1);
    expect(stored()).toEqual({ 'harbour.example': '' });
  });

  it('keeps what it knows when a server can not be asked, and asks it again later', async () => {
    // The number is no code: it is dropped on reading, and so is missing from the text that is
    // written at the end.
    await store.setStringValue('branch_for_address', '{"harbour.example":"north","odd":1}');
    const resolver = new BranchAddressResolver(http, store);
    fetch.mockRejectedValueOnce(new TypeError('Failed to fetch'));
    // Warming asks although the code is known. The failure returns before the map is touched, so
    // 'north' still holds.
    resolver.warm('harbour.example');
    await vi.waitFor(() => expect(fetch).toHaveBeenCalledTimes(1));
    expect(await resolver.codeFor('harbour.example')).toBe('north');

    // The page comes with status 200 and still may not count as an answer: remembered as an empty
    // code, it would keep the next call from asking.
    for (const answer of [Response.json({}, { status: 503 }), new Response('<html>')]) {
      fetch.mockResolvedValueOnce(answer);
      expect(await resolver.codeFor('new.example')).toBeNull();
    }
    fetch.mockResolvedValueOnce(branch('south'));
    expect(await resolver.codeFor('new.example')).toBe('south');
    expect(stored()).toEqual({ 'harbour.example': 'north', 'new.example': 'south' });
  });

  it('asks nobody about an empty address', async () => {
    const resolver = new BranchAddressResolver(http, store);
    resolver.warm(' ');
    expect(await resolver.codeFor('https://')).toBeNull();
    expect(fetch).not.toHaveBeenCalled();
  });
});
