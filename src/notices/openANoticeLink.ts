import { readUrl } from '../host/readers.ts';
import { openTheLink } from '../ui/openTheLink.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** Web addresses only: a notice must not be able to start anything else. */
export function aLinkWorthOpening(link: string | null): URL | null {
  const written = link?.trim() ?? '';
  return /^https?:\/\/[^/\\]/i.test(written) ? readUrl(written) : null;
}

export function openANoticeLink(link: string | null): void {
  const tell = (reason: string) => AppNotifications.instance.warning(reason);
  const url = aLinkWorthOpening(link);
  if (url) void openTheLink(url.href, tell);
  else tell('That link is not a web address this can open.');
}
