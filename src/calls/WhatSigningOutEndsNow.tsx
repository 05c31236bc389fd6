import { t } from '../ui/texts/PttLocalizations.ts';
import { useValue } from '../ui/useValue.ts';
import { OngoingCall } from './OngoingCall.ts';
import { callTitle } from './screen/callInWords.ts';
import { WhatLeavingEndsNow } from './WhatLeavingEndsNow.tsx';

/** An SOS or a call that others would be cut off from. Nothing where there is neither. */
export function WhatSigningOutEndsNow({ channel }: { channel: string }) {
  const call = useValue(OngoingCall.instance.current);
  const usually = call ? t('call.endsWithTheSignOut', { name: callTitle(call) }) : '';
  return <WhatLeavingEndsNow channel={channel} usually={usually} />;
}
