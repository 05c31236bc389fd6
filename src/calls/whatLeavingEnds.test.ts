/*
 * Checks which warning wins before a channel is left, adding one cause after another to a quiet
 * channel.
 */
import { expect, it } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { whatLeavingEnds } from './whatLeavingEnds.ts';

it('names whoever needs help on the channel before anything else, and their own SOS before that', async () => {
  const { ownSos, sosCalls, isAlone } = aQuietChannel(await memoryPrefs());
  // Each stage is tried with a usual sentence and with none, as a colleague's SOS is told only
  // beside a sentence.
  const words = () => ['You leave it.', ''].map((usual) => whatLeavingEnds('Harbour', usual));
  expect(words()).toEqual(['You leave it.', '']);
  sosCalls.next([{ room: 'harbour', name: 'Mei', socketId: 'm', latitude: null, longitude: null }]);
  expect(words()).toEqual(['Mei needs help. You leave it.', '']);
  ownSos.next({ kind: 'live' });
  // The person's own SOS is told even where the usual text is empty, and Mei's is no longer named
  // first.
  for (const said of words()) expect(said).toMatch(/^You are calling for help. If you leave Harbour/);
  isAlone.next(true);
  for (const said of words()) expect(said).toMatch(/^Nobody else is on Harbour/);
  // Somebody may have come during the break.
  ownSos.next({ kind: 'unconfirmed' });
  for (const said of words()) expect(said).toMatch(/^You are calling for help/);
});
