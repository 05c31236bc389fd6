/*
 * Orders version texts piece by piece, to tell whether the running build has reached a given
 * version.
 */
import { appVersion } from '../../host/appVersion.ts';

/** Compares version texts with this build, over all their pieces and the build number. */
export const WhichBuildIsThis = {
  alreadyHere(version: string): boolean {
    return (
      /^\d+([.+-][0-9A-Za-z]+)*$/.test(version.trim()) && !WhichBuildIsThis.isBehind(appVersion, version)
    );
  },

  isBehind(one: string, other: string): boolean {
    const [a, b] = [parts(one), parts(other)];
    for (let index = 0; index < Math.max(a.length, b.length); index++) {
      // A missing piece counts as 0, so 1.6 equals 1.6.0; pieces are compared as numbers, so 1.9
      // is behind 1.10.
      const difference = (a[index] ?? 0) - (b[index] ?? 0);
      if (difference !== 0) return difference < 0;
    }
    return false;
  },
};

function parts(version: string): number[] {
  return version
    .trim()
    .split(/[.+-]/)
    .map((piece) => Number(piece.replace(/\D/g, '')));
}
