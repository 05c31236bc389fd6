import { type MouseEvent, useRef } from 'react';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { useRowPresses } from '../../ui/elements/useRowPresses.ts';
import type { SharedActions } from './SharedActions.ts';

/** Makes a tile or a row a button, whose long press or right click opens the message's menu. */
export function useSharedPresses(message: ChatMessage, actions: SharedActions, tap: () => void) {
  const ref = useRef<HTMLDivElement>(null);
  const hold = () => ref.current && actions.openMenu(message, ref.current.getBoundingClientRect());
  return {
    ...useRowPresses({ tap, hold }),
    ref,
    role: 'button',
    tabIndex: 0,
    onContextMenu(event: MouseEvent) {
      event.preventDefault();
      hold();
    },
  };
}
