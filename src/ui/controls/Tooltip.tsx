import { mergeProps } from '@base-ui/react/merge-props';
import { type ComponentProps, cloneElement, type ReactElement, useEffect, useRef, useState } from 'react';
import { WhenLoaded } from '../elements/WhenLoaded.tsx';
import { LaterCode } from '../LaterCode.ts';

/** What draws and places it is large, and comes when the first one is shown. Without a network there may be none. */
const popup = new LaterCode(() => import('./TooltipPopup.tsx'));

const opensAfter = 350;
/** Long enough for the pointer to cross from the control to the text. */
const closesAfter = 100;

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
  const stay = () => clearTimeout(timer.current);
  useEffect(() => () => clearTimeout(timer.current), []);

  const open = (anchor: Element) => {
    stay();
    setShown({ anchor, open: true });
  };
  const close = () => {
    stay();
    if (shown?.open) setShown({ ...shown, open: false });
  };
  const later = (change: () => void, delay: number) => {
    stay();
    timer.current = setTimeout(change, delay);
  };
  const closeSoon = () => later(close, closesAfter);

  const listeners: ComponentProps<'button'> = {
    onPointerEnter({ pointerType, currentTarget }) {
      if (pointerType !== 'touch') later(() => open(currentTarget), shown?.open ? 0 : opensAfter);
    },
    onFocus({ currentTarget }) {
      if (currentTarget.matches(':focus-visible')) open(currentTarget);
    },
    onPointerLeave: closeSoon,
    onPointerDown: close,
    onClick: close,
    onBlur: close,
  };
  return (
    <>
      {cloneElement(children, mergeProps<'button'>(listeners, children.props))}
      {shown && (
        <WhenLoaded later={popup}>
          {({ TooltipPopup }) => (
            <TooltipPopup {...shown} label={label} onClose={close} onEnter={stay} onLeave={closeSoon} />
          )}
        </WhenLoaded>
      )}
    </>
  );
}
