import compat, { type CompatStatement, type Identifier } from '@mdn/browser-compat-data' with {
  type: 'json',
};

/**
 * The first Chromium that has something, by the name that TypeScript gives it: `CloseWatcher`, `URL.parse`. A key of the
 * form `.bytes` has the first that has it anywhere, for what TypeScript keeps in a part of an interface.
 */
export function versionsByName(): Map<string, number> {
  const versions = new Map<string, number>();
  const note = (name: string, version: number) =>
    versions.set(name, Math.min(version, versions.get(name) ?? Number.POSITIVE_INFINITY));
  for (const [owner, feature] of Object.entries<Identifier>(compat.api)) {
    const { __compat, ...members } = feature;
    if (__compat) note(owner, firstChromium(__compat));
    for (const [key, member] of Object.entries(members)) {
      if (!member.__compat || key.endsWith('_event')) continue;
      const name = key.replace(/_static$/, '');
      for (const key of [`${owner}.${name}`, `.${name}`]) note(key, firstChromium(member.__compat));
    }
  }
  return versions;
}

/** Infinity where it needs a flag, or none has it. Some things are on phones only. */
export function firstChromium({ support }: CompatStatement): number {
  const versions = [support.chrome ?? [], support.chrome_android ?? []]
    .flat()
    .filter(({ flags, prefix, alternative_name }) => !flags && !prefix && !alternative_name)
    .map(({ version_added }) => Number(String(version_added).replace('≤', '')) || Number.POSITIVE_INFINITY);
  return Math.min(...versions);
}
