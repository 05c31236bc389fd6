import { Subscription } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { serverConfig } from '../account/contract/serverConfig.fixture.ts';
import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { volumeKeysControlChannel } from '../host/channels/volumeKeysControlChannel.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { keys } from './start.ts';
import { startTheKeys } from './startTheKeys.ts';

it("ends a talk by the phone's notice with the shell, and lets it begin no other", async () => {
  const store = await memoryPrefs();
  const channel = aQuietChannel(store);
  const [begins, ends] = [vi.spyOn(channel, 'startRecord'), vi.spyOn(channel, 'stopRecord')];
  const bridge = vi.spyOn(PttSessionServiceController.instance, 'initializeActionBridge').mockResolvedValue();
  const running = new Subscription();
  await keys.atStart?.pttService?.({ store, running, attempt: vi.fn() });
  const press = () => bridge.mock.lastCall?.[0]?.('pttBegin');

  await press();
  running.unsubscribe();
  await press();
  expect(begins).toHaveBeenCalledOnce();
  expect(ends).toHaveBeenCalledOnce();
});

it('tells the phone that the talk key is switched off, also when that comes while the keys start', async () => {
  const store = await memoryPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  const intercept = vi.spyOn(volumeKeysControlChannel, 'setInterceptVolumeKeys');
  const running = new Subscription();
  await startTheKeys({
    store,
    running,
    async attempt(_kind, name, part) {
      if (['firstTalkKey', 'keyPolicy', 'volumeKeys'].includes(name)) await part();
      if (name !== 'volumeKeys') return;
      expect(intercept.mock.lastCall).toMatchObject([{ volumeDown: true }]);
      const config = serverConfig({ feature_flags: { ptt_hotkeys: false } });
      await store.setStringValue('customer_bootstrap_config', JSON.stringify(config));
      CustomerFeaturePolicySnapshot.changes.countUp();
    },
  });
  await vi.waitFor(() => expect(intercept.mock.lastCall).toMatchObject([{ volumeDown: false }]));
  running.unsubscribe();
});
