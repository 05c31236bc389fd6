import axios from 'axios';
import { afterAll, beforeEach, expect, it } from 'vitest';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { signedInPrefs } from '../signedInPrefs.fixture.ts';
import { CustomerProfileService } from './CustomerProfileService.ts';

const usual = axios.defaults.adapter;
let store: SharedPrefsStorageService;
let service: CustomerProfileService;

beforeEach(async () => {
  store = await signedInPrefs();
  service = new CustomerProfileService(store);
});
afterAll(() => {
  if (usual) axios.defaults.adapter = usual;
});

const answer = (make: () => FakeAnswer | Promise<FakeAnswer>) => {
  axios.defaults.adapter = answering(make);
};

it('gives nobody the profile of whoever was in when it was asked for', async () => {
  answer(async () => {
    await CustomerAccountScope.setActiveAccountForServer(store, 'ben', 'harbour');
    return { data: { data: { privacy: 'none' } } };
  });
  expect(await service.wholeProfile()).toBeNull();
  expect(store.hasKey('avatar_privacy')).toBe(false);
});

it.each([
  ['Ada L.', true],
  ['', false],
  [false, false],
])('a new name that the server answers with waiting %j', async (waiting, isWaiting) => {
  answer(() => ({ data: { data: { display_name: 'Ada', waiting } } }));
  expect(await service.setDisplayName('Ada L.')).toMatchObject({ waiting: isWaiting, displayName: 'Ada' });
});
