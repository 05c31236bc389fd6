import { appLanguageController } from './appLanguageController.ts';
import { PttLocalizations } from './PttLocalizations.ts';

/** The texts of other languages are fetched only where they are spoken. */
const packs: Readonly<Record<string, () => Promise<unknown>>> = {
  fa: () => import('./fa/persianTexts.ts'),
};

/** Brings the texts of the app's language, and lets the page run in its direction. Ends when they are there. */
export async function speakTheAppsLanguage(): Promise<void> {
  const { language, textDirection } = new PttLocalizations(appLanguageController.value);
  await packs[language]?.();
  const { documentElement: root } = document;
  root.lang = language;
  root.dir = textDirection;
}
