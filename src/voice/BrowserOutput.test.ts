import { beforeEach, expect, it, vi } from 'vitest';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioRouteController } from './AudioRouteController.ts';
import { noAudioRouteHooks } from './noAudioRouteHooks.fixture.ts';

/** A computer with these outputs, and a browser that can send its sound to each that is there. */
const computer = vi.hoisted(() => {
  let labels: Record<string, string> = {};
  const mediaDevices = Object.assign(new EventTarget(), {
    enumerateDevices: async () =>
      Object.entries(labels).map(([deviceId, label]) => ({ kind: 'audiooutput', deviceId, label })),
  });
  class Audio {
    async setSinkId(deviceId: string): Promise<void> {
      // BrowserOutput asks for the computer's own device with an empty id, so that one is taken
      // without being looked up.
      if (deviceId && !(deviceId in labels)) throw new Error('gone');
    }
  }
  vi.stubGlobal('navigator', { mediaDevices });
  vi.stubGlobal('Audio', Audio);
  return {
    plug(outputs: Record<string, string>): void {
      // The new list must be in place before the event, because whoever hears it asks for the
      // devices again.
      labels = outputs;
      mediaDevices.dispatchEvent(new Event('devicechange'));
    },
  };
});

/**
 * The communications entry is dropped from every listing, so this counts as two outputs. Two are
 * shown as one, since the default already names the only real device.
 */
const usual = { default: 'Default - Speakers', communications: 'Communications - Speakers', s: 'Speakers' };
const withMore = { ...usual, b: 'Kim’s Buds', u: 'USB Headset' };
let store: SharedPrefsStorageService;
let sound: AudioRouteController;

function loadThePage(): void {
  sound = new AudioRouteController();
  sound.start(store, noAudioRouteHooks);
}

const offered = async () =>
  (await sound.availableOutputs()).map((option) => [
    option.route,
    sound.isInUse(option) ? `✓ ${option.label}` : option.label,
  ]);

async function choose(label: string): Promise<void> {
  const option = (await sound.availableOutputs()).find((one) => one.label === label);
  if (option) await sound.choose(option);
}

beforeEach(async () => {
  store = await memoryPrefs();
  loadThePage();
  return () => vi.restoreAllMocks();
});

it('offers what the browser has, and nothing of a phone', async () => {
  // A device without a label is left out, as when the page may not use the microphone yet.
  computer.plug({ default: '' });
  expect(await offered()).toEqual([]);
  computer.plug(usual);
  expect(await offered()).toEqual([['speaker', '✓ Default - Speakers']]);
  computer.plug(withMore);
  expect(await offered()).toEqual([
    ['speaker', '✓ Default - Speakers'],
    ['speaker', 'Speakers'],
    ['bluetooth', 'Kim’s Buds'],
    ['wired', 'USB Headset'],
  ]);
});

it('says the sound is where it went, and comes back from a device that is unplugged', async () => {
  computer.plug(withMore);
  await choose('Kim’s Buds');
  expect([sound.route, await offered()]).toEqual([
    'bluetooth',
    expect.arrayContaining([['bluetooth', '✓ Kim’s Buds']]),
  ]);

  // Skips the default, Speakers and the buds to keep hold of the USB headset, which is then
  // unplugged. Choosing it fails, and the sound stays at the buds.
  const [, , , headset] = await sound.availableOutputs();
  computer.plug({ ...usual, b: 'Kim’s Buds' });
  if (headset) await sound.choose(headset);
  expect(sound.route).toBe('bluetooth');

  computer.plug(usual);
  await vi.waitFor(() => expect(sound.route).toBe('speaker'));
  expect(await offered()).toEqual([['speaker', '✓ Default - Speakers']]);
});

it('still ticks the chosen device when it is the only one left', async () => {
  computer.plug(withMore);
  await choose('Speakers');
  // Two outputs would normally shrink to the first, but the list stays whole while something other
  // than the default is in use.
  computer.plug(usual);
  expect(await offered()).toContainEqual(['speaker', '✓ Speakers']);
});

it('comes back to the chosen device after a load and whenever it is plugged in, until the settings are put back', async () => {
  computer.plug(withMore);
  await choose('USB Headset');
  loadThePage();
  // The start doesn't wait for the stored choice to be taken up, so the test has to.
  await vi.waitFor(() => expect(sound.route).toBe('wired'));
  // Falling back to the default leaves the stored choice alone, which is why the headset is found
  // again below.
  computer.plug(usual);
  await vi.waitFor(() => expect(sound.route).toBe('speaker'));
  loadThePage();
  computer.plug(withMore);
  await sound.takeTheAudioFromWebRtc();
  expect([sound.route, (await offered()).at(-1)]).toEqual(['wired', ['wired', '✓ USB Headset']]);

  // Without the key the choice is the default again, which differs from the device in use, so the
  // sound moves.
  await store.removeKey('sound_output_device');
  await sound.takeUpTheOutput();
  expect((await offered())[0]).toEqual(['speaker', '✓ Default - Speakers']);
});

it('follows the computer’s own setting to another kind of device', async () => {
  computer.plug({ ...withMore, default: 'Default - Kim’s Buds' });
  // Choosing the default also begins the watch for device changes, without which the next step
  // would go unnoticed.
  await choose('Default - Kim’s Buds');
  expect(sound.route).toBe('bluetooth');
  // The id in use is still the default. Only its route has changed, from bluetooth to speaker.
  computer.plug(usual);
  await vi.waitFor(() => expect(sound.route).toBe('speaker'));
});
