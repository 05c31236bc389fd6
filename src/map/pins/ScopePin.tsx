/*
 * Draws one person on the map as a button with a dot, a symbol and a name. pinLook decides what
 * the person's state means; here its answer only becomes CSS variables, data attributes and ring
 * spans, and a tap goes straight to the caller.
 */
import type { CSSProperties } from 'react';
import CallIcon from '~icons/material-symbols/call-rounded';
import PersonIcon from '~icons/material-symbols/person-rounded';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { MapPoint } from '../MapPoint.ts';
import { pinLook } from './pinLook.ts';
import styles from './ScopePin.module.css';

const symbols = { sos: <SosIcon />, call: <CallIcon />, person: <PersonIcon /> };

/** The middle of the dot is the middle of the pin: the name hangs below it. */
export function ScopePin({ person, onTap }: { person: MapPoint; onTap: () => void }) {
  const { dot, symbol, isTalking, pulse } = pinLook(person);
  // Without a pulse the accent falls back to the dot's colour, so both variables are set either
  // way. They differ on one's own pin while on air: blue dot, green accent.
  const colours: Record<`--${string}`, string> = { '--dot': dot, '--accent': pulse?.colour ?? dot };
  return (
    <button
      type="button"
      className={styles.pin}
      style={colours as CSSProperties}
      data-symbol={symbol}
      data-testid={`pin-${person.userId}`}
      aria-label={`${person.name}, ${MapPoint.subtitle(person)}`}
      onClick={onTap}
    >
      {pulse?.rings === 2 && <span className={styles.outerRing} />}
      {pulse && <span className={styles.ring} />}
      <span className={styles.dot} data-talking={isTalking || undefined}>
        {symbols[symbol]}
      </span>
      <span className={styles.name} dir="auto">
        {person.name}
      </span>
    </button>
  );
}
