import { type ChatFailure, notDone } from '../../chat/ChatResult.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

/** Also for somebody who was to be unblocked. */
export const whyNotBlocked = (failure: ChatFailure): string =>
  failure.kind === 'refused' && failure.why === 'outranked'
    ? t(`profile.cannotBlock.${failure.because}`)
    : notDone(failure, t('profile.notReached'));
