import type { MouseEvent } from 'react';
import { useRowPresses } from '../../../ui/elements/useRowPresses.ts';

/** For a button in a row that means something else when held, or right-clicked, than the row does. */
export function usePressOrHold(onPress: () => void, onHold: () => void) {
  return {
    ...useRowPresses({ tap: onPress, hold: onHold }),
    'data-own-hold': true,
    onContextMenu(event: MouseEvent) {
      event.preventDefault();
      event.stopPropagation();
      onHold();
    },
  };
}
