/*
 * Picks the sentence for a refused feature. A policy that could not be checked goes first,
 * whatever the feature; after that talking and sos have their own words, and the rest share one
 * sentence.
 */
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { CustomerFeatureDecision } from './CustomerFeaturePolicySnapshot.ts';
import type { CustomerFeature } from './customerFeatures.ts';

const policyIsUnknown = ['missing_feature_policy', 'stale_feature_policy', 'malformed_feature_policy'];

/** The sentence for somebody who wanted to use the feature. */
export function whyAFeatureIsRefused(feature: CustomerFeature, { reason }: CustomerFeatureDecision): string {
  if (policyIsUnknown.includes(reason)) return t('ptt.refused.notChecked');
  if (feature === 'webrtcPtt') return t('ptt.refused.talk');
  return feature === 'sos' ? t('ptt.refused.sos') : t('ptt.refused.other');
}
