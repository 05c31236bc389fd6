import { inAndroidHost } from '../../host/inAndroidHost.ts';
import type { AppDownloadChoice } from '../../reporting/updates/AppDownloadChoice.ts';
import { openTheLink } from '../../ui/openTheLink.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { showBuildDownload } from './showBuildDownload.tsx';

/** A phone fetches a file itself. Everything else is the browser's or the store's to open. */
export function takeADownload({ kind, url }: AppDownloadChoice, version: string): void {
  if (inAndroidHost && kind !== 'store') void showBuildDownload(url, version);
  else {
    void openTheLink(url, () =>
      AppNotifications.instance.warning(`That could not be opened. The address is ${url}`),
    );
  }
}
