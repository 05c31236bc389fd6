import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type SyntheticEvent,
  type TouchEvent,
  useEffect,
  useRef,
} from 'react';

interface RowPresses {
  tap(row: HTMLElement): void;
  /** Left out where holding does nothing. */
  hold: (() => void) | undefined;
}

const holdTime = 500;
/** A pointer that moves further scrolls, swipes or selects words. */
const slack = 10;

/** Not so where the row itself is such an element. */
function isOn(selector: string, { target, currentTarget: row }: SyntheticEvent): boolean {
  const found = target instanceof Element ? target.closest(selector) : null;
  return found !== null && found !== row;
}

/** A tap or Enter, and a long press or Shift with Enter. Links and buttons in the row keep their own taps. */
export function useRowPresses({ tap, hold }: RowPresses) {
  const press = useRef({ x: 0, y: 0, byTouch: false, isSpent: false });
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const letGo = () => clearTimeout(timer.current);
  useEffect(() => () => clearTimeout(timer.current), []);

  return {
    onPointerDown(event: PointerEvent) {
      const { button, clientX, clientY, pointerType } = event;
      letGo();
      press.current = { x: clientX, y: clientY, byTouch: pointerType !== 'mouse', isSpent: false };
      if (button !== 0 || !hold || isOn('[data-own-hold]', event)) return;
      timer.current = setTimeout(() => {
        press.current.isSpent = true;
        hold();
      }, holdTime);
    },
    onPointerMove({ buttons, clientX, clientY }: PointerEvent) {
      if (buttons === 0 || Math.hypot(clientX - press.current.x, clientY - press.current.y) <= slack) return;
      press.current.isSpent = true;
      letGo();
    },
    onPointerUp: letGo,
    onPointerCancel: letGo,
    onPointerLeave: letGo,
    // Lifting the finger after a long press is no tap, also where another row has moved under it.
    onTouchEnd(event: TouchEvent) {
      if (press.current.isSpent && event.cancelable) event.preventDefault();
    },
    // A finger's long press comes as a right click too.
    onContextMenuCapture(event: MouseEvent) {
      if (!press.current.byTouch) return;
      event.preventDefault();
      event.stopPropagation();
    },
    onClickCapture(event: MouseEvent) {
      if (!press.current.isSpent || event.detail === 0) return;
      event.preventDefault();
      event.stopPropagation();
    },
    onClick(event: MouseEvent<HTMLElement>) {
      if (!isOn('a, button', event)) tap(event.currentTarget);
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      press.current.byTouch = false;
      if (event.key !== 'Enter' || event.repeat || event.target !== event.currentTarget) return;
      event.preventDefault();
      if (event.shiftKey && hold) hold();
      else tap(event.currentTarget);
    },
  };
}
