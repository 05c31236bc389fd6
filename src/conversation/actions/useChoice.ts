import { useValue } from '../../ui/useValue.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** How many messages are chosen, and what can be done with them as they are now. */
export function useChoice({ choosing, state }: ChatThread) {
  useValue(state);
  return { count: useValue(choosing.chosen).size, ...choosing.offers };
}
