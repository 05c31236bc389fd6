/*
 * Tests `PronunciationSamples` with a test server, a recording player and a fake speech engine.
 * `start` ties them to one store, so the server's samples go through the player and the Chinese
 * one through `TtsService` to the device. Most checks are on the word that `play` answers with,
 * which tells why a sample was not heard.
 */
import { expect, it } from 'vitest';
import { recording } from '../../../../server/speech/recordings.ts';
import { TtsService } from '../../TtsService.ts';
import { EngineInTest } from '../EngineInTest.fixture.ts';
import { SpeechOutput } from '../SpeechOutput.ts';
import { serverSpeechInTest } from '../server/ServerSpeechInTest.fixture.ts';
import { builtInSamples, type PronunciationSample } from './PronunciationSample.ts';
import { PronunciationSamples } from './PronunciationSamples.ts';

async function start() {
  const here = await serverSpeechInTest();
  const device = new EngineInTest('en-US', 'zh-CN');
  const tts = new TtsService(here.store, { output: new SpeechOutput(here.store, { device }) });
  return { ...here, device, tts, samples: new PronunciationSamples(here.store, tts, here.player) };
}

/**
 * Relies on the order of `builtInSamples`.
 */
const [persian, english, mixed, chinese] = builtInSamples as [
  PronunciationSample,
  PronunciationSample,
  PronunciationSample,
  PronunciationSample,
];

it('offers what the server lists, and everything if it gives no list', async () => {
  const { server, samples } = await start();
  // Persian has a blank sentence and counts as unlisted; of the two English entries the later
  // wins, trimmed; the 1 for the mixed one is not `true`. Chinese is the device's own, and German
  // has no built-in sample, so both entries are ignored.
  const listed = [
    { language: 'fa', sentence: ' ', available: true },
    { language: 'en', sentence: 'Earlier.', available: false },
    { language: 'en', sentence: ' Later. ', available: true },
    { language: 'mixed', sentence: 'Both.', available: 1 },
    { language: 'zh', sentence: 'Not ours.', available: true },
    { language: 'de', sentence: 'Nein.', available: true },
  ];
  server.disturb('/speech/samples', { body: { samples: listed } });
  expect(await samples.offered()).toEqual([
    { ...persian, offeredHere: false },
    { ...english, text: 'Later.' },
    { ...mixed, text: 'Both.', offeredHere: false },
    chinese,
  ]);
  // With no list at all the built-in samples stay as they are, all offered; a list that lacks a
  // sample withdraws it.
  server.disturb('/speech/samples', { drop: true });
  expect(await samples.offered()).toEqual(builtInSamples);
});

it("plays the server's samples, the latest only, and tells why one is not heard", async () => {
  const { server, samples, holdBack, played, player } = await start();
  // The hold is placed before the Persian sample is asked for, so its download hangs until
  // `answer` is called.
  const [held, overtaken] = [holdBack('/speech/samples/fa'), samples.play(persian)];
  const answer = await held;
  // The English sample overtakes the one still loading, which ends as `stopped` without waiting
  // for its download.
  expect([await samples.play(english), await overtaken]).toEqual(['played', 'stopped']);
  answer();

  expect(await samples.play({ ...english, offeredHere: false })).toBe('notOnThisServer');
  player.play.mockRejectedValueOnce(new Error('no decoder'));
  expect(await samples.play(english)).toBe('wouldNotPlay');
  // English was played before, yet this failure is noticed: the sample is fetched again for each
  // play.
  server.disturb('/speech/samples/en', { status: 404, body: 'Not found' });
  expect(await samples.play(english)).toBe('couldNotDownload');
  server.organisation.speech.samples = [];
  expect(await samples.play(english)).toBe('notOnThisServer');
  // The list is still empty, but speech being off altogether is the reason that is told.
  server.organisation.speech.isOn = false;
  expect(await samples.play(english)).toBe('serverMakesNone');
  // One recording in all: neither the late Persian answer nor a failed attempt made a sound.
  expect(played).toEqual([recording('en')]);
}, 15_000);

it("has the device's voice read the Chinese one", async () => {
  const { samples, device, tts } = await start();
  // The device lists a zh-CN voice, but that is not enough while it gives no answer on whether the
  // language is installed.
  expect(await samples.play(chinese)).toBe('noVoiceOnThisPhone');
  device.isLanguageInstalled = async (tag) => tag === 'zh-CN';
  expect(await samples.play(chinese)).toBe('played');
  expect(device.said).toEqual([`zh-CN: ${chinese.text}`]);
  device.ends = 'refused';
  expect(await samples.play(chinese)).toBe('wouldNotPlay');
  await tts.settings.setEnabled(false);
  expect(await samples.play(chinese)).toBe('phoneSpeechOff');
}, 15_000);
