/*
 * Checks what the update check asks the maker's host, what it falls back on when no usable answer
 * comes, and when a required update is softened to an offer in a browser. `makersHost` plays the
 * host with a list of answers, and preferences in memory carry what is remembered from one `ask`
 * to the next. The order of calls within a test therefore matters.
 */
import axios from 'axios';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { appVersion } from '../../host/appVersion.ts';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import { buildSettings } from '../../network/buildSettings.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { AppUpdateCheck } from './AppUpdateCheck.ts';

afterEach(() => vi.restoreAllMocks());

function makersHost(...answers: FakeAnswer[]): URL[] {
  const asked: URL[] = [];
  // Replaces the getter rather than the value, so `restoreAllMocks` puts the real adapter back
  // after each test. A later call of `makersHost` takes over from the earlier one.
  vi.spyOn(axios.defaults, 'adapter', 'get').mockReturnValue(
    answering((request) => {
      asked.push(new URL(axios.getUri(request)));
      // Each request uses up one answer; once none is left, the network fails.
      return answers.shift() ?? { fails: 'ERR_NETWORK' };
    }),
  );
  return asked;
}

it('says which build it is, and when the person asked', async () => {
  const asked = makersHost({}, {});
  const check = new AppUpdateCheck(await memoryPrefs());
  await check.ask();
  await check.ask({ fresh: true });

  // For an app version of 1.5.4+66 the query would hold version=1.5.4 and build=66.
  const [version, build] = appVersion.split('+');
  expect(`${asked[0]}`).toBe(
    `https://${buildSettings.makerHost}/api/v1/app/update?platform=web&version=${version}&build=${build}`,
  );
  expect(asked.map((url) => url.searchParams.has('asked'))).toEqual([false, true]);
});

it('keeps to the last answer while nothing or something else answers', async () => {
  // Far above the app's own version, because a remembered update that is no longer newer would be
  // dropped.
  const update = { needed: true, must: true, version: '99.0.0' };
  makersHost(
    { data: JSON.stringify({ data: { update, maintenance: { on: true } } }) },
    { data: '<html>Accept the terms of this network</html>' },
    { status: 502, data: {} },
    { fails: 'ERR_NETWORK' },
    { data: '{"data":{}}' },
    { fails: 'ERR_NETWORK' },
  );
  const check = new AppUpdateCheck(await memoryPrefs());
  const gates = [];
  for (let times = 0; times < 6; times++) gates.push((await check.ask()).gate);
  // Maintenance closes the app only while it is heard. The terms page, the 502 and the lost
  // network then fall back on the remembered update, without maintenance. The empty `data` is a
  // proper answer and clears it, so the last failure finds nothing to require.
  expect(gates).toEqual(['closed', 'mustUpdate', 'mustUpdate', 'mustUpdate', 'open', 'open']);
});

it('requires no version that the web server doesn’t have, with or without a network', async () => {
  // The running page was loaded with index-1. A served page that names the same script means that
  // reloading would bring nothing newer.
  vi.stubGlobal('document', { querySelector: () => ({ getAttribute: () => '/assets/index-1.js' }) });
  onTestFinished(() => void vi.unstubAllGlobals());
  const check = new AppUpdateCheck(await memoryPrefs());
  const data = JSON.stringify({ data: { update: { needed: true, must: true, version: '99.0.0' } } });
  const gateWhere = async (served: () => Response, maker: FakeAnswer = { data }) => {
    vi.stubGlobal('fetch', async () => served());
    makersHost(maker);
    return (await check.ask()).gate;
  };
  const page = (script: string) => () => new Response(`<script type="module" src="/assets/${script}.js">`);
  const noAnswer = () => {
    throw new TypeError('Failed to fetch');
  };
  expect(await gateWhere(page('index-1'))).toBe('offerUpdate');
  // Nobody answers here, so the result rests on what the call before left behind; these four calls
  // can't be reordered freely.
  expect(await gateWhere(noAnswer, { fails: 'ERR_NETWORK' })).toBe('offerUpdate');
  expect(await gateWhere(page('index-2'))).toBe('mustUpdate');
  // A web server that can't be reached doesn't soften what the maker has just said.
  expect(await gateWhere(noAnswer)).toBe('mustUpdate');
});
