import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { AppResponsive } from './AppResponsive.ts';
import styles from './AppResponsiveBuilder.module.css';
import { sameMeasures } from './useResponsive.ts';

interface AppResponsiveBuilderProps {
  /** The place has a height of its own, and the content fills it. */
  fill?: boolean;
  children: (room: AppResponsive) => ReactNode;
}

/** Lays out a part of a screen by the room it has, not by the window. */
export function AppResponsiveBuilder({ fill = false, children }: AppResponsiveBuilderProps) {
  const place = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState<AppResponsive>();

  useLayoutEffect(() => {
    const element = place.current;
    if (!element) return;
    const measure = () => {
      const { width, height } = element.getBoundingClientRect();
      const now = AppResponsive.fromContext({ maxWidth: width, ...(fill && { maxHeight: height }) });
      // The observer begins with the size that is known already.
      setRoom((before) => (before && sameMeasures(before, now) ? before : now));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [fill]);

  return (
    <div ref={place} className={fill ? styles.filling : undefined}>
      {room && children(room)}
    </div>
  );
}
