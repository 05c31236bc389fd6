import { openInAnotherApp } from '../host/channels/appLinksChannel.ts';
import { inAndroidHost } from '../host/inAndroidHost.ts';
import { readUrl } from '../host/readers.ts';
import { AppNotifications } from './toasts/AppNotifications.ts';

/** Other people and servers name the addresses: none may run a script here, or command another app. */
const schemes = ['http:', 'https:', 'ftp:', ...(inAndroidHost ? ['geo:', 'market:'] : [])];

/**
 * The one way out of the app: to another app of the phone, or into a new tab. `otherwise` gets the reason when nothing
 * opens, which the person is told unless the caller knows better.
 */
export async function openTheLink(
  address: string,
  otherwise = (reason: string): void => AppNotifications.instance.error(reason),
): Promise<void> {
  const url = readUrl(address);
  if (!url || !schemes.includes(url.protocol)) return otherwise('That is not an address this can open.');
  if (!inAndroidHost) {
    // After a press a browser always opens it.
    // biome-ignore lint/plugin: everything else comes here.
    window.open(url.href, '_blank', 'noopener,noreferrer');
    return;
  }
  const isOpen = await openInAnotherApp(url.href);
  if (isOpen === false) otherwise('Nothing on this device opens links.');
  if (isOpen === null) otherwise('That link could not be opened.');
}
