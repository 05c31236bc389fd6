/*
 * Runs SpeechOutput against a practice server, with a stand-alone player and a device engine that
 * note what they are given. Each test calls start() for its own setup, makes messages that have a
 * recording, and asks say() which voice was heard. The clock is moved by hand, so that rests of
 * minutes pass at once, and the request counts show what came from memory.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { writes } from '../../../../server/chat/verbs.fixture.ts';
import { recording } from '../../../../server/speech/recordings.ts';
import { withARecording } from '../../../../server/speech/verbs.fixture.ts';
import { EngineInTest } from '../EngineInTest.fixture.ts';
import { SpeechOutput } from '../SpeechOutput.ts';
import { serverSpeechInTest } from './ServerSpeechInTest.fixture.ts';
import { serverSpeechPath } from './serverSpeechPath.ts';

afterEach(() => void vi.useRealTimers());
const pass = (milliseconds: number) => vi.setSystemTime(Date.now() + milliseconds);

async function start() {
  // Sets the clock to a fixed moment, so that only later calls move it and limits can be tested to
  // the millisecond.
  pass(0);
  const here = await serverSpeechInTest();
  const { server, store, player, played } = here;
  // An hour outlasts the ten minutes that the tests move the clock forward.
  const longAfter = new Date(Date.now() + 3_600_000).toISOString();
  await store.setStringValue('active_bootstrap_trust_expires_at', longAfter);
  const device = new EngineInTest('en-US');
  const output = new SpeechOutput(store, { device, player });

  function newMessage() {
    const { id } = withARecording(writes(server, 'amara', { to: 'jonas' }, 'Hello'));
    const path = `/messages/conversation/${id}/speech`;
    const serverSpeech = serverSpeechPath(id, true, 'conversation', { withName: true });
    const item = {
      text: 'Hello',
      level: 'normal',
      done: 0,
      emergencyAlertId: 0,
      language: null,
      voice: null,
      serverSpeech,
    } as const;
    return {
      item,
      path,
      fetches: () => server.requestsTo(path).length,
      /** Gives whose voice was heard. */
      async say() {
        await output.sayOne(item);
        // Taking the notes out leaves each call with its own only. If both voices were heard it
        // gives 'server,device', and if none was, the empty text.
        return [...played.splice(0).map(() => 'server'), ...device.said.splice(0).map(() => 'device')].join();
      },
    };
  }
  return { ...here, output, newMessage };
}

it("plays the server's recording in place of the device's voice, and keeps the last eight", async () => {
  const { server, output, played, newMessage } = await start();
  const [first, second] = [newMessage(), newMessage()];
  output.getTheServersVoiceReady(first.item);
  await output.sayOne(first.item);
  expect(played.splice(0)).toEqual([recording('conversation')]);
  // A single request shows that speaking used what was fetched ahead.
  expect(server.requestsTo(first.path)).toMatchObject([{ query: { name: '1' } }]);

  // The second and the six new ones make eight with the first, which is then played from memory.
  // The next new one is the ninth and pushes the first out, although it was just heard. The second
  // is still there, and the first has to be fetched again: two fetches against one.
  for (const one of [second, ...Array.from({ length: 6 }, newMessage), first, newMessage(), second, first]) {
    expect(await one.say()).toBe('server');
  }
  expect([first.fetches(), second.fetches()]).toEqual([2, 1]);
});

it.each(['refused', 'empty', 'unplayable'])(
  'leaves a recording that is %s alone for two minutes',
  async (fault) => {
    const { server, player, newMessage } = await start();
    const message = newMessage();
    // The player's failure is noted by ServerSpeech, the other two by the fetch, where a success
    // without bytes counts as a refusal.
    if (fault === 'unplayable') player.play.mockRejectedValueOnce(new Error('no decoder'));
    else server.disturb(message.path, { status: fault === 'empty' ? 200 : 404, body: '' });
    expect(await message.say()).toBe('device');
    // Only the failed key rests; another message is still fetched.
    expect(await newMessage().say()).toBe('server');
    pass(119_999);
    expect(await message.say()).toBe('device');
    // At 119,999 milliseconds the key still rests, at 120,000 it does not.
    pass(1);
    expect(await message.say()).toBe('server');
    expect(message.fetches()).toBe(2);
  },
);

// After 599,999 milliseconds, one more completes the ten minutes. The other case sets the clock
// back to before the refusal, which must not prolong the rest.
it.each([1, -3_600_000])(
  'asks nothing for ten minutes of a server that makes no speech, whatever the clock does (%i)',
  async (passes) => {
    const { server, newMessage } = await start();
    const [kept, later] = [newMessage(), newMessage()];
    await kept.say();
    server.organisation.speech.isOn = false;
    expect(await newMessage().say()).toBe('device');
    server.organisation.speech.isOn = true;
    pass(599_999);
    // What was kept plays on during the rest, while a new message goes to the device without a
    // request.
    expect([await kept.say(), await later.say(), later.fetches()]).toEqual(['server', 'device', 0]);
    pass(passes);
    expect(await later.say()).toBe('server');
  },
  15_000,
);

it('says nothing after a stop during the fetch, and keeps what it brought', async () => {
  const { output, holdBack, newMessage } = await start();
  const message = newMessage();
  const [held, saying] = [holdBack(message.path), message.say()];
  const answer = await held;
  // The stop comes while the answer is held back, so the bytes arrive for a call that is already
  // over.
  await output.stop();
  answer();
  expect([await saying, await message.say(), message.fetches()]).toEqual(['', 'server', 1]);
});

it('waits twelve seconds for a recording', async () => {
  const { holdBack, newMessage } = await start();
  const message = newMessage();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const [held, saying] = [holdBack(message.path), message.say()];
  const answer = await held;
  // The answer is still held back here, so only the end of the patience can bring in the device's
  // voice.
  await vi.advanceTimersByTimeAsync(12_000);
  expect(await saying).toBe('device');
  answer();
});

it("never lets one account hear another's recording or text", async () => {
  const { signIn, holdBack, played, newMessage } = await start();
  const [kept, underWay] = [newMessage(), newMessage()];
  await kept.say();
  const [held, saying] = [holdBack(underWay.path), underWay.say()];
  const answer = await held;
  await signIn('leila');
  answer();
  await expect(saying).rejects.toThrow('the account has changed');
  expect(played).toEqual([]);
  // Leila gets neither the recording kept for Jonas nor the one that arrived after the change,
  // since the recordings belong to a scope id.
  expect([await kept.say(), await underWay.say()]).toEqual(['device', 'device']);
});
