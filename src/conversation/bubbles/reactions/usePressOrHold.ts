import { type MouseEvent, type PointerEvent, useEffect, useRef } from 'react';

const holdTime = 500;

/** For a button in a row that means something else when held, or right-clicked, than the row does. */
export function usePressOrHold(onPress: () => void, onHold: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const wasHeld = useRef(false);
  const letGo = () => clearTimeout(timer.current);
  useEffect(() => () => clearTimeout(timer.current), []);

  return {
    'data-own-hold': true,
    onPointerDown({ button }: PointerEvent) {
      letGo();
      wasHeld.current = false;
      if (button !== 0) return;
      timer.current = setTimeout(() => {
        wasHeld.current = true;
        onHold();
      }, holdTime);
    },
    onPointerUp: letGo,
    onPointerCancel: letGo,
    onPointerLeave: letGo,
    onClick({ detail: clicks }: MouseEvent) {
      const byKeyboard = clicks === 0;
      if (byKeyboard || !wasHeld.current) onPress();
    },
    onContextMenu(event: MouseEvent) {
      event.preventDefault();
      event.stopPropagation();
      onHold();
    },
  };
}
