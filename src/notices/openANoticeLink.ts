import { readUrl } from '../host/readers.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** Web addresses only: a notice must not be able to start anything else. */
export function aLinkWorthOpening(link: string | null): URL | null {
  const written = link?.trim() ?? '';
  return /^https?:\/\/[^/\\]/i.test(written) ? readUrl(written) : null;
}

/** Hands the link to the browser, which does not tell whether it then opened. */
export function openANoticeLink(link: string | null): void {
  const url = aLinkWorthOpening(link);
  try {
    if (url) window.open(url.href, '_blank', 'noopener,noreferrer');
    else AppNotifications.instance.warning('That link is not a web address this can open.');
  } catch {
    AppNotifications.instance.warning('That link could not be opened.');
  }
}
