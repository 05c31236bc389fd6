/*
 * Draws the finder's compass: a ring of ticks and letters, an arrow towards the colleague, and the
 * distance in the middle. The ring turns by the heading and the arrow by the reading's turn, so
 * both must come from the same heading to agree. The same reading is put into words for screen
 * readers, at a slower pace than the picture changes.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { distanceLabel } from '../../places/distanceLabel.ts';
import styles from './CompassDial.module.css';
import type { Direction, FinderReading } from './FinderGuidance.ts';

interface CompassDialProps {
  /** Without it, north is up. */
  heading: number | null;
  reading: FinderReading;
  /** The distance is to the middle of an area. */
  isRough: boolean;
}

/**
 * 0, 15 and so on to 345 degrees; those divisible by 90 are marked as main ticks.
 */
const ticks = Array.from({ length: 24 }, (_, index) => index * 15);
/**
 * In clockwise order, since the index times 90 is each letter's place on the ring.
 */
const letters = ['N', 'E', 'S', 'W'];

const turned = (degrees: number): CSSProperties => ({ rotate: `${degrees}deg` });

/** The ring turns so that N points north; the arrow points at the colleague. */
export function CompassDial({ heading, reading, isRough }: CompassDialProps) {
  // Against the heading: facing 70°, the ring turns by -70°, which brings E from 90° to 20°, just
  // where the arrow to a colleague in the east points. Each letter is turned back by the same
  // amounts to stay upright.
  const rotation = -(heading ?? 0);
  const direction = reading.trust === 'nothing' ? null : reading;
  return (
    <div className={styles.dial}>
      <div className={styles.ring} style={turned(rotation)} aria-hidden="true" data-testid="finder-ring">
        {ticks.map((degrees) => (
          <i
            key={degrees}
            className={styles.tick}
            data-main={degrees % 90 === 0 || undefined}
            style={turned(degrees)}
          />
        ))}
        {letters.map((letter, quarter) => (
          <div
            key={letter}
            className={styles.letter}
            data-north={quarter === 0 || undefined}
            style={turned(quarter * 90)}
          >
            <span style={turned(-rotation - quarter * 90)}>{letter}</span>
          </div>
        ))}
      </div>
      {direction && (
        <div
          className={styles.arrow}
          style={turned(direction.turn ?? direction.bearing)}
          data-trust={direction.unsureBy === null ? direction.trust : 'stale'}
          data-testid="finder-arrow"
        />
      )}
      {direction && <SaidNowAndThen words={inWords(direction)} />}
      <div className={styles.middle} data-testid="finder-distance">
        <strong>
          {direction
            ? `${isRough || direction.unsureBy !== null ? '~' : ''}${distanceLabel(direction.distance, { accuracy: direction.accuracyMetres })}`
            : '-'}
        </strong>
        {direction && <small>{`${Math.round(direction.bearing) % 360}°  magnetic`}</small>}
      </div>
    </div>
  );
}

/**
 * Clockwise in steps of 45°, as `inWords` picks by index.
 */
const ways = [
  'straight ahead',
  'ahead to the right',
  'to the right',
  'behind you to the right',
  'behind you',
  'behind you to the left',
  'to the left',
  'ahead to the left',
];

/**
 * Rounds to the nearest eighth of a circle: a turn of 100° gives 2, "to the right". 340° gives 8,
 * which the remainder brings back to 0, "straight ahead". Without a compass the bearing is told
 * instead, where 359.6 becomes 0 and not 360.
 */
function inWords({ distance, accuracyMetres, turn, bearing }: Direction): string {
  const way = turn === null ? `at ${Math.round(bearing) % 360}°` : ways[Math.round(turn / 45) % 8];
  return `${distanceLabel(distance, { accuracy: accuracyMetres })}, ${way}`;
}

const saidEvery = 8_000;

/** For whoever finds their way by ear. Each step would be told, were it said as it changes. */
function SaidNowAndThen({ words }: { words: string }) {
  // The timer's callback is made once and would keep seeing the first words; through the ref it
  // reads those of the latest render.
  const latest = useRef(words);
  useLayoutEffect(() => {
    latest.current = words;
  });
  const [said, say] = useState(words);
  // No dependencies, so that new words don't restart the eight seconds. With frequent changes a
  // restarted timer might never fire.
  useEffect(() => {
    const saying = setInterval(() => say(latest.current), saidEvery);
    return () => clearInterval(saying);
  }, []);
  return (
    <p className="visually-hidden" role="status">
      {said}
    </p>
  );
}
