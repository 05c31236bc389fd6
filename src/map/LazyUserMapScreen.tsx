import { lazy, Suspense } from 'react';
import { shownTab } from '../navigation/shownTab.ts';
import { LoadingView } from '../ui/elements/LoadingView.tsx';
import { useValue } from '../ui/useValue.ts';

const UserMapScreen = lazy(async () => ({ default: (await import('./UserMapScreen.tsx')).UserMapScreen }));

/** The map tab. Its code comes when it is first shown. */
export function LazyUserMapScreen() {
  const isSelected = useValue(shownTab) === 'map';
  return (
    <Suspense fallback={<LoadingView />}>
      <UserMapScreen isSelected={isSelected} />
    </Suspense>
  );
}
