import { type ChatFailure, notDone } from '../../chat/ChatResult.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** Also for somebody who was to be unblocked. It may be read hours later, so it says who was meant. */
export function sayNotBlocked(
  { userId, displayName }: Pick<PeerCard, 'userId' | 'displayName'>,
  failure: ChatFailure,
): void {
  const why =
    failure.kind === 'refused' && failure.why === 'outranked'
      ? t(`profile.cannotBlock.${failure.because}`)
      : notDone(failure, t('profile.notReached'));
  const dedupeKey = `not-blocked-${userId}`;
  AppNotifications.instance.error(why, { title: displayName, from: `${userId}`, dedupeKey });
}
