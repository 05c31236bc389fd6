import { lazy, memo, Suspense } from 'react';
import { ListSkeleton } from '../ui/elements/ListSkeleton.tsx';

const ChatScopesScreen = lazy(async () => ({
  default: (await import('./ChatScopesScreen.tsx')).ChatScopesScreen,
}));

/** The chat's screens are many, and come when they are first shown. The talk screen beside them doesn't draw them again. */
export const LazyChatScopesScreen = memo(function LazyChatScopesScreen() {
  return (
    <Suspense fallback={<ListSkeleton rows={6} avatars />}>
      <ChatScopesScreen />
    </Suspense>
  );
});
