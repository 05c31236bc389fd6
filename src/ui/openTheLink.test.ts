/*
 * Checks which addresses are handed to the phone, and which reason the caller hears when nothing
 * opens. The host's `call` is replaced, so each row decides what the phone answers.
 */
import { expect, it, vi } from 'vitest';
import { hostLink } from '../host/HostLink.ts';
import { openTheLink } from './openTheLink.ts';

// Vitest lifts this above the imports. It has to come first, as `schemes` takes in `geo:` and
// `market:` while its module loads.
vi.mock('../host/inAndroidHost.ts', () => ({ inAndroidHost: true }));

// In the second column undefined stands for a host that is not available, and null for an address
// that is refused before the phone is asked.
it.each([
  ['https://example.org/a', true, null],
  ['geo:47.0,11.25?q=47.0,11.25', false, 'Nothing on this device opens links.'],
  ['market://details?id=a', undefined, 'That link could not be opened.'],
  ['javascript:alert(1)', null, 'That is not an address this can open.'],
  ['intent://a#Intent;end', null, 'That is not an address this can open.'],
  ['corvane://setup?domain=a', null, 'That is not an address this can open.'],
  ['http://[broken', null, 'That is not an address this can open.'],
])('asks the phone for %s, which answers %s', async (address, answer, reason) => {
  const call = vi
    .spyOn(hostLink, 'call')
    .mockReset()
    .mockResolvedValue(answer === undefined ? { kind: 'notAvailable' } : { kind: 'answered', value: answer });
  const otherwise = vi.fn();
  await openTheLink(address, otherwise);
  expect(call.mock.calls.map((given) => given[2])).toEqual(answer === null ? [] : [{ address }]);
  expect(otherwise.mock.calls).toEqual(reason ? [[reason]] : []);
});
