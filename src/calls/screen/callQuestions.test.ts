/*
 * Follows a spoken question about leaving the channel through the person's own SOS, from its
 * countdown to its end, on a phone that is locked. The speaker is replaced by two lists, of words
 * said and of words taken back.
 */
import { from } from 'rxjs';
import { expect, it, onTestFinished } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { speakCuesWith } from '../../channel/sayOutLoud.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { callQuestions } from './callQuestions.tsx';

it('no longer says that an answer ends their SOS once that is over', async () => {
  const { ownSos } = aQuietChannel(await memoryPrefs());
  const { locked } = ThePhoneIsLocked.instance;
  locked.next(true);
  const said: string[] = [];
  const takenBack: string[] = [];
  speakCuesWith(async (words, { until }) => {
    said.push(words);
    // Without `until` the empty list never emits, so such words are never noted as taken back.
    from(until ?? []).subscribe(() => takenBack.push(words));
  });
  onTestFinished(() => {
    locked.next(false);
    speakCuesWith(null);
  });
  ownSos.next({ kind: 'counting' });
  // Not waited for, as nobody answers the question here.
  void callQuestions.leaveToAnswer('Harbour');
  // Going from countdown to live must neither repeat the words nor take them back.
  ownSos.next({ kind: 'live' });
  const ofTheSos = expect.stringMatching(/^You are calling for help/);
  expect([said, takenBack]).toEqual([[ofTheSos], []]);
  ownSos.next(OwnSos.none);
  expect([said, takenBack]).toEqual([
    [ofTheSos, expect.stringMatching(/^Taking this call means leaving Harbour/)],
    [ofTheSos],
  ]);
});
