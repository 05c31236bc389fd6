import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { AppResponsive } from './AppResponsive.ts';
import styles from './AppResponsiveBuilder.module.css';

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
      setRoom(AppResponsive.fromContext({ maxWidth: width, ...(fill && { maxHeight: height }) }));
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
