/*
 * Remembers the asked tone and its end. No timer runs: `tone` compares the clock at each read, so
 * with `holdForSeconds` 30 it gives null from 30000 ms on.
 */
import type { HostWire } from './HostWire.ts';

export function ringer(wire: HostWire) {
  let ringing: { tone: string; until: number } | null = null;

  wire.answer('com.quenlo.corvane/ringer', {
    ring({ tone, holdForSeconds }) {
      ringing = { tone: String(tone), until: Date.now() + Number(holdForSeconds) * 1000 };
      return true;
    },
    chime: () => true,
    stop() {
      ringing = null;
    },
  });
  return {
    /** Null while the phone is silent. */
    get tone(): string | null {
      return ringing && Date.now() < ringing.until ? ringing.tone : null;
    },
  };
}
