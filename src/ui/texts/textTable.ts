/** The texts of some areas: `{ password: { tooShort: '…' } }` holds the text of the key `password.tooShort`. */
export type Texts = Readonly<Record<string, string | Readonly<Record<string, string>>>>;

const tables = new Map<string, Map<string, string>>();

/** Texts that a part of the app brings along when it is loaded. */
export function addTexts(language: string, texts: Texts): void {
  const table = tables.get(language) ?? new Map<string, string>();
  tables.set(language, table);
  for (const [area, entry] of Object.entries(texts)) {
    if (typeof entry === 'string') table.set(area, entry);
    else for (const [rest, text] of Object.entries(entry)) table.set(`${area}.${rest}`, text);
  }
}

export function findText(language: string, key: string): string | undefined {
  return tables.get(language)?.get(key) ?? tables.get('en')?.get(key);
}
