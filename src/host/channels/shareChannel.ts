import { hostLink, saidYes } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { filesChannel } from './filesChannel.ts';

const channel = 'corvane/share';

/** The host answers when the person has chosen, and they may take their time. */
const longestChoice = 10 * 60_000;

/**
 * `nowhere`: this device has no share sheet, or it did not open. `needsAPress`: the last press was too long ago for a
 * browser.
 */
export type ShareOutcome = 'shared' | 'dismissed' | 'needsAPress' | 'nowhere';

/** The device's share sheet. A browser opens its own only straight after a press. */
export const shareChannel = {
  async share({ text, file }: { text: string; file?: File | undefined }): Promise<ShareOutcome> {
    if (!inAndroidHost) return shareInBrowser({ text, ...(file && { files: [file] }) });
    const path = file && (await filesChannel.handOver(file, file.name));
    if (path === null) return 'nowhere';
    const answer = await hostLink.call(channel, 'share', { text, ...(path && { path }) }, longestChoice);
    if (answer.kind !== 'answered') return 'nowhere';
    return saidYes(answer) ? 'shared' : 'dismissed';
  },
};

async function shareInBrowser(data: ShareData): Promise<ShareOutcome> {
  if (!navigator.share) return 'nowhere';
  if (!navigator.userActivation.isActive) return 'needsAPress';
  try {
    await navigator.share(data);
    return 'shared';
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError' ? 'dismissed' : 'nowhere';
  }
}
