import { mergeProps } from '@base-ui/react/merge-props';
import { type ComponentProps, cloneElement, type ReactElement, useEffect, useRef, useState } from 'react';
import { WhenLoaded } from '../elements/WhenLoaded.tsx';
import { LaterCode } from '../LaterCode.ts';

/** What draws and places it is large, and comes when the first one is shown. Without a network there may be none. */
const popup = new LaterCode(() => import('./TooltipPopup.tsx'));

const opensAfter = 350;

interface TooltipProps {
  label: string;
  children: ReactElement<ComponentProps<'button'>>;
}

/**
 * A short text by a control that a pointer rests on or the keyboard reaches. It only repeats the control's
 * own label, because fingers and screen readers never see it.
 */
export function Tooltip({ label, children }: TooltipProps) {
  const [shown, setShown] = useState<{ anchor: Element; open: boolean }>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const open = (anchor: Element) => setShown({ anchor, open: true });
  const close = () => {
    clearTimeout(timer.current);
    setShown((now) => (now?.open ? { ...now, open: false } : now));
  };

  const listeners: ComponentProps<'button'> = {
    onPointerEnter({ pointerType, currentTarget }) {
      clearTimeout(timer.current);
      if (pointerType !== 'touch') timer.current = setTimeout(() => open(currentTarget), opensAfter);
    },
    onFocus({ currentTarget }) {
      if (currentTarget.matches(':focus-visible')) open(currentTarget);
    },
    onPointerLeave: close,
    onPointerDown: close,
    onClick: close,
    onBlur: close,
  };
  return (
    <>
      {cloneElement(children, mergeProps<'button'>(listeners, children.props))}
      {shown && (
        <WhenLoaded later={popup}>
          {({ TooltipPopup }) => <TooltipPopup {...shown} label={label} onClose={close} />}
        </WhenLoaded>
      )}
    </>
  );
}
