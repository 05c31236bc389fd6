import { charactersOf } from '../ui/charactersOf.ts';

/** Two letters that stand for somebody without a picture. */
export function initials(name: string): string {
  // "(Guest)" is no name.
  const [first, ...others] = name
    .replace(/\s+\(.*\)$/, '')
    .split(/\s+/)
    .filter(Boolean)
    .map(lettersOf);
  if (!first) return '?';
  const last = others.at(-1);
  return (last ? [first[0], last[0]] : first.slice(0, 2)).join('').toUpperCase();
}

const lettersOf = (word: string): string[] => Array.from(charactersOf(word), ({ segment }) => segment);
