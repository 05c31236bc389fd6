/** When a shake calls for help. The thresholds are in g. */
export interface ShakeSettings {
  readonly enabled: boolean;
  /** One threshold, `magG`, in place of one for each axis. */
  readonly simpleMode: boolean;
  readonly magG: number;
  readonly xG: number;
  readonly yG: number;
  readonly zG: number;
}

export const lightestShake = 2.5;
export const hardestShake = 12;

export const defaultShakeSettings: ShakeSettings = {
  enabled: true,
  simpleMode: true,
  magG: 7,
  xG: 7,
  yG: 7,
  zG: 7.2,
};
