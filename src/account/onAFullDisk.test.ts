/*
 * Signs accounts in and out and switches between them while the disk is full or hangs, against a
 * fake server. What counts is what the store answers and what the server is told, not what reaches
 * the disk.
 */
import { expect, it, vi } from 'vitest';
import { openBackends } from '../storage/browserBackends.ts';
import { DiskInTest } from '../storage/DiskInTest.fixture.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { FakeCustomerServer } from './session/FakeCustomerServer.fixture.ts';
import { newDevice } from './session/newDevice.fixture.ts';

async function aDevice() {
  const disk = new DiskInTest();
  const server = new FakeCustomerServer();
  const { repository, store } = await newDevice({}, await openBackends('accounts'));
  const signsIn = (loginIdentifier: string) =>
    repository.login({
      loginIdentifier,
      password: 'right',
      panelCode: 'DOCK',
      connectionCode: 'harbour.example/DOCK',
    });
  return { disk, server, repository, store, signsIn };
}

it('keeps nobody in or out: they sign out, others sign in, and accounts are switched', async () => {
  const { disk, repository, store, signsIn } = await aDevice();
  // The name is a plain value and the token a secure one; reading both shows a sign-in that was
  // only half undone.
  const isIn = async () => [
    store.getStringValue('display_name'),
    await store.getSecureStringValue('api_token'),
  ];
  await signsIn('ada');
  // Ada came in while there was still room; from here on every step meets a full disk.
  disk.isFull = true;

  await repository.logoutAccount('harbour:ada');
  await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
  expect(await isIn()).toEqual([null, null]);
  await signsIn('ben');
  expect(await isIn()).toEqual(['BEN', 'cvses_ben_2']);
  await signsIn('ada');
  await repository.switchAccount('harbour:ben');
  // The same token as before: switching brings back Ben's earlier session and doesn't sign him in
  // anew.
  expect(await isIn()).toEqual(['BEN', 'cvses_ben_2']);
});

it('keeps no sign-out from the server while the disk hangs', async () => {
  const { disk, server, repository, signsIn } = await aDevice();
  await signsIn('ada');
  const goesOn = await disk.hangs('accounts');
  // Not awaited, because the server has to hear of it while the disk still hangs; `goesOn` is
  // called only after that.
  void repository.logoutAccount('harbour:ada');
  const told = [{ body: { session_token: 'cvses_ada_1' } }];
  await vi.waitFor(() => expect(server.to('/auth/logout')).toMatchObject(told), 4_000);
  goesOn();
});
