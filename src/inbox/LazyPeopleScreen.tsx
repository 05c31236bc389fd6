import { lazy, memo, Suspense } from 'react';
import { ListSkeleton } from '../ui/elements/ListSkeleton.tsx';
import type { PeopleScreenProps } from './PeopleScreen.tsx';

const PeopleScreen = lazy(async () => ({ default: (await import('./PeopleScreen.tsx')).PeopleScreen }));

export const LazyPeopleScreen = memo(function LazyPeopleScreen(props: PeopleScreenProps) {
  return (
    <Suspense fallback={<ListSkeleton rows={6} avatars />}>
      <PeopleScreen {...props} />
    </Suspense>
  );
});
