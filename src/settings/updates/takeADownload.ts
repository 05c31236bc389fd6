import { inAndroidHost } from '../../host/inAndroidHost.ts';
import type { AppDownloadChoice } from '../../reporting/updates/AppDownloadChoice.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { openInANewTab } from '../openInANewTab.ts';
import { showBuildDownload } from './showBuildDownload.tsx';

/** A phone fetches a file itself. Everything else is the browser's or the store's to open. */
export function takeADownload({ kind, url }: AppDownloadChoice, version: string): void {
  if (!URL.canParse(url)) return;
  if (inAndroidHost && kind !== 'store') void showBuildDownload(url, version);
  // The host hands the address to another app, and there is no tab.
  else if (!openInANewTab(url) && !inAndroidHost)
    AppNotifications.instance.warning(`That could not be opened. The address is ${url}`);
}
