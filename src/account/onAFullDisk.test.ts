import { expect, it } from 'vitest';
import { openBackends } from '../storage/browserBackends.ts';
import { DiskInTest } from '../storage/DiskInTest.fixture.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { FakeCustomerServer } from './session/FakeCustomerServer.fixture.ts';
import { newDevice } from './session/newDevice.fixture.ts';

it('keeps nobody in or out: they sign out, others sign in, and accounts are switched', async () => {
  const disk = new DiskInTest();
  new FakeCustomerServer();
  const { repository, store } = await newDevice({}, await openBackends('accounts'));
  const signsIn = (loginIdentifier: string) =>
    repository.login({
      loginIdentifier,
      password: 'right',
      panelCode: 'DOCK',
      connectionCode: 'harbour.example/DOCK',
    });
  const isIn = async () => [
    store.getStringValue('display_name'),
    await store.getSecureStringValue('api_token'),
  ];
  await signsIn('ada');
  disk.isFull = true;

  await repository.logoutAccount('harbour:ada');
  await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
  expect(await isIn()).toEqual([null, null]);
  await signsIn('ben');
  expect(await isIn()).toEqual(['BEN', 'cvses_ben_2']);
  await signsIn('ada');
  await repository.switchAccount('harbour:ben');
  expect(await isIn()).toEqual(['BEN', 'cvses_ben_2']);
});
