import { appLanguageController } from './appLanguageController.ts';
import { startTexts } from './startTexts.ts';
import type { AnyTextKey, PlaceholderOf, TextKey } from './TextKey.ts';
import { addTexts, findText } from './textTable.ts';

addTexts('en', startTexts);

/** Several names and the like are a list: each of them may be written in another direction. */
export type TextValue = string | number | readonly string[];

/** What goes in for the placeholders of a text: `{ name: 'Ada' }` for "{name}". */
export type TextValues = Readonly<Record<string, TextValue>>;

const rightToLeft = new Set(['ar', 'fa', 'he', 'ps', 'ur']);

/** The texts of one language. Code that must speak a fixed one makes its own. */
export class PttLocalizations {
  readonly locale: string;
  readonly language: string;

  constructor(locale: string) {
    this.locale = locale;
    this.language = languageOf(locale);
  }

  /** The texts in the app's language. */
  static of(): PttLocalizations {
    return ofTheApp;
  }

  /** A key that has no text is shown as it is. */
  text(key: string): string {
    return findText(this.language, key) ?? key;
  }

  format(key: string, values: TextValues): string {
    return fillIn(this.text(key), values);
  }

  versionMessage(force: boolean, version: string): string {
    return this.format(force ? 'update.forceMessage' : 'update.optionalMessage', { version });
  }

  get textDirection(): 'ltr' | 'rtl' {
    return PttLocalizations.directionFor(this.locale);
  }

  static directionFor(locale: string): 'ltr' | 'rtl' {
    return rightToLeft.has(languageOf(locale)) ? 'rtl' : 'ltr';
  }

  /** The first supported locale of the same language, otherwise the first one. */
  static resolve(locale: string | undefined, supported: readonly [string, ...string[]]): string {
    const language = locale && languageOf(locale);
    return supported.find((candidate) => languageOf(candidate) === language) ?? supported[0];
  }
}

const isWrittenFromRightToLeft = (text: string): boolean => /[\u0590-\u08ff\ufb1d-\ufefc]/.test(text);

/**
 * Values go in as they are: whoever is called "{n}" keeps that name. One that is written from right to left would turn
 * what stands around it, and a position be read the wrong way round: so each of them then stands by itself.
 */
export function fillIn(text: string, values: TextValues): string {
  const standsByItself = [text, ...Object.values(values)].some((one) =>
    isWrittenFromRightToLeft(String(one)),
  );
  const written = (value: string) => (standsByItself ? `\u2068${value}\u2069` : value);
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    const value = (Object.hasOwn(values, name) ? values[name] : null) ?? placeholder;
    return typeof value === 'number' ? String(value) : [value].flat().map(written).join(', ');
  });
}

/** Old codes are read as today's: "iw" is "he". */
function languageOf(locale: string): string {
  return new Intl.Locale(locale).language;
}

let ofTheApp = new PttLocalizations(appLanguageController.value);
appLanguageController.subscribe((locale) => {
  ofTheApp = new PttLocalizations(locale);
});

/** A text in the app's language: `t('exit.title')`, `t('signOut.toOtherAccount', { name })`. */
export function t(key: TextKey): string;
export function t<K extends AnyTextKey>(
  key: K,
  values: Readonly<Record<PlaceholderOf<K>, TextValue>>,
): string;
export function t(key: string, values: TextValues = {}): string {
  return ofTheApp.format(key, values);
}
