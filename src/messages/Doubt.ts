import { t } from '../ui/texts/PttLocalizations.ts';

/** What is known of something that may have gone wrong. */
export interface Doubt {
  /** Nobody knows, be it of this try or of an earlier one of the same thing. */
  readonly mayHaveArrived?: true;
  /** Tried again, the same thing arrives once all the same. Only who sees to that says so. */
  readonly comesOnce?: true;
}

export const wordsInDoubt = ({ comesOnce }: Doubt): string =>
  t(comesOnce ? 'action.comesOnce' : 'action.unsure');
