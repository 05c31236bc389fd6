import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { WhenLoaded } from '../ui/elements/WhenLoaded.tsx';
import { LaterCode } from '../ui/LaterCode.ts';
import { useValue } from '../ui/useValue.ts';

const code = new LaterCode(async () => ({
  ...(await import('../diagnostics/LiveDebugIndicator.tsx')),
  ...(await import('../headset/openTheCheck.ts')),
}));

/** Only somebody who is signed in can have a support session, so the first page does without its code. */
export function SupportIndicator() {
  return (
    useValue(AccountVisit.current) && (
      <WhenLoaded later={code}>
        {({ LiveDebugIndicator, openTheCheck }) => <LiveDebugIndicator openTheCheck={openTheCheck} />}
      </WhenLoaded>
    )
  );
}
