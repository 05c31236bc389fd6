import { memo, useLayoutEffect, useRef } from 'react';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { wantsLessMotion } from '../../ui/wantsLessMotion.ts';
import type { FloatingReactionsController, ReactionFlight } from './FloatingReactionsController.ts';
import styles from './FloatingReactionsOverlay.module.css';
import { flightPath } from './flightPath.ts';

interface OverlayProps {
  controller: FloatingReactionsController;
}

/** Lies over the whole talk screen, and takes no touches. */
export function FloatingReactionsOverlay({ controller }: OverlayProps) {
  const flights = useValue(controller.flights);
  // It is there also while empty: a screen reader tells only what is added to a region that it knows.
  return (
    <div className={styles.layer} aria-live="polite">
      {flights.map((flight) => (
        <RisingReaction key={flight.key} flight={flight} controller={controller} />
      ))}
    </div>
  );
}

const RisingReaction = memo(({ flight, controller }: OverlayProps & { flight: ReactionFlight }) => {
  const { key, seq, from, reaction } = flight;
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const rising = box.current?.animate(keyframesOf(seq), { duration: 3400 });
    rising?.addEventListener('finish', () => controller.remove(key));
    return () => rising?.cancel();
  }, [key, seq, controller]);

  const { label, emoji } = reaction;
  return (
    <>
      <span className="visually-hidden">
        {from ? t('ptt.reactions.from', { name: from, label }) : t('ptt.reactions.fromNobody', { label })}
      </span>
      <div ref={box} className={styles.flight} data-testid="ptt-rising-reaction" aria-hidden="true">
        <span className={styles.emoji}>{emoji}</span>
        {from && <span className={styles.from}>{from}</span>}
      </div>
    </>
  );
});

const steps = 50;

/** Worked out once and left to the browser, so that no script runs while somebody presses to talk. */
function keyframesOf(seq: number): Keyframe[] {
  const at = flightPath(seq);
  const standsStill = wantsLessMotion();
  return Array.from({ length: steps + 1 }, (_, step) => {
    const { x, y, scale, rotation } = at(standsStill ? 0.5 : step / steps);
    return {
      opacity: at(step / steps).opacity,
      transform: `translate(${x * 100}cqw, ${y * -100}cqh) rotate(${rotation}rad) scale(${scale})`,
    };
  });
}
