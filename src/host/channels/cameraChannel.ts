import { chooseFiles } from '../files/chooseFiles.ts';
import { hostLink, whatItSaid } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { PhoneFiles } from '../PhoneFiles.ts';
import { readText } from '../readers.ts';

/** `docs/host.md` promises hosts that long. */
const longestWait = 600_000;

export const cameraChannel = {
  /** A desktop's browser can't open a camera app, and would show its file picker instead. */
  isThere: (): boolean => inAndroidHost || 'capture' in HTMLInputElement.prototype,

  /** With the rear camera. Null when none was taken. */
  async takePhoto(): Promise<File | null> {
    if (!inAndroidHost) return (await chooseFiles({ accept: 'image/*', capture: 'environment' }))[0] ?? null;
    const asked = { longestSide: 2560, quality: 88 };
    return photoIn(whatItSaid(await hostLink.call('corvane/camera', 'takePhoto', asked, longestWait)));
  },

  /** One whose page was gone when it was taken. */
  takeKept: async (): Promise<File | null> => photoIn(await hostLink.takeKept('corvane/camera', 'takeKept')),
};

async function photoIn(told: unknown): Promise<File | null> {
  const path = readText(told);
  if (!path) return null;
  const photo = await PhoneFiles.read(path);
  await PhoneFiles.remove(path, photo);
  return photo;
}
