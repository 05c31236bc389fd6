import { memo } from 'react';
import { ListSkeleton } from '../ui/elements/ListSkeleton.tsx';
import { PartDidNotLoad } from '../ui/elements/PartDidNotLoad.tsx';
import { WhenLoaded } from '../ui/elements/WhenLoaded.tsx';
import { LaterCode } from '../ui/LaterCode.ts';

const code = new LaterCode(() => import('./ChatScopesScreen.tsx'));

/** The chat's screens are many, and come when they are first shown. The talk screen beside them doesn't draw them again. */
export const LazyChatScopesScreen = memo(function LazyChatScopesScreen() {
  return (
    <WhenLoaded later={code} meanwhile={<ListSkeleton rows={6} avatars />} whenLate={<PartDidNotLoad />}>
      {({ ChatScopesScreen }) => <ChatScopesScreen />}
    </WhenLoaded>
  );
});
