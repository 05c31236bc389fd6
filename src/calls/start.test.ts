/*
 * Plays a sound setting that changes in another window, and notes which call sounds get stopped.
 * The store lives in memory, and a `Subject` stands for the news from the other window.
 */
import { Subject, Subscription } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { memoryBackends, memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { calls } from './start.ts';

it('falls silent when the sound is switched off in another window', async () => {
  const elsewhere = new Subject<string>();
  const { plain, secure } = memoryBackends();
  const store = await memoryPrefs({ plain: { ...plain, changedElsewhere: elsewhere }, secure });
  const silenced: string[] = [];
  vi.spyOn(AudioPlayerHelper, 'stopCallRingtone').mockImplementation(() => void silenced.push('ringtone'));
  vi.spyOn(AudioPlayerHelper, 'stopCallRingback').mockImplementation(() => void silenced.push('ringback'));
  await calls.atStart?.soundsTurnedOffElsewhere?.({ store, running: new Subscription(), attempt: vi.fn() });

  // The value is stored before its key is announced, so a listener that reads the store finds the
  // new one.
  const change = async (key: PlainKey, isOn: boolean) => {
    await store.setBoolValue(key, isOn);
    elsewhere.next(key);
  };
  await change('sound_incoming_call', true);
  await change('sound_incoming_call', false);
  await change('sound_call_ringback', false);
  expect(silenced).toEqual(['ringtone', 'ringback']);
});
