import { inAndroidHost } from '../../host/inAndroidHost.ts';
import type { AppDownloadChoice } from '../../reporting/updates/AppDownloadChoice.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { showBuildDownload } from './showBuildDownload.tsx';

/** A phone fetches a file itself. Everything else is the browser's or the store's to open. */
export function takeADownload({ kind, url }: AppDownloadChoice, version: string): void {
  if (!URL.canParse(url)) return;
  if (inAndroidHost && kind !== 'store') void showBuildDownload(url, version);
  else if (!openOutside(url))
    AppNotifications.instance.warning(`That could not be opened. The address is ${url}`);
}

function openOutside(url: string): boolean {
  try {
    // With "noopener" a window that the browser has blocked looks like one that it has opened.
    const opened = window.open(url, '_blank');
    if (opened) opened.opener = null;
    // The host hands the address to another app, and there is no window.
    return opened !== null || inAndroidHost;
  } catch {
    return false;
  }
}
