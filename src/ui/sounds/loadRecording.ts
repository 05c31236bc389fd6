/** Where each recording lies. None is loaded before somebody wants to hear it. */
const addresses = import.meta.glob<string>('/src/ui/sounds/**/*.wav', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
});

const loaded = new Map<string, Promise<AudioBuffer>>();

/** Ready to be played, and kept. `asset` is such as "sounds/press.wav". */
export function loadRecording(asset: string): Promise<AudioBuffer> {
  const recording = loaded.get(asset) ?? load(asset);
  loaded.set(asset, recording);
  // The next call tries again.
  recording.catch(() => loaded.delete(asset));
  return recording;
}

async function load(asset: string): Promise<AudioBuffer> {
  const response = await fetch(addresses[`/src/ui/${asset}`] ?? asset);
  // This context only reads: one that can be heard may have to wait for the first touch.
  return new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await response.arrayBuffer());
}
