/** The language that the device is set to, or null if it names none. */
export function deviceLanguage(): string | null {
  const tag = globalThis.navigator?.language?.trim().replaceAll('_', '-') ?? '';
  return tag === '' || tag === 'und' ? null : tag;
}
