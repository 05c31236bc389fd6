import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../../account/rights/whyAFeatureIsRefused.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { sosDecision } from './sosDecision.ts';

/** Why a call for help did not go out. */
export interface SosRefusal {
  /** As its page tells it. */
  readonly why: string;
  /** The same in passing, where it is worded otherwise there. */
  readonly notice?: string;
  readonly reasonCode: string;
  /** Their operator has them speak instead: it must not look as if they could not. */
  readonly mayTalk?: boolean;
}

/** By what is stored of the person's rights. */
export function sosRefusal(store: SharedPrefsStorageService): SosRefusal | null {
  const policy = CustomerFeaturePolicySnapshot.fromPrefs(store).forHelp;
  const mayTalk = true;
  if (!policy.allows('sos')) {
    const refusal = whyAFeatureIsRefused('sos', policy.decision('sos'));
    // From here nothing goes to the branch chat by itself, so that must not be promised.
    const why = refusal === t('ptt.refused.sos') ? t('sos.notTurnedOn') : refusal;
    return { why, reasonCode: 'sos_policy_disabled', mayTalk };
  }
  if (!policy.allows('webrtcPtt')) {
    return { why: t('sos.noVoice'), reasonCode: 'sos_requires_approved_ptt', mayTalk };
  }
  const { allowed, reason } = sosDecision(store);
  return allowed ? null : { why: t('sos.notApproved'), reasonCode: reason };
}
