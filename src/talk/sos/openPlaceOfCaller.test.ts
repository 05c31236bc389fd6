/*
 * Checks that the place shown for a caller goes on following that person when their SOS comes back
 * under another socket id, and that several calls are put into words without repeating anybody.
 * One shared subject plays the SOS list, so a test can change who calls while the mocked page is
 * open. The names learned on the way live in a shared directory, which is emptied after each test.
 */
import { BehaviorSubject, type Observable } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { MapBloc } from '../../channel/bloc/MapBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { Participant } from '../../channel/records/Participant.ts';
import { SosModel } from '../../channel/records/SosModel.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { openPlace } from '../../places/page/openPlace.tsx';
import type { ShownPlace } from '../../places/page/PlaceScreen.tsx';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import '../../ui/texts/homeTexts.ts';
import { whoNeedsHelp } from '../../messages/whoNeedsHelp.ts';
import { openPlaceOfCaller } from './openPlaceOfCaller.ts';

vi.mock('../../places/page/openPlace.tsx');

const names = DirectoryNames.instance;
const sosCalls = new BehaviorSubject<readonly SosModel[]>([]);

/** A call for help from this connection, `latitude` degrees north. */
function call(name: string, socketId: string, userId: number | null, latitude: number): SosModel {
  const member = Participant.fromJson({ name, socket_id: socketId, user_id: userId });
  // The SOS built below is given no user id. The directory is told of it here instead, under the
  // same socket id.
  if (member) names.metOnTheChannel([member]);
  return (
    SosModel.fromJson({ name, socket_id: socketId, location: { latitude, longitude: 7 } }) ?? expect.fail()
  );
}

beforeEach(async () => {
  const store = await signedInPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  getIt.lazySingleton(SocketBloc, () => Object.assign(Object.create(null), { sosCalls }));
  const locations = new BehaviorSubject([]);
  getIt.lazySingleton(MapBloc, () => Object.assign(Object.create(null), { locations }));
});
afterEach(() => {
  names.clear();
  getIt.clear();
});

it.each<[string, number | null, SosModel['name'], expected: number]>([
  ['by who they are, whatever they are called now', 2, 'Kofi (van)', 50],
  ['by their name where the channel tells no more of them', null, 'Kofi', 50],
])('follows a caller who comes back after a break %s', async (_how, userId, nameNow, expected) => {
  const first = call('Kofi', 'before', userId, 40);
  sosCalls.next([first]);
  let shown: ShownPlace | undefined;
  let face: string | null | undefined;
  vi.mocked(openPlace).mockImplementation(async ({ place, senderAvatarUrl }) => {
    face = senderAvatarUrl;
    // With a user id, a namesake at 60 degrees stands first in the list. A match by name alone
    // would stop there and give 60 instead of 50.
    const others = userId === null ? [] : [call('Kofi', 'of another Kofi', 3, 60)];
    // The return has to happen inside the mock, because openPlaceOfCaller stops following as soon
    // as openPlace resolves.
    sosCalls.next([...others, call(nameNow, 'after', userId, 50)]);
    // Subscribing after the push is early enough: the subject behind the place replays its latest
    // value.
    (place as Observable<ShownPlace>).subscribe((now) => (shown = now));
  });
  await openPlaceOfCaller(first, 'Kofi', { latitude: 40, longitude: 7 });
  expect(shown?.latitude).toBe(expected);
  // For a null user id the expected value is itself null, so no picture is asked for.
  expect(face).toEqual(userId && expect.stringContaining(`/profile/avatar/${userId}?`));
});

it('names each caller once, and says who of them is a guest', () => {
  names.rememberAll([{ id: 4, name: 'Amara', handle: '', role: 'Guest' }]);
  // The list of members leaves out the device that it is shown on.
  const fromHere = { ...call('Amara', 'here', null, 1), userId: 1 };
  // Four calls, but two people: user 1 on three sockets and user 4 on one. Hence one plain name
  // and one marked as a guest.
  const calls = [call('Amara', 'a', 1, 1), call('Amara', 'b', 1, 1), fromHere, call('Amara', 'c', 4, 1)];
  expect(whoNeedsHelp(calls)).toMatch(/^Amara, Amara \(Guest\)/);
});
