import { type ComponentType, lazy, Suspense } from 'react';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { useValue } from '../ui/useValue.ts';

const Indicator = lazy<ComponentType>(() =>
  import('../diagnostics/LiveDebugIndicator.tsx').then(
    ({ LiveDebugIndicator }) => ({ default: LiveDebugIndicator }),
    // The page under it says that the app did not load.
    () => ({ default: () => null }),
  ),
);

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
