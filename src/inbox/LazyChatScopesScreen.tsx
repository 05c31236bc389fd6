import { lazy, Suspense } from 'react';
import { ListSkeleton } from '../ui/elements/ListSkeleton.tsx';

const ChatScopesScreen = lazy(async () => ({
  default: (await import('./ChatScopesScreen.tsx')).ChatScopesScreen,
}));

/** The chat's screens are many, and come when they are first shown. */
export function LazyChatScopesScreen() {
  return (
    <Suspense fallback={<ListSkeleton rows={6} avatars />}>
      <ChatScopesScreen />
    </Suspense>
  );
}
