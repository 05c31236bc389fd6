import { onTestFinished, vi } from 'vitest';
import { PlatformPermissions } from '../../../account/permissions/PlatformPermissions.ts';
import * as worker from '../../worker/inTheMediaWorker.ts';

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

class Track extends EventTarget {
  isOpen = true;
  stop() {
    this.isOpen = false;
  }
}

/**
 * A microphone that gives its first sound after half a second, and a worker that tells `loudness` ten times a second and ends its
 * file when the microphone closes. The clock is the test's.
 */
export function microphoneInTest() {
  vi.useFakeTimers();
  const tracks: Track[] = [];
  const microphone = {
    loudness: 33,
    canEncode: true,
    isOpen: () => tracks.some(({ isOpen }) => isOpen),
    unplug: () => tracks.at(-1)?.dispatchEvent(new Event('ended')),
    status: vi.spyOn(PlatformPermissions, 'status').mockResolvedValue('granted'),
  };

  async function getUserMedia() {
    await wait(400);
    const track = new Track();
    tracks.push(track);
    return { getAudioTracks: () => [track] };
  }

  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  vi.stubGlobal('MediaStreamTrackProcessor', class {});
  vi.spyOn(worker, 'inTheMediaWorker').mockImplementation(async (_job, _sound, options) => {
    const track = tracks.at(-1);
    for (await wait(100); track?.isOpen; await wait(100)) options?.onReport?.(microphone.loudness);
    return microphone.canEncode && !options?.signal?.aborted ? new Blob(['said']) : null;
  });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
  return microphone;
}
