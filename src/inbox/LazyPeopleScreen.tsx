import { lazy, Suspense } from 'react';
import { ListSkeleton } from '../ui/elements/ListSkeleton.tsx';

const PeopleScreen = lazy(async () => ({ default: (await import('./PeopleScreen.tsx')).PeopleScreen }));

export function LazyPeopleScreen() {
  return (
    <Suspense fallback={<ListSkeleton rows={6} avatars />}>
      <PeopleScreen />
    </Suspense>
  );
}
