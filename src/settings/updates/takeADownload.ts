import type { AppDownloadChoice } from '../../reporting/updates/AppDownloadChoice.ts';
import { openTheLink } from '../../ui/openTheLink.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { showBuildDownload } from './showBuildDownload.tsx';

/** The app fetches a file itself; a store opens its own page. */
export function takeADownload({ kind, url }: AppDownloadChoice, version: string): void {
  if (kind !== 'store') void showBuildDownload(url, version);
  else {
    void openTheLink(url, () =>
      AppNotifications.instance.warning(`That could not be opened. The address is ${url}`),
    );
  }
}
