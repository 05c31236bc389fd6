/*
 * Reduces rights, switch and voices to one state, where the first match wins: a denied account
 * stays denied even during loading.
 */
import type { LanguageChoiceState } from './LanguageChoice.ts';

export type ReadAloudState = 'loading' | 'success' | 'empty' | 'denied' | 'disabled' | 'error';

export function readAloudState(
  allowed: boolean,
  enabled: boolean,
  { loading, error, languages }: LanguageChoiceState,
): ReadAloudState {
  if (!allowed) return 'denied';
  if (loading) return 'loading';
  if (!enabled) return 'disabled';
  // Comes before the empty check, because a failed listing also leaves the languages empty.
  if (error) return 'error';
  return languages.length === 0 ? 'empty' : 'success';
}
