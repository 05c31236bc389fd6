/*
 * Keeps what the app asks of the screen. Each `allow` replaces the whole list, and only a literal
 * true keeps the screen out of captures.
 */
import { readList } from '../../src/host/readers.ts';
import type { HostWire } from './HostWire.ts';

export function screen(wire: HostWire) {
  const phone = {
    /** None: it turns every way. */
    orientations: [] as unknown[],
    isKeptOutOfCaptures: false,
  };
  wire.answer('corvane/screen_orientation', {
    allow({ orientations }) {
      phone.orientations = readList(orientations);
      return true;
    },
  });
  wire.answer('corvane/screen_security', {
    setSecure({ secure }) {
      phone.isKeptOutOfCaptures = secure === true;
    },
  });
  return phone;
}
