/*
 * Checks how the organisation's feature flags decide which stored hotkeys are in force. A device
 * logs in to a fake server and stores both keys; each later step serves a new config, refreshes
 * the policy and reads the codes back. Spies on the two host channels show what the phone is told.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { serverConfig } from '../account/contract/serverConfig.fixture.ts';
import { FakeCustomerServer } from '../account/session/FakeCustomerServer.fixture.ts';
import { newDevice } from '../account/session/newDevice.fixture.ts';
import { hardwareKeysChannel } from '../host/channels/hardwareKeysChannel.ts';
import { volumeKeysControlChannel } from '../host/channels/volumeKeysControlChannel.ts';
import { sosKey, talkKey } from './chosenKeys.ts';
import { followTheKeyPolicy } from './followTheKeyPolicy.ts';

const [volumeUp, volumeDown] = [24, 25];

it('takes away the talk key alone, and only while the organisation says that it wants none', async () => {
  onTestFinished(() => void vi.restoreAllMocks());
  const intercept = vi.spyOn(volumeKeysControlChannel, 'setInterceptVolumeKeys');
  const remember = vi.spyOn(hardwareKeysChannel, 'rememberHotkeys');
  const server = new FakeCustomerServer();
  const { repository, store } = await newDevice();
  const where = { panelCode: 'DOCK', connectionCode: 'harbour.example/DOCK' };
  await repository.login({ loginIdentifier: 'ada', password: 'right', ...where });
  // Talk and SOS get different volume keys, so the interception flags show which of the two was
  // taken away.
  for (const [key, code] of [['hotkey', volumeDown] as const, ['sos_hotkey', volumeUp] as const]) {
    await store.setBoolValue(`${key}_enabled`, true);
    await store.setIntValue(`${key}_code`, code);
  }
  const following = followTheKeyPolicy(store);
  const changed = vi.fn();
  following.add(talkKey.changes.subscribe(changed));
  onTestFinished(() => following.unsubscribe());

  const inForceWith = async (flags: Record<string, boolean>) => {
    const data = serverConfig({ feature_flags: { sos: true, ...flags } });
    server.instead = ({ path }) => (path === '/config' ? { data: { ok: true, data } } : undefined);
    await repository.refreshCustomerPolicy();
    return [talkKey.codeInForce(store), sosKey.codeInForce(store)];
  };
  // A flag that the config leaves out takes nothing away.
  expect(await inForceWith({})).toEqual([volumeDown, volumeUp]);
  expect(changed).not.toHaveBeenCalled();
  // Both flags are false, yet only the talk key goes: SOS keeps its code 24.
  expect(await inForceWith({ ptt_hotkeys: false, sos_hotkeys: false })).toEqual([null, volumeUp]);
  expect(changed).toHaveBeenCalledOnce();
  await vi.waitFor(() =>
    expect(remember.mock.lastCall).toMatchObject([{ pttHotkeyEnabled: false, sosHotkeyEnabled: true }]),
  );
  // Volume up is still the SOS key and stays intercepted; volume down is no key in force now.
  expect(intercept.mock.lastCall).toMatchObject([{ volumeUp: true, volumeDown: false }]);
  // Nothing was stored again in between: the person's choice outlives the ban and counts once it
  // is lifted.
  expect(await inForceWith({ ptt_hotkeys: true })).toEqual([volumeDown, volumeUp]);
});
