import { type CSSProperties, type PointerEvent, type ReactNode, useCallback, useRef, useState } from 'react';
import styles from './Zoomable.module.css';

interface Point {
  x: number;
  y: number;
}

/** How large the content is drawn, and how far its middle lies from its usual place. */
interface View extends Point {
  scale: number;
}

const whole: View = { scale: 1, x: 0, y: 0 };
const closeLook = 2.5;

interface ZoomableProps {
  /** The smallest and the largest that the content is drawn, as a factor. */
  furthest?: number;
  closest?: number;
  children: ReactNode;
}

/**
 * Lets people come closer to what it holds, with two fingers, the wheel or a double press, and move about in it. While
 * it shows the whole, one finger still scrolls what is around it.
 */
export function Zoomable({ furthest = 1, closest = 5, children }: ZoomableProps) {
  const [view, setView] = useState(whole);
  const box = useRef<HTMLDivElement | null>(null);
  const fingers = useRef(new Map<number, Point>());

  /** Brings the content closer by the factor around a point of the window, and moves it along with that point. */
  const change = useCallback(
    (factor: number, at: Point, move: Point = { x: 0, y: 0 }) => {
      const place = box.current?.getBoundingClientRect();
      if (!place) return;
      const fromMiddle = { x: at.x - place.x - place.width / 2, y: at.y - place.y - place.height / 2 };
      setView((before) => {
        const scale = Math.min(closest, Math.max(furthest, before.scale * factor));
        const held = (axis: 'x' | 'y', size: number) => {
          const moved =
            fromMiddle[axis] - ((fromMiddle[axis] - before[axis]) * scale) / before.scale + move[axis];
          const reach = (Math.max(0, scale - 1) * size) / 2;
          return Math.min(reach, Math.max(-reach, moved));
        };
        return { scale, x: held('x', place.width), y: held('y', place.height) };
      });
    },
    [furthest, closest],
  );

  const hold = useCallback(
    (element: HTMLDivElement) => {
      box.current = element;
      const turned = (event: WheelEvent) => {
        // A turn to the side is for what is around.
        if (Math.abs(event.deltaX) > Math.abs(event.deltaY)) return;
        event.preventDefault();
        change(Math.exp(-event.deltaY / 300), { x: event.clientX, y: event.clientY });
      };
      // React listens in a way that can't keep the page from zooming as well.
      element.addEventListener('wheel', turned, { passive: false });
      return () => element.removeEventListener('wheel', turned);
    },
    [change],
  );

  const moved = (event: PointerEvent) => {
    if (!fingers.current.has(event.pointerId)) return;
    const before = grip([...fingers.current.values()]);
    fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY });
    const now = grip([...fingers.current.values()]);
    change(now.spread / before.spread, before, { x: now.x - before.x, y: now.y - before.y });
  };
  const letGo = (event: PointerEvent) => void fingers.current.delete(event.pointerId);

  const { scale, x, y } = view;
  const look: CSSProperties = { transform: `translate(${x}px, ${y}px) scale(${scale})` };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: coming closer is for the eye only
    <div
      ref={hold}
      className={styles.box}
      data-close={scale > 1 || undefined}
      onPointerDown={(event) => {
        fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY });
        if (scale > 1) event.currentTarget.setPointerCapture(event.pointerId);
      }}
      onPointerMove={moved}
      onPointerUp={letGo}
      onPointerCancel={letGo}
      onPointerLeave={letGo}
      onDoubleClick={({ clientX, clientY }) =>
        change(Math.abs(scale - 1) > 0.01 ? 1 / scale : closeLook, { x: clientX, y: clientY })
      }
    >
      <div style={look}>{children}</div>
    </div>
  );
}

/** The middle between the fingers, and how far they are apart. */
function grip(fingers: readonly Point[]): Point & { spread: number } {
  const [one = { x: 0, y: 0 }, other = one] = fingers;
  const spread = Math.hypot(one.x - other.x, one.y - other.y);
  return {
    x: (one.x + other.x) / 2,
    y: (one.y + other.y) / 2,
    spread: fingers.length > 1 ? Math.max(1, spread) : 1,
  };
}
