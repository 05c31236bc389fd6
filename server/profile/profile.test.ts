/*
 * Runs the app's profile and picture code against a practice server, and checks what the app
 * reports as well as what the server keeps. Each test starts a server of its own, so names,
 * pictures and disturbances don't carry over. One store serves the whole file: signing in writes a
 * session into it, and the service acts for whoever signed in last. Lost requests and lost answers
 * are staged with `disturb` just before the call they should hit.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { PersonPictureStore } from '../../src/account/pictures/PersonPictureStore.ts';
import { CustomerProfileService } from '../../src/account/profile/CustomerProfileService.ts';
import { signedInPrefs } from '../../src/account/signedInPrefs.fixture.ts';
import { Connectivity } from '../../src/network/Connectivity.ts';
import { getIt } from '../../src/services.ts';
import '../../src/host/files/imagesInTest.fixture.ts';
import { SharedPrefsStorageService } from '../../src/storage/SharedPrefsStorageService.ts';
import { AppInTest } from '../account/AppInTest.fixture.ts';
import { personCalled } from '../organisation/people.ts';
import type { Person } from '../organisation/records.ts';
import { PracticeServer } from '../PracticeServer.ts';

let server: PracticeServer;
let store: SharedPrefsStorageService;
let service: CustomerProfileService;
let amara: Person;

/** The app's own client, on the device of whoever signs in. */
async function signIn(handle: string): Promise<void> {
  const app = new AppInTest(server);
  await app.signIn(handle);
  // The service keeps this same store, so it needs no rebuilding when somebody else signs in.
  await app.handOverTo(store);
}

beforeAll(async () => {
  store = await signedInPrefs();
  // The very store that the service is handed, so that both ways to it lead to one session.
  await getIt.builtNow(SharedPrefsStorageService, async () => store);
});
beforeEach(async () => {
  vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
  // Port 0 lets the system pick a free one.
  server = await PracticeServer.start({ port: 0, voice: false });
  await signIn('amara');
  service = new CustomerProfileService(store);
  // Looked up anew for each test, because the record belongs to the server just started. Changes
  // to it take effect there at once.
  amara = personCalled(server.organisation, 'amara');
});
afterEach(() => server.stop());
afterAll(() => getIt.clear());

/**
 * Plain text without a type, which is why the pictures read back further down have '' for theirs.
 */
const jpeg = (text: string) => new Blob([text]);
const checkProfiles = () => {
  for (const branch of server.organisation.branches) branch.checksProfiles = true;
};
const saved = { saved: true, waiting: false, refused: false, offline: false, unsure: false };

it('takes a new name and new words, at once or after a manager has read them', async () => {
  expect(await service.setDisplayName(' Amara O. ')).toEqual({ ...saved, displayName: 'Amara O.' });
  expect(await service.setBio('On call')).toEqual(saved);
  checkProfiles();
  // While a name waits, the answer still carries the one that colleagues see.
  expect(await service.setDisplayName('Boss')).toEqual({ ...saved, waiting: true, displayName: 'Amara O.' });
  expect(await service.setBio('The boss')).toEqual({ ...saved, waiting: true });
  expect(await service.wholeProfile()).toMatchObject({ bio: 'On call', bioWaitingText: 'The boss' });

  // Whatever isn't named is allowed, so the empty object further down gives both rights back.
  amara.permissions = { own_name: false, own_bio: false };
  const refused = { saved: false, waiting: false, refused: true, offline: false, unsure: false };
  expect(await service.setDisplayName('Amara')).toEqual({ ...refused, displayName: '' });
  expect(await service.setBio('')).toEqual(refused);
  amara.permissions = {};
  // Here the name is taken and only the answer is lost, and the service still reports it as saved.
  // With two requests dropped, it can't tell and says unsure.
  server.disturb('/profile/name', { answers: 0 });
  expect(await service.setDisplayName('Amara O.')).toMatchObject({ saved: true, displayName: 'Amara O.' });
  server.disturb('/profile/name', { drop: true, times: 2 });
  expect(await service.setDisplayName('Amara')).toMatchObject({ saved: false, unsure: true });
  expect(await service.setDisplayName('  ')).toMatchObject({ saved: false, offline: false });
});

it('keeps photographs, up to its limit, and shows the chosen one', async () => {
  const upload = () => service.uploadAvatarForOutcome(jpeg('photograph'), null);
  expect(await upload()).toMatchObject({ sent: true, pending: false });
  checkProfiles();
  expect(await upload()).toMatchObject({
    sent: true,
    pending: true,
    message: 'A manager looks at your picture first.',
  });
  // Picture 2 still waits for a manager, so it can't be chosen yet.
  expect(await service.usePicture(2)).toBe(false);
  // Two are kept already; these three fill the five places, and the next one finds the gallery
  // full.
  for (let each = 0; each < 3; each++) await upload();
  expect(await upload()).toMatchObject({
    sent: false,
    galleryFull: true,
    refused: false,
    message: 'You can keep 5 pictures. Remove one first.',
  });
  // This also makes room again, so that the refusal below comes from the missing right and not
  // from a full gallery.
  expect(await service.deletePicture(5)).toBe(true);
  expect((await service.wholeProfile())?.pictures).toEqual([
    { id: 1, state: 'approved', showing: true },
    ...[2, 3, 4].map((id) => ({ id, state: 'pending', showing: false })),
  ]);
  amara.permissions = { own_photo: false };
  expect(await upload()).toMatchObject({ sent: false, refused: true });
  // The right is still missing here, yet an empty file doesn't count as refused.
  expect(await service.uploadAvatarForOutcome(new Blob(), null)).toMatchObject({
    sent: false,
    refused: false,
  });
});

