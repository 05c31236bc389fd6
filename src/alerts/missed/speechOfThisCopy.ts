// A page without screens has loaded no texts, and an emergency alert begins with one.
import '../../ui/texts/homeTexts.ts';
import { getIt } from '../../services.ts';
import { TtsService } from '../../speech/TtsService.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

let visitor: TtsService | undefined;

/** The app's own speech service; in a page that runs beside the app, one that gives way to it. */
export function speechOfThisCopy(store: SharedPrefsStorageService): TtsService {
  if (getIt.has(TtsService)) return getIt.get(TtsService);
  visitor ??= TtsService.visiting(store);
  return visitor;
}
