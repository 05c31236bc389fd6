/*
 * Runs the repository, the update client and the real axios client together, with the network
 * replaced at the adapter. A test sets the answer, asks the repository, and looks at the result or
 * at the recorded requests. That covers the address and session header that go out, the sentence
 * that a failure ends in, and the download links that are left for each kind of signer.
 */
import axios from 'axios';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { makeUpdateDio } from '../../account/requests/updateDio.ts';
import { signedInPrefs, trustServer } from '../../account/signedInPrefs.fixture.ts';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import { buildSettings } from '../../network/buildSettings.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AppSourcesEntity } from './AppSourcesEntity.ts';
import { InstalledSigner } from './InstalledSigner.ts';
import { appServiceBaseUrl, UpdateClient } from './UpdateClient.ts';
import { UpdateRepository } from './UpdateRepository.ts';

const version = { platform: 'android', version: '1.6.0', force_update: true };

let store: SharedPrefsStorageService;
/**
 * Read by the adapter when a request is made, so a test must set it before it asks.
 */
let answer: FakeAnswer;
let sentTo: string[];
let updates: UpdateRepository;

beforeEach(async () => {
  store = await signedInPrefs();
  sentTo = [];
  const client = makeUpdateDio(store);
  // Replacing the adapter alone leaves the building of address, parameters and headers to the
  // client, and getUri shows what came of it.
  client.defaults.adapter = answering((request) => {
    sentTo.push(`${request.method} ${axios.getUri(request)} ${request.headers.get('Authorization')}`);
    return answer;
  });
  updates = new UpdateRepository(new UpdateClient(client, store));
});

it('asks the server that is trusted now, and names the signer', async () => {
  answer = { data: { result: version } };
  expect(await updates.checkVersion('p')).toMatchObject({
    ok: true,
    value: { forceUpdate: true, message: '' },
  });
  // The trust moves while client and repository stay the same, so the second address proves that
  // the base is not fixed when they are made.
  await trustServer(store, 'airport');
  // Holds for one read. The check before it went without digests, which is why the first address
  // has no signer parameter.
  vi.spyOn(InstalledSigner, 'read').mockResolvedValueOnce(new InstalledSigner('direct', ['ab']));
  await updates.checkVersion('p');
  // The path names the platform of this app, web, although the answer speaks of android.
  const path = '/api/customer/project/p/web/check_version';
  expect(sentTo).toEqual([
    `post https://harbour.example${path} Bearer cvses_ada`,
    `post https://airport.example${path}?signer=ab Bearer cvses_ada`,
  ]);
  // Here the payload lies under data and above it lay under result; both are found, and the
  // message beside it ends up in the value.
  answer = { data: { data: { platform: 'android', maintenance: true }, message: 'Back at noon' } };
  expect(await updates.checkMaintenance('p')).toMatchObject({
    value: { maintenance: true, message: 'Back at noon' },
  });
  expect(appServiceBaseUrl('https://a.example/api/customer/v1/')).toBe('https://a.example/api/customer/');
});

describe('a failure comes with one sentence', () => {
  // A sentence from the server wins where one is found, but the nested 'deep' is not taken for
  // one. A missing or misshapen field is no axios error, so its sentence begins with Unexpected.
  it.each([
    [{ data: { data: { success: false, message: 'Not today' } } }, 'Not today'],
    [{ data: { success: true, message: 'Empty' } }, 'Empty'],
    [{ data: { success: true } }, 'Unknown error'],
    [{ data: { success: false, error: { error_description: 'Closed' } } }, 'Closed'],
    [{ status: 404, data: { message: 'No such project' } }, 'No such project'],
    [{ status: 404, data: '<h1>Not here</h1>' }, /^Something else answered/],
    [{ status: 404, data: { error: { message: 'deep' }, status: 4 } }, 'Unknown error'],
    [{ fails: 'ERR_CANCELED' }, 'No answer'],
    [{ data: { data: { ...version, force_update: undefined } } }, /^Unexpected: .*force_update/],
    [{ data: { success: 'yes', data: version } }, /^Unexpected: .*success/],
    [{ data: null }, /^Unexpected: /],
  ])('%o', async (given, message) => {
    answer = given;
    // A plain string given to stringMatching may be found anywhere in the message; the patterns
    // with ^ also fix its beginning.
    expect(await updates.checkVersion('p')).toEqual({
      ok: false,
      failure: { kind: 'ServerFailure', message: expect.stringMatching(message) },
    });
  });
});

describe('the download sources', () => {
  // The capital letter in the platform shows that the word is brought to lower case.
  const sources = { platform: 'Android', official: '', direct: 'https://a.example/app.apk' };
  const { directSigningDigest, storePageUrl } = buildSettings;

  it('lead to no script', async () => {
    // The space in front shows that trimming an address does not get it past the check.
    answer = { data: { body: { ...sources, official: ' javascript:steal()', direct: 'data:text/html,x' } } };
    expect(await updates.getAppSources('p')).toMatchObject({ value: { official: '', direct: '' } });
  });

  it.each([
    ['direct', { official: '', direct: sources.direct, signerNote: '' }, true],
    ['play', { official: storePageUrl, direct: '', signerNote: '' }, true],
    ['unknown', { official: '', direct: '', signerNote: `${directSigningDigest.slice(0, 16)}…` }, false],
    ['notAndroid', { official: '', direct: sources.direct, signerNote: '' }, true],
  ] as const)('for a signer of the kind "%s"', async (kind, expected, valid) => {
    // The digest is the same in each row, so the differences come from the kind alone.
    vi.spyOn(InstalledSigner, 'read').mockResolvedValueOnce(new InstalledSigner(kind, [directSigningDigest]));
    answer = { data: { body: sources } };
    const result = await updates.getAppSources('p');
    if (!result.ok) throw new Error(result.failure.message);
    expect(result.value).toEqual({ ...expected, platform: 'android', message: '' });
    expect(AppSourcesEntity.hasValidSources(result.value)).toBe(valid);
    // The value is otherwise unchanged: for an unknown platform even an existing link is no direct
    // source.
    expect(AppSourcesEntity.hasDirect({ ...result.value, platform: 'unknown' })).toBe(false);
  });
});
