import { type PointerEvent, useEffect, useRef } from 'react';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { useValue } from '../../ui/useValue.ts';
import { type ChannelDial, channelAt } from './ChannelDial.ts';
import styles from './DialWheel.module.css';

/** In pixels. */
const itemWidth = 46;
/** Enough for the widest dial, on each side of the needle. */
const itemsAside = 8;
/** A turn of the mouse's wheel is over when nothing has come for so long. */
const wheelRestsAfter = 160;
const wheelPixelsPerItem = 100;

interface DialWheelProps {
  dial: ChannelDial;
  channels: readonly ChannelEntity[];
}

/** The numbered ticks that run under the needle. A screen reader chooses a channel by its name instead. */
export function DialWheel({ dial, channels }: DialWheelProps) {
  const { item } = useValue(dial.state);
  const strip = useRef<HTMLDivElement>(null);
  const hand = useHand(dial);

  useEffect(() => {
    const moving = dial.position.subscribe((position) => {
      if (strip.current) strip.current.style.transform = `translateX(${-position * itemWidth}px)`;
    });
    return () => moving.unsubscribe();
  }, [dial]);

  return (
    <div className={styles.window} data-testid="ptt-channel-dial-wheel" aria-hidden="true" {...hand}>
      <div ref={strip} className={styles.strip}>
        {Array.from({ length: 2 * itemsAside + 1 }, (_, offset) => {
          const at = item + offset - itemsAside;
          const index = channelAt(at, channels.length);
          const channel = channels[index];
          return (
            <div
              key={at}
              className={styles.item}
              style={{ left: at * itemWidth }}
              data-selected={at === item || undefined}
              data-closed={(channel && !ChannelEntity.canJoinForPtt(channel)) || undefined}
            >
              <i className={styles.bar} />
              {index + 1}
            </div>
          );
        })}
      </div>
    </div>
  );
}

/** What a finger, a mouse and its wheel do to the dial. */
function useHand(dial: ChannelDial) {
  const grip = useRef<{ pointer: number; x: number; speed: number; at: number } | null>(null);
  const wheelRest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(wheelRest.current), []);

  const letGo = ({ pointerId, timeStamp }: PointerEvent) => {
    if (grip.current?.pointer !== pointerId) return;
    // A finger that rested before it was lifted gives the wheel no push.
    const { at, speed } = grip.current;
    grip.current = null;
    dial.letGo(timeStamp - at < 60 ? speed : 0);
  };
  return {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0 || grip.current) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      grip.current = { pointer: event.pointerId, x: event.clientX, speed: 0, at: event.timeStamp };
      dial.grab();
    },
    onPointerMove({ pointerId, clientX, timeStamp }: PointerEvent) {
      const last = grip.current;
      if (last?.pointer !== pointerId) return;
      const by = (last.x - clientX) / itemWidth;
      const speed = by / Math.max(timeStamp - last.at, 1);
      grip.current = { pointer: pointerId, x: clientX, speed: (last.speed + speed) / 2, at: timeStamp };
      dial.turn(by);
    },
    onPointerUp: letGo,
    onPointerCancel: letGo,
    onWheel({ deltaX, deltaY }: { deltaX: number; deltaY: number }) {
      dial.grab();
      dial.turn((deltaX || deltaY) / wheelPixelsPerItem);
      clearTimeout(wheelRest.current);
      wheelRest.current = setTimeout(() => dial.letGo(), wheelRestsAfter);
    },
  };
}
