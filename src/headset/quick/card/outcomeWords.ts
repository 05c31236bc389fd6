import { PttLocalizations } from '../../../ui/texts/PttLocalizations.ts';

/** What a press did. A later version's word has no text yet, and is shown as its key. */
export const outcomeWords = (word: string): string => PttLocalizations.of().text(`livedebug.o.${word}`);
