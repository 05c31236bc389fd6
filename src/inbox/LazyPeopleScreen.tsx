/*
 * Fetches the code of the people screen when it is first wanted, shows six skeleton rows
 * meanwhile, and hands its props on unchanged.
 */
import { memo } from 'react';
import { ListSkeleton } from '../ui/elements/ListSkeleton.tsx';
import { PartDidNotLoad } from '../ui/elements/PartDidNotLoad.tsx';
import { WhenLoaded } from '../ui/elements/WhenLoaded.tsx';
import { LaterCode } from '../ui/LaterCode.ts';
import type { PeopleScreenProps } from './PeopleScreen.tsx';

/**
 * Made once for the module and not per drawing, so that mounting the screen again meets the same
 * loader.
 */
const code = new LaterCode(() => import('./PeopleScreen.tsx'));

export const LazyPeopleScreen = memo(function LazyPeopleScreen(props: PeopleScreenProps) {
  return (
    <WhenLoaded later={code} meanwhile={<ListSkeleton rows={6} avatars />} whenLate={<PartDidNotLoad />}>
      {({ PeopleScreen }) => <PeopleScreen {...props} />}
    </WhenLoaded>
  );
});
