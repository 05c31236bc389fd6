import { useEffect, useState } from 'react';
import type { ChatThread } from '../../conversation/thread/ChatThread.ts';
import { useBackStop } from '../../ui/pages/thisPage.ts';

/** The search field of a chat page. It closes when the right to search goes, and before the page on Back. */
export function useChatSearch(thread: ChatThread | null, maySearch: boolean) {
  const [text, setText] = useState<string | null>(null);
  if (text !== null && !maySearch) setText(null);

  useEffect(() => thread?.search.lookFor(text ?? ''), [thread, text]);
  useBackStop(() => {
    setText(null);
    return text !== null;
  });

  return {
    isOpen: text !== null,
    text: text ?? '',
    setText,
    open() {
      thread?.writing.putTheKeyboardAway();
      setText('');
    },
    close: () => setText(null),
  };
}
