import { expect, it, onTestFinished } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { OneVoicePath } from '../calls/OneVoicePath.ts';
import { onTheValleyChannel } from '../calls/onTheValleyChannel.fixture.ts';
import { activeChannel } from '../channel/activeChannel.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { refuse } from '../channel/session/Admission.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { talk } from './start.ts';

it.each([
  ['stays, to go on in another channel', 'live', 'customer_channel_denied', true, 'harbour'],
  ['leaves where there is no other one', 'live', 'customer_channel_denied', false, ''],
  ['leaves where no other one would take them', 'live', 'customer_account_disabled', true, ''],
  ['leaves where they need no help', 'none', 'customer_channel_denied', true, ''],
] as const)(
  'whoever is refused their channel for good %s',
  async (_what, kind, code, isThereAnother, left) => {
    const store = await memoryPrefs();
    await store.setStringValue('room_name', 'harbour');
    const { ownSos } = aQuietChannel(store);
    const session = { ...noSocketRepository };
    getIt.lazySingleton(SocketRepository, () => session as never);
    OneVoicePath.instance.hooks = { ...onTheValleyChannel, goOnElsewhere: () => isThereAnother };
    onTestFinished(() => {
      OneVoicePath.instance.hooks = null;
      getIt.clear();
    });
    talk.atStart?.refusedChannel?.({ store } as never);
    ownSos.next({ kind });
    try {
      refuse(code);
    } catch (refusal) {
      session.onRejoinRefused?.(refusal as never);
    }
    expect(activeChannel(store)).toBe(left);
  },
);
