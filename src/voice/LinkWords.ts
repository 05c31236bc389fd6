import type { LinkQuality } from '../network/LinkWatch.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

export const LinkWords = {
  /** What the others should know of a member's connection; null when it is good. */
  about(name: string, quality: LinkQuality): string | null {
    const who = name.trim() || t('ptt.link.somebody');
    if (quality === 'weak') return t('ptt.link.weak', { name: who });
    if (quality === 'bad') return t('ptt.link.veryWeak', { name: who });
    return quality === 'quiet' ? t('ptt.link.reconnecting', { name: who }) : null;
  },
};
