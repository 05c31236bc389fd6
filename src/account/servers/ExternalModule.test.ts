/*
 * Looks up the text of each key and each capability word, and expects no result that still starts
 * like a key.
 */
import { expect, it } from 'vitest';
import { t } from '../../ui/texts/PttLocalizations.ts';
import '../../ui/texts/homeTexts.ts';
import { externalModules } from './ExternalModule.ts';

it('every module and what it can do has its texts', () => {
  for (const {
    capabilities,
    nameKey,
    kindKey,
    whatKey,
    summaryKey,
    connectKey,
    worksWithKey,
  } of externalModules) {
    const texts = [nameKey, kindKey, whatKey, summaryKey, connectKey, worksWithKey].map((key) => t(key));
    for (const word of capabilities) texts.push(t(`externalModules.cap.${word}`));
    // Filtering instead of counting makes a failure show which keys have no text.
    expect(texts.filter((text) => text.startsWith('externalModules.'))).toEqual([]);
  }
});
