/*
 * Wraps its content in a div and watches that div with a ResizeObserver, from mounting until
 * unmounting.
 */
import type { ReactNode } from 'react';
import { useEffect, useEffectEvent, useRef } from 'react';

export interface Size {
  width: number;
  height: number;
}

interface MeasuredSizeProps {
  onSizeChanged: (size: Size) => void;
  className?: string | undefined;
  children: ReactNode;
}

/** Tells how large its content is laid out, at first and after every change. */
export function MeasuredSize({ onSizeChanged, className, children }: MeasuredSizeProps) {
  const box = useRef<HTMLDivElement>(null);
  // Calls the newest `onSizeChanged`, so the effect can run once and keep one observer even if the
  // parent passes a new function at each render.
  const report = useEffectEvent(onSizeChanged);

  useEffect(() => {
    if (!box.current) return;
    const observer = new ResizeObserver(([entry]) => {
      const size = entry?.borderBoxSize[0];
      // An element under display: none has no client rects. Its size would come as 0 × 0, so it is
      // not reported and the parent keeps the last real one.
      const isLaidOut = entry && entry.target.getClientRects().length > 0;
      // Inline size is the width only where text runs horizontally.
      if (size && isLaidOut) report({ width: size.inlineSize, height: size.blockSize });
    });
    observer.observe(box.current, { box: 'border-box' });
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={box} className={className}>
      {children}
    </div>
  );
}
