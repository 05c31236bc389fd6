import { readObject, readText } from '../../../host/readers.ts';
import { withHyphens } from '../../../host/speech/deviceTagFor.ts';

/** The tags of the voices that an engine lists, installed or not. Some engines list bare tags. */
export function voiceTagsIn(voices: readonly unknown[]): string[] {
  return tagsIn(
    voices.map((voice) => {
      if (typeof voice === 'string') return /^[a-z]{2}[-_][A-Z]{2}$/.test(voice) ? voice : null;
      const { locale, language } = readObject(voice) ?? {};
      return locale ?? language;
    }),
  );
}

export function installedTagsIn(voices: readonly unknown[]): string[] {
  const isInstalled = (voice: Record<string, unknown> | null) =>
    voice !== null && !/notinstalled/i.test(String(voice.features));
  return voiceTagsIn(voices.map(readObject).filter(isInstalled));
}

/** Each once. */
export function tagsIn(languages: readonly unknown[]): string[] {
  return [...new Set(languages.map((one) => withHyphens(readText(one) ?? '')).filter(Boolean))];
}
