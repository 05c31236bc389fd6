/*
 * Holds back a spoken sentence about the person's own SOS, changes the state of that SOS
 * meanwhile, then lets speech through and compares what was heard. The sentence must be dropped
 * once it has become untrue, and still come where it explains an end that the person did not ask
 * for.
 */
import { BehaviorSubject } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { pass, speechInTest } from '../../speech/SpeechInTest.fixture.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { speakCuesWith } from '../sayOutLoud.ts';
import { OwnSos, type OwnSosKind } from './OwnSos.ts';
import { sayOfOwnSos } from './sayOfOwnSos.ts';

afterEach(() => {
  speakCuesWith(null);
  AccountVisit.current.next(null);
  vi.useRealTimers();
});

it.each([
  ['not confirmed, then heard', 'sos.notConfirmedAloud', 'waiting', 'live', []],
  ['not confirmed, then ended', 'sos.notConfirmedAloud', 'waiting', 'none', []],
  ['cancelled', 'sos.headsetCancelled', 'none', 'none', ['SOS cancelled.']],
  ['stopped, and read', 'sos.stopped', 'stopped', 'none', []],
  ['stopped with the session', 'sos.stopped', 'stopped', 'none', ['Your SOS has stopped'], 'signed out'],
] as const)(
  'says of an SOS what is still true when it can be said: %s',
  async (_what, key, stands, becomes, said, isSignedOut?: 'signed out') => {
    vi.useFakeTimers();
    const { tts, air, heard } = speechInTest(await memoryPrefs());
    speakCuesWith((words, cue) => tts.speakCue(words, cue));
    const visit = new AccountVisit({ scopeId: 'amara', accountId: '1', serverId: '' });
    AccountVisit.current.next(isSignedOut ? null : visit);
    const ownSos = new BehaviorSubject<OwnSos>(OwnSos.none);
    // An unchanged kind emits nothing, so in the cancelled case, none to none, `until` never fires
    // and the words are spoken.
    const become = (kind: Exclude<OwnSosKind, 'notSent'>) =>
      kind !== ownSos.value.kind && ownSos.next({ kind });
    // This has to come before sayOfOwnSos subscribes: its skip(1) drops the state found then, and
    // only later ones can silence the words.
    become(stands);
    air.hold('talk', 'microphoneOpen');
    void sayOfOwnSos(key, ownSos);
    await pass(1000);
    become(becomes);
    air.hold('talk', null);
    await pass(5000);
    expect(heard).toEqual(said);
  },
);
