/*
 * Paints the cropped picture on a canvas and turns wheel, fingers and double taps into new crops.
 * It keeps no crop itself: each gesture calls onCrop, and the parent's new crop comes back as a
 * prop and is painted.
 */
import { type PointerEvent, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { type PictureCrop, paintFramedPicture } from '../../media/preparing/PictureCrop.ts';
import { afterDoubleTap, afterFingers, type Point } from './cropGestures.ts';
import styles from './PictureCropSheet.module.css';

interface FramedPicturePainterProps {
  picture: ImageBitmap;
  crop: PictureCrop;
  side: number;
  onCrop: (crop: PictureCrop) => void;
}

/** The picture behind the circle that people will see, and the gestures that move it. */
export function FramedPicturePainter({ picture, crop, side, onCrop }: FramedPicturePainterProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // The canvas gets device pixels to stay sharp: a side of 300 at a ratio of 2 makes 600.
  const pixels = Math.round(side * devicePixelRatio);
  // Runs before the browser paints, because a changed width or height empties a canvas and the
  // blank would otherwise flash up.
  useLayoutEffect(() => {
    const pen = canvas.current?.getContext('2d');
    pen?.clearRect(0, 0, pixels, pixels);
    if (pen) paintFramedPicture(pen, crop, picture, pixels, side);
  }, [picture, crop, side, pixels]);

  // Sees the crop of the latest render, although the listener is attached only once. Scrolling
  // down by 100 lowers the zoom by 0.2.
  const scrolled = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    onCrop({ ...crop, zoom: crop.zoom - event.deltaY / 500 });
  });
  useEffect(() => {
    // React's own listener is passive, and the sheet would scroll as well.
    const shown = new AbortController();
    canvas.current?.addEventListener('wheel', scrolled, { passive: false, signal: shown.signal });
    return () => shown.abort();
  }, []);

  const fingers = useRef(new Map<number, Point>()).current;
  // The crop and the finger positions at the moment the set of fingers last changed.
  const start = useRef({ crop, fingers: [...fingers.values()] });
  const place = ({ pointerId, clientX: x, clientY: y }: PointerEvent) => fingers.set(pointerId, { x, y });
  // Has to run whenever a finger comes or goes, so that the start and the current positions list
  // the same fingers in the same order.
  const startAnew = () => {
    start.current = { crop, fingers: [...fingers.values()] };
  };

  return (
    <div className={styles.guide} data-base-ui-swipe-ignore>
      <canvas
        ref={canvas}
        width={pixels}
        height={pixels}
        onPointerDown={(event) => {
          // With the capture, moves keep arriving when the finger slides off the canvas.
          event.currentTarget.setPointerCapture(event.pointerId);
          place(event);
          startAnew();
        }}
        onPointerMove={(event) => {
          // Leaves out a mouse that merely hovers, as it was never pressed.
          if (!fingers.has(event.pointerId)) return;
          place(event);
          // Measured from the start of the gesture, not from the last move, so rounding doesn't
          // build up.
          onCrop(afterFingers(start.current.crop, start.current.fingers, [...fingers.values()]));
        }}
        onLostPointerCapture={({ pointerId }) => {
          // Comes after a release as well as after a cancelled touch, so one handler clears up for
          // both.
          fingers.delete(pointerId);
          startAnew();
        }}
        onDoubleClick={() => onCrop(afterDoubleTap(crop))}
      />
    </div>
  );
}
