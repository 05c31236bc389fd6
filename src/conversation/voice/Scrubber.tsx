import type { KeyboardEvent, PointerEvent, ReactNode, SyntheticEvent } from 'react';
import { VoicePlayback } from '../../media/voice/playing/VoicePlayback.ts';

interface ScrubberProps {
  through: number;
  /** The room at each end that the track leaves free. */
  inset?: number;
  className: string | undefined;
  children: ReactNode;
}

const keySteps: Record<string, number> = { ArrowLeft: -0.05, ArrowRight: 0.05, Home: -1, End: 1 };
/** The row around it would take a tap for its menu and a drag for a reply. */
const keepToItself = (event: SyntheticEvent) => event.stopPropagation();

/** Moves through the current note: the picture follows the finger, and the sound when it lifts. */
export function Scrubber({ through, inset = 0, className, children }: ScrubberProps) {
  const player = VoicePlayback.instance;

  function follow({ currentTarget, clientX, pointerId }: PointerEvent) {
    if (!currentTarget.hasPointerCapture(pointerId)) return;
    const { left, width } = currentTarget.getBoundingClientRect();
    const length = width - 2 * inset;
    player.holdAt(length > 0 ? (clientX - left - inset) / length : 0);
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return;
    keepToItself(event);
    event.currentTarget.setPointerCapture(event.pointerId);
    follow(event);
  }

  function step(event: KeyboardEvent) {
    const by = keySteps[event.key];
    if (!by) return;
    event.preventDefault();
    keepToItself(event);
    player.holdAt(through + by);
    player.letGo();
  }

  return (
    <div
      className={className}
      style={{ cursor: 'pointer', touchAction: 'pan-y pinch-zoom' }}
      role="slider"
      tabIndex={0}
      aria-label="Position in the voice message"
      aria-valuenow={Math.round(through * 100)}
      onPointerDown={press}
      onPointerMove={follow}
      // The finger scrolls, and means no place.
      onPointerCancel={() => player.keepItsPlace()}
      onLostPointerCapture={() => player.letGo()}
      onClick={keepToItself}
      onKeyDown={step}
    >
      {children}
    </div>
  );
}
