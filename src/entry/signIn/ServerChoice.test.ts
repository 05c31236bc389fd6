/*
 * Tests how ServerChoice turns typed text into a server and a branch, and which ways in it then
 * offers. The store and the servers come from a new device, while validation, panel codes and
 * branches are simple fakes. The list of validated hosts is shared between the fakes and the
 * tests, and is emptied before each one.
 */
import { BehaviorSubject } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { PanelCodeResolveException } from '../../account/servers/PanelCodeResolver.ts';
import type { ServerConfigState } from '../../account/servers/ServerConfigBloc.ts';
import { FakeCustomerServer } from '../../account/session/FakeCustomerServer.fixture.ts';
import { newDevice } from '../../account/session/newDevice.fixture.ts';
import { ServerChoice } from './ServerChoice.ts';

let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;
let validated: string[];

beforeEach(async () => {
  server = new FakeCustomerServer();
  device = await newDevice();
  validated = [];
});

/** The harbour's server answers for every address. */
function choose() {
  const state = new BehaviorSubject<ServerConfigState>({ kind: 'ServerConfigInitial' });
  return new ServerChoice({
    store: device.store,
    profiles: device.servers,
    config: {
      state,
      // Notes the host and reports success at once, so the length of validated tells how often a
      // server was really checked.
      async validateAndSaveServer(host) {
        validated.push(host);
        state.next({ kind: 'ServerValidatedAndSaved' });
        return device.servers.getActiveServer();
      },
    },
    panelCodes: {
      // 'LOST' is the one code that fails; any other leads to the same domain.
      async resolve(code) {
        if (code === 'LOST') throw new PanelCodeResolveException('panel_code_not_found');
        return { customerDomain: 'north.harbour.example' };
      },
    },
    branches: { codeFor: async (host) => (host === 'dock.example' ? 'DOCK' : null), warm() {} },
  });
}

// A bare code is looked up, while a link is trimmed and split, with its capitals kept: the second
// row gives 'Quay.example' and 'QUAY'. A port stays part of the host, and the branch is found for
// 'dock.example' but not for 'dock.example:8443'.
it.each([
  ['QUAY', 'north.harbour.example', 'QUAY'],
  [' https://Quay.example/join/QUAY ', 'Quay.example', 'QUAY'],
  ['dock.example:8443', 'dock.example:8443', ''],
  ['dock.example', 'dock.example', 'DOCK'],
])('finds the server and the branch behind "%s"', async (typed, host, panelCode) => {
  const choice = choose();
  expect(await choice.choose(typed)).toBeNull();
  expect([validated, choice.server.value?.panelCode]).toEqual([[host], panelCode]);

  // Choosing the same text again must not validate the server a second time.
  await choice.choose(typed);
  expect(validated).toHaveLength(1);
  // A second ServerChoice on the same store knows nothing but what was stored, so an equal address
  // shows that the choice outlives the object.
  const nextTime = choose();
  nextTime.remember();
  expect(nextTime.server.value?.address).toBe(choice.server.value?.address);
});

it('says what is wrong with a panel code', async () => {
  const choice = choose();
  expect(await choice.choose('LOST')).toBe('That panel code was not found. Check it with your manager.');
  // A code that leads nowhere must stop before any validation and leave no server chosen.
  expect([validated, choice.server.value]).toEqual([[], null]);
});

it('offers the ways in that the server has', async () => {
  // Activation codes depend on the branch, and only 'WAYS' has them. The guest door is open on
  // every branch, but full.
  server.instead = ({ path, branch }) => {
    if (path === '/branch-facts') return { data: { data: { activation_codes: branch === 'WAYS' } } };
    if (path === '/auth/guest-access') return { data: { data: { allow_guest: true, place_free: false } } };
    return undefined;
  };
  const choice = choose();
  await choice.choose('harbour.example/WAYS');
  // The ways can arrive after choose() has settled, so the test waits for them.
  await vi.waitFor(() =>
    expect(choice.ways.value).toMatchObject({ activationCodes: true, guestDoor: { placeFree: false } }),
  );
  await choice.choose('dock.example');
  // Nothing is waited for here: the ways of the former server must be gone as soon as the new one
  // is chosen. The fake offers guests everywhere, so null shows a reset and not an answer.
  expect(choice.ways.value).toMatchObject({ activationCodes: false, guestDoor: null });
});
