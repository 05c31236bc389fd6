/**
 * Says in Persian that the map did not load.
 */
export const map = {
  tilesUnavailable: 'نقشه بارگذاری نشد. اتصال خود را بررسی کنید و دوباره امتحان کنید.',
} as const;
