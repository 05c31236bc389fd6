import { readUrl } from '../../../host/readers.ts';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import { WordsAndLinks } from './WordsAndLinks.ts';

const schemes = ['http:', 'https:', 'ftp:'];

/** Hands a written link to the browser, which does not tell whether it then opened. */
export function openTheLink(written: string): boolean {
  const url = readUrl(WordsAndLinks.addressOf(written));
  if (!url || !schemes.includes(url.protocol)) {
    AppNotifications.instance.error('That is not an address this can open.');
    return false;
  }
  try {
    window.open(url.href, '_blank', 'noopener,noreferrer');
    return true;
  } catch {
    AppNotifications.instance.error('That link could not be opened.');
    return false;
  }
}