it('finds a photograph that was taken while its answer got lost', async () => {
  // The profile from before the upload gives the service something to compare with when no answer
  // comes.
  const before = await service.wholeProfile();
  const upload = () => service.uploadAvatarForOutcome(jpeg('photograph'), before);
  server.disturb('/profile/avatar', { answers: 0 });
  expect(await upload()).toMatchObject({ sent: true, unsure: false });
  server.disturb('/profile/avatar', { answers: 0 });
  // Now the look into the profile fails as well, so the service can't know whether the photograph
  // arrived.
  server.disturb('/profile/pictures', { drop: true });
  expect(await upload()).toMatchObject({ sent: false, unsure: true });
});

it('looks into the profile where both answers to a change of it got lost', async () => {
  const lost = { answers: 0, times: 2 } as const;
  // Both requests are dropped before they change anything, so the profile still lacks the preset
  // and the outcome is false. With both answers lost instead, the preset is there and the outcome
  // is true.
  server.disturb('/profile/avatar/preset', { drop: true, times: 2 });
  expect(await service.setAvatarPreset('dusk')).toBe(false);
  server.disturb('/profile/avatar/preset', lost);
  expect(await service.setAvatarPreset('dusk')).toBe(true);
  server.disturb('/profile/avatar/privacy', lost);
  server.disturb('/profile/pictures', { drop: true });
  // Null stands for not knowing: the answers are lost, and so is the look that would have settled
  // it.
  expect(await service.setPrivacy('none')).toBeNull();
});

it('shows pictures to whom their owner likes', async () => {
  const see = async (address: Promise<string | null>) => {
    // No address is read as an empty one. A picture is cut down to its type and first ten
    // characters; any other result is passed on as it is.
    const picture = await new PersonPictureStore().read((await address) ?? '');
    return picture instanceof Blob ? [picture.type, (await picture.text()).slice(0, 10)] : picture;
  };
  await service.setAvatarPreset('dusk');
  expect(await see(service.avatarUrl(amara.id))).toEqual(['image/svg+xml', '<svg xmlns']);
  // No branch checks profiles in this test, so the photograph is approved at once and takes the
  // place of the preset.
  await service.uploadAvatarForOutcome(jpeg('photograph'), null);
  expect(await see(service.myPictureUrl(1))).toEqual(['', 'photograph']);

  await signIn('mei');
  // Mei is in another team but in the same branch, which is enough under the privacy that
  // newPerson gives.
  expect(await service.theirPictures(amara.id)).toEqual([1]);
  expect(await see(service.theirPictureUrl(amara.id, 1))).toEqual(['', 'photograph']);
  expect(await see(service.avatarUrl(amara.id))).toEqual(['', 'photograph']);

  await signIn('amara');
  expect(await service.setPrivacy('team')).toBe(true);
  // Not one of the known words. It is turned down and `team` stays in force, as the next two
  // people show: Mei is a medic and sees nothing, Jonas shares the Valley team with Amara.
  expect(await service.setPrivacy('friends')).toBe(false);
  await signIn('mei');
  expect(await service.theirPictures(amara.id)).toEqual([]);
  expect(await see(service.avatarUrl(amara.id))).toBe('none');
  await signIn('jonas');
  expect(await see(service.avatarUrl(amara.id))).toEqual(['', 'photograph']);
});

it('keeps the wishes about calls, and the record of the account', async () => {
  expect(await service.setChoice('whisper', false)).toBe(true);
  expect(await service.setChoice('calls_on_channel', false)).toBe(true);
  expect(amara.profile).toMatchObject({ acceptsWhisper: false, acceptsCallsOnChannel: false });

  const at = '2030-05-01T12:00:00Z';
  // Written straight into the server's record. The time goes out as text, and the app hands it
  // back as a Date.
  amara.profile.history = [{ id: 4, kind: 'rank', said: 'Rank 9', why: '', by: 'Priya', severity: '', at }];
  expect(await service.myRecord()).toEqual([
    { id: 4, kind: 'rank', said: 'Rank 9', why: '', by: 'Priya', severity: '', at: new Date(at) },
  ]);
});

it('asks nobody without a session, and tells nobody but the trusted server', async () => {
  // The session is still there, but without this mark the service reports itself offline. With the
  // mark back and the token gone, it fails without being offline.
  await store.setBoolValue('active_bootstrap_trusted', false);
  expect(await service.setBio('On call')).toMatchObject({ saved: false, offline: true });
  expect(await service.avatarUrl(amara.id)).toBeNull();
  await store.setBoolValue('active_bootstrap_trusted', true);
  await store.removeSecureKey('api_token');
  expect(await service.setBio('On call')).toMatchObject({ saved: false, offline: false });
  expect(await service.wholeProfile()).toBeNull();
  // Counted on the server's side: neither attempt to set the words was sent at all.
  expect(server.requestsTo('/profile/bio')).toEqual([]);
});
