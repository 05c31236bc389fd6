import type { ReactNode } from 'react';
import type { CloseModal } from '../../ui/layout/modals.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** The content of a modal that goes with its conversation, as when the channel or the account changes under it. */
export function whileOpen<T>(thread: ChatThread, build: (close: CloseModal<T>) => ReactNode) {
  return (close: CloseModal<T>): ReactNode => {
    thread.add(() => close());
    return build(close);
  };
}
