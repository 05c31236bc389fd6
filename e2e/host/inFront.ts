import type { HostWire } from './HostWire.ts';

/** Whether the app is in front. The page stays in sight for Chromium all the same. */
export function inFront(wire: HostWire) {
  const tell = wire.events('corvane/in_front', () => phone.isInFront);
  const phone = {
    isInFront: true,

    turn(isInFront: boolean): Promise<void> {
      phone.isInFront = isInFront;
      wire.lastAttended = isInFront ? Number.POSITIVE_INFINITY : Date.now();
      return tell(isInFront);
    },
  };
  return phone;
}
