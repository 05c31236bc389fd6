/*
 * Builds calls from the server's JSON and reads the finished sentence. A repeated name is said
 * once, even from another socket, and U+3164, which draws nothing, counts as no name.
 */
import { expect, it } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { SosModel } from '../channel/records/SosModel.ts';
import { whoNeedsHelp } from './whoNeedsHelp.ts';

it.each([
  [[], null],
  [['Mei', 'Kofi', 'Mei'], 'Mei, Kofi needs help'],
  [['Mei', '\u3164'], 'Mei, Someone needs help'],
  [['\u3164'], 'Emergency'],
])('names of %j everybody who calls for help, also whoever has no name to read', (names, words) => {
  const calls = names.flatMap((name, at) => SosModel.fromJson({ name, socket_id: `${at}` }) ?? []);
  expect(whoNeedsHelp(calls)).toBe(words);
});
