/*
 * Runs the profile service against a faked axios adapter, with the real request code in between.
 * Most cases are about answers that get lost: the service sends a change a second time, then looks
 * up what the server holds, and reports it as unsure only if that settles nothing. Each test
 * installs its own answers through `answer`, which replaces the adapter for all of axios.
 */
import axios from 'axios';
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { CustomerAuthRemoteDataSource } from '../session/CustomerAuthRemoteDataSource.ts';
import { refusal } from '../session/FakeCustomerServer.fixture.ts';
import { signedInPrefs } from '../signedInPrefs.fixture.ts';
import { CustomerProfileService } from './CustomerProfileService.ts';
import { MyAccount } from './MyAccount.ts';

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

const answer = (make: Parameters<typeof answering>[0]) => {
  axios.defaults.adapter = answering(make);
};

it('gives nobody the profile of whoever was in when it was asked for', async () => {
  answer(async () => {
    // The account changes while the answer is still under way, so the privacy in it must be
    // neither returned nor stored.
    await CustomerAccountScope.setActiveAccountForServer(store, 'ben', 'harbour');
    return { data: { data: { privacy: 'none' } } };
  });
  expect(await service.wholeProfile()).toBeNull();
  expect(store.hasKey('avatar_privacy')).toBe(false);
});

it.each([
  ['Ada L.', true],
  [true, true],
  ['', false],
  [false, false],
])('a new name that the server answers with waiting %j', async (waiting, isWaiting) => {
  // The server's 'Ada' is the name still in force, so it wins over the 'Ada L.' that was sent.
  answer(() => ({ data: { data: { display_name: 'Ada', waiting } } }));
  expect(await service.setDisplayName('Ada L.')).toMatchObject({ waiting: isWaiting, displayName: 'Ada' });
});

it('a change whose answer got lost twice is looked up', async () => {
  const { standing } = MyAccount.instance;
  // The standing is shared by the whole module, so the name is emptied again for the tests that
  // follow.
  onTestFinished(() => standing.next({ ...standing.value, displayName: '' }));
  const listChannels = async () => standing.next({ ...standing.value, displayName: 'Ada L.' });
  // Made from the prototype, it skips the constructor, and only the call that the name lookup
  // makes is replaced.
  getIt.lazySingleton(CustomerAuthRemoteDataSource, () =>
    Object.assign(Object.create(CustomerAuthRemoteDataSource.prototype), { listChannels }),
  );
  // Both tries of a change time out, but the profile can still be read. Its waiting text 'Gate
  // two' confirms the first bio and leaves 'Gate six' unsure.
  answer(({ url }) =>
    url === '/profile/pictures'
      ? { data: { data: { bio: { waiting_text: 'Gate two' } } } }
      : { fails: 'ETIMEDOUT' },
  );
  expect(await service.setDisplayName('Ada L.')).toMatchObject({ saved: true, displayName: 'Ada L.' });
  expect(await service.setDisplayName('Ada M.')).toMatchObject({ saved: false, unsure: true });
  expect(await service.setBio('Gate two')).toMatchObject({ saved: true, waiting: true });
  expect(await service.setBio('Gate six')).toMatchObject({ saved: false, unsure: true });
});

it.each<[string, FakeAnswer]>([
  ['never leaves the device', { fails: 'ERR_NETWORK' }],
  ['is one too many', { status: 429 }],
])(
  'says of no change that it was not made when its answer got lost and a second try %s',
  async (_, second) => {
    const network = vi.spyOn(Connectivity, 'current');
    onTestFinished(() => network.mockRestore());
    // Sets up one change at a time: the count of requests starts at zero and the network is back,
    // until the first request takes it away.
    const lostOnce = () => {
      let asked = 0;
      network.mockReturnValue('wifi');
      answer(() => {
        network.mockReturnValue('none');
        return ++asked === 1 ? { fails: 'ERR_NETWORK' } : second;
      });
    };
    lostOnce();
    expect(await service.setDisplayName('Ada Moss')).toMatchObject({ unsure: true, offline: false });
    lostOnce();
    // The profile lookup fails like the second try, so nothing settles the first one and the
    // result is null rather than false.
    expect(await service.setPrivacy('team')).toBeNull();
  },
);

it('a picture whose deletion is refused is deleted where the first answer got lost', async () => {
  let pictures = [{ id: 7 }, { id: 8 }];
  let asked = 0;
  answer(({ url }) => {
    if (url === '/profile/pictures') return { data: { data: { pictures } } };
    // The picture is gone before the first answer gets lost, so the second try is refused although
    // the deletion worked. The profile then lists only 8, which makes deleting 7 true. Deleting 8
    // is refused at once and 8 is still listed, hence false.
    pictures = [{ id: 8 }];
    return ++asked === 1 ? { fails: 'ETIMEDOUT' } : refusal(422, 'picture_not_found');
  });
  expect([await service.deletePicture(7), await service.deletePicture(8)]).toEqual([true, false]);
});

it("takes a gateway's no neither for the server's nor for a colleague without pictures", async () => {
  const refused = async () => [
    (await service.setDisplayName('Ada L.')).refused,
    (await service.setBio('Gate two')).refused,
    (await service.uploadAvatarForOutcome(new Blob(['a picture']), null)).refused,
    await service.setChoice('whisper', true),
    await service.theirPictures(7),
  ];
  // A bare 403 without an error code of the server's decides nothing: no change counts as refused,
  // and the last two give null.
  answer(() => ({ status: 403, data: { message: 'Forbidden' } }));
  expect(await refused()).toEqual([false, false, false, null, null]);
  // Another name would not get through either.
  expect(await service.setDisplayName('Ada L.')).toMatchObject({ offline: true });
  // The same status with the server's own code is a decision, so the choice gives false and the
  // colleague's pictures an empty list.
  answer(() => refusal(403, 'profile_change_denied'));
  expect(await refused()).toEqual([true, true, true, false, []]);
});
