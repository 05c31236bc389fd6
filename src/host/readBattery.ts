/**
 * Turns the browser's battery level and charging flag into whole percent and one of three states.
 */
declare global {
  interface Navigator {
    /** `level` runs from 0 to 1. */
    getBattery?(): Promise<{ readonly level: number; readonly charging: boolean }>;
  }
}

export interface Battery {
  readonly percent: number;
  readonly state: 'full' | 'charging' | 'discharging';
}

/** Null where the browser doesn't tell. */
export async function readBattery(): Promise<Battery | null> {
  const battery = await navigator.getBattery?.().catch(() => null);
  // Put this way round, the check turns NaN away too.
  if (!battery || !(battery.level >= 0 && battery.level <= 1)) return null;
  // At 0.996 it is still `charging`, though the percentage rounds to 100.
  const plugged = battery.level === 1 ? 'full' : 'charging';
  return { percent: Math.round(battery.level * 100), state: battery.charging ? plugged : 'discharging' };
}
