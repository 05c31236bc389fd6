import { chooseFiles } from '../files/chooseFiles.ts';
import { type HostAnswer, hostLink, whatItSaid } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { PhoneFiles } from '../PhoneFiles.ts';
import { readText } from '../readers.ts';

/** `docs/host.md` promises hosts that long. */
const longestWait = 600_000;
const size = { longestSide: 2560, quality: 88 };

export const cameraChannel = {
  /** A desktop's browser can't open a camera app, and would show its file picker instead. */
  isThere: (): boolean => inAndroidHost || 'capture' in HTMLInputElement.prototype,

  /** With the rear camera. Null when none was taken. By the `id`, the next page can ask for it. */
  async takePhoto(id: string): Promise<File | null> {
    if (!inAndroidHost) return (await chooseFiles({ accept: 'image/*', capture: 'environment' }))[0] ?? null;
    return photoIn(await hostLink.call('corvane/camera', 'takePhoto', { id, ...size }, longestWait));
  },

  /** One whose page was gone when it was taken, once the camera has closed. A host may have kept somebody else's. */
  async takeKept(id: string): Promise<File | null> {
    const photo = await photoIn(
      await hostLink.call('corvane/camera', 'takeKept', { id, ...size }, longestWait),
    );
    return photo?.name === `${id}.jpg` ? photo : null;
  },
};

async function photoIn(answer: HostAnswer): Promise<File | null> {
  const path = readText(whatItSaid(answer));
  if (!path) return null;
  const photo = await PhoneFiles.read(path);
  await PhoneFiles.remove(path, photo);
  return photo;
}
