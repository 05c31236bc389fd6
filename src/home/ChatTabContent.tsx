import { lazy, Suspense } from 'react';
import { shownTab } from '../navigation/shownTab.ts';
import { ListSkeleton } from '../ui/elements/ListSkeleton.tsx';
import { useValue } from '../ui/useValue.ts';

const ChatScopesScreen = lazy(async () => ({
  default: (await import('../inbox/ChatScopesScreen.tsx')).ChatScopesScreen,
}));

/** The chat's screens are many, and come when the tab is first opened. */
export function ChatTabContent() {
  return (
    <Suspense fallback={<ListSkeleton rows={6} avatars />}>
      <ChatScopesScreen isCurrentTab={useValue(shownTab) === 'chat'} />
    </Suspense>
  );
}
