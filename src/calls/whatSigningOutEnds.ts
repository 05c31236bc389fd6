import { t } from '../ui/texts/PttLocalizations.ts';
import { OngoingCall } from './OngoingCall.ts';
import { callTitle } from './screen/callInWords.ts';
import { whatLeavingEnds } from './whatLeavingEnds.ts';

/** An SOS or a call that others would be cut off from. Empty where there is neither. */
export function whatSigningOutEnds(channel: string): string {
  const call = OngoingCall.instance.current.value;
  return whatLeavingEnds(channel, call ? t('call.endsWithTheSignOut', { name: callTitle(call) }) : '');
}
