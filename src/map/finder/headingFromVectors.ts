import type { Vector } from '../../host/channels/compassChannel.ts';
import { normaliseDegrees } from '../../host/greatCircle.ts';

/** Where the device's upper edge points, in any tilt: degrees clockwise from magnetic north. */
export function headingFromVectors([mx, my, mz]: Vector, [gx, gy, gz]: Vector): number | null {
  const [eastX, eastY, eastZ] = [my * gz - mz * gy, mz * gx - mx * gz, mx * gy - my * gx];
  const gravity = Math.hypot(gx, gy, gz);
  if (Math.hypot(eastX, eastY, eastZ) < 0.0001 || gravity < 0.0001) return null;
  const northY = (gz * eastX - gx * eastZ) / gravity;
  const degrees = (Math.atan2(eastY, northY) * 180) / Math.PI;
  return Number.isNaN(degrees) ? null : normaliseDegrees(degrees);
}
