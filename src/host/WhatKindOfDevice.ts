import { isTabletSide, ScreenMeasure } from './ScreenMeasure.ts';

export type DeviceKind = 'android_phone' | 'android_tablet';

let kind: DeviceKind | undefined;

/** Learnt once: a tablet whose window shrinks later stays a tablet to the server. */
export const WhatKindOfDevice = {
  async current(): Promise<DeviceKind> {
    kind ??= isTabletSide(ScreenMeasure.now().windowShortestDp ?? 0) ? 'android_tablet' : 'android_phone';
    return kind;
  },

  guessedNow(): DeviceKind {
    return kind ?? 'android_phone';
  },
};
