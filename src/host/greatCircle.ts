const earthDiameterMetres = 12_742_017.6;

const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** The same direction, from 0 up to but not including 360. */
export function normaliseDegrees(degrees: number): number {
  return ((degrees % 360) + 360) % 360;
}

/** In which direction the shortest way sets out, clockwise from north. */
export function bearingDegrees(fromLat: number, fromLon: number, toLat: number, toLon: number): number {
  const [from, to, across] = [radians(fromLat), radians(toLat), radians(toLon - fromLon)];
  const east = Math.sin(across) * Math.cos(to);
  const north = Math.cos(from) * Math.sin(to) - Math.sin(from) * Math.cos(to) * Math.cos(across);
  return normaliseDegrees((Math.atan2(east, north) * 180) / Math.PI);
}

export function distanceMetres(fromLat: number, fromLon: number, toLat: number, toLon: number): number {
  const haversine =
    Math.sin(radians(toLat - fromLat) / 2) ** 2 +
    Math.cos(radians(fromLat)) * Math.cos(radians(toLat)) * Math.sin(radians(toLon - fromLon) / 2) ** 2;
  // Between opposite ends of the earth, rounding can carry it over 1.
  const a = Math.min(1, haversine);
  return earthDiameterMetres * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a));
}
