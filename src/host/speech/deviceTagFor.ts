const preferredTags = new Map(
  [
    'fa-IR',
    'en-US',
    'ar-SA',
    'tr-TR',
    'ru-RU',
    'zh-CN',
    'ja-JP',
    'ko-KR',
    'de-DE',
    'fr-FR',
    'es-ES',
    'it-IT',
  ].map((tag) => [primaryOf(tag), tag]),
);

/** Also the older codes of a language, which some engines still use. */
const nearestLanguages = new Map(
  Object.entries({
    prs: ['fa'],
    yue: ['zh'],
    nb: ['no', 'nn'],
    nn: ['no', 'nb'],
    no: ['nb', 'nn'],
    he: ['iw'],
    iw: ['he'],
    yi: ['he', 'iw'],
    id: ['in'],
    in: ['id'],
    fil: ['tl'],
    tl: ['fil'],
  }),
);

/** Engines also write "fa_IR". */
export function withHyphens(tag: string): string {
  return tag.trim().replaceAll('_', '-');
}

/** "fa" of "FA_ir". */
export function primaryOf(tag: string): string {
  return withHyphens(tag).toLowerCase().replace(/-.*/, '');
}

/** The region that is meant when only the language is named. */
export function preferredTagFor(primary: string): string {
  return preferredTags.get(primary.toLowerCase()) ?? primary.toLowerCase();
}

/** Which of the device's tags reads the wanted one, spelt as the device spells it. */
export function deviceTagFor(wanted: string, tags: Iterable<string>): string | null {
  const primary = primaryOf(wanted);
  if (!primary) return null;
  const ofTheLanguage = [...tags].filter((tag) => primaryOf(tag) === primary).sort();
  const equalTo = (other: string) =>
    ofTheLanguage.find((tag) => withHyphens(tag).toLowerCase() === withHyphens(other).toLowerCase());
  return equalTo(wanted) ?? equalTo(preferredTagFor(primary)) ?? ofTheLanguage[0] ?? null;
}

/** The tag of a related language, for a device that lacks the wanted one. */
export function closestDeviceTagFor(wanted: string, tags: readonly string[]): string | null {
  const nearest = nearestLanguages.get(primaryOf(wanted)) ?? [];
  return nearest.map((language) => deviceTagFor(language, tags)).find((tag) => tag !== null) ?? null;
}
