import { type ComponentType, lazy, Suspense } from 'react';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { useValue } from '../ui/useValue.ts';

const Indicator = lazy<ComponentType>(async () => {
  try {
    const [{ LiveDebugIndicator }, { openTheCheck }] = await Promise.all([
      import('../diagnostics/LiveDebugIndicator.tsx'),
      import('../headset/openTheCheck.ts'),
    ]);
    return { default: () => <LiveDebugIndicator openTheCheck={openTheCheck} /> };
  } catch {
    // The page under it says that the app did not load.
    return { default: () => null };
  }
});

/** Only somebody who is signed in can have a support session, so the first page does without its code. */
export function SupportIndicator() {
  return (
    useValue(AccountVisit.current) && (
      <Suspense>
        <Indicator />
      </Suspense>
    )
  );
}
