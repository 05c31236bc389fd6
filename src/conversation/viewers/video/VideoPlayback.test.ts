import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../../../host/appLifecycle.ts';
import { MediaServerInTest, slowly } from '../../../media/MediaServerInTest.fixture.ts';
import { OnTheAir } from '../../../voice/OnTheAir.ts';
import { VideoPlayback } from './VideoPlayback.ts';
import type { VideoToPlay } from './VideoToPlay.ts';

let server: MediaServerInTest;
beforeEach(async () => {
  server = await MediaServerInTest.start();
});

/** Plays whatever it is given but the word "junk". */
function videoElement() {
  // Has just what the playback touches. `play` and `pause` send their events, since the playback
  // learns from those whether it is playing.
  const element = Object.assign(new EventTarget(), {
    paused: true,
    buffered: [],
    loaded: [] as string[],
    play: () => Object.assign(element, { paused: false }).dispatchEvent(new Event('play')),
    pause: () => Object.assign(element, { paused: true }).dispatchEvent(new Event('pause')),
    // Pauses without an event, so a reload that should play has to call `play` again.
    load: () => Object.assign(element, { paused: true }),
    removeAttribute() {},
  });
  // The spy remembers the Blob behind the latest address, from which the `src` setter reads the
  // content.
  const made = vi.spyOn(URL, 'createObjectURL');
  return Object.defineProperty(element, 'src', {
    // The event comes only after the text has been read, when the playback is already listening
    // for it.
    async set() {
      const text = await new Response(made.mock.lastCall?.[0] as Blob).text();
      element.loaded.push(text);
      element.dispatchEvent(new Event(text === 'junk' ? 'error' : 'loadeddata'));
    },
  });
}

function play(more: Partial<VideoToPlay> = {}) {
  const playback = new VideoPlayback({ messageId: 7, title: '', from: '/7', ...more }, server.visit());
  const element = videoElement();
  const close = playback.playIn(element as unknown as HTMLVideoElement);
  onTestFinished(close);
  // An error wins over playing, as it does on the page.
  const shown = () => playback.state.value.error || (playback.state.value.isPlaying ? 'playing' : 'still');
  return { playback, element, close, shows: (what: string) => expect.poll(shown).toBe(what) };
}

// A local file needs no request, and closing releases the one address made for it.
it('plays a video that is still being sent from its file, and leaves no address behind', async () => {
  const released = vi.spyOn(URL, 'revokeObjectURL');
  const { shows, close } = play({ messageId: 0, localFile: new Blob(['own']) });
  await shows('playing');
  close();
  expect([server.asked.length, released.mock.calls.length]).toEqual([0, 1]);
});

// No address and no file gives the first sentence; a file that the element rejects gives the
// second.
it.each([
  [{ from: '' }, 'That video could not be played here.'],
  [{ localFile: new Blob(['junk']) }, 'That video could not be played. Try again.'],
])('says why %j does not play', (video, sentence) => play(video).shows(sentence));

// `tryAgain` gives back the one automatic retry. The first break while playing uses it up, so the
// second ends in an error, and "film" has been loaded exactly twice.
it('tries again when asked to, and once by itself when playing breaks', async () => {
  server.answer = () => new Response('', { status: 503 });
  const { playback, element, shows } = play();
  await shows('That video could not be fetched. Try again.');
  server.answer = () => new Response('film');
  playback.tryAgain();
  await shows('playing');
  element.dispatchEvent(new Event('error'));
  await shows('playing');
  element.dispatchEvent(new Event('error'));
  await shows('That video stopped playing. Try again.');
  expect(element.loaded).toEqual(['film', 'film']);
});

it('does not start a paused video by itself when it is loaded again', async () => {
  const { playback, element, shows } = play({ localFile: new Blob(['film']) });
  await shows('playing');
  playback.pause();
  element.dispatchEvent(new Event('error'));
  // Waits for the second load to be ready; checking `paused` sooner would prove nothing.
  await expect.poll(() => [element.loaded.length, playback.state.value.isReady]).toEqual([2, true]);
  expect(element.paused).toBe(true);
});

it('stops while its viewer talks, whom everybody would hear it behind', async () => {
  const { shows } = play({ localFile: new Blob(['film']) });
  await shows('playing');
  const air = OnTheAir.instance;
  // `OnTheAir` is shared, so the hold is given back for the tests that follow.
  onTestFinished(() => air.hold('floor', null));
  // A voice that arrives leaves the video playing; only an open microphone pauses it.
  air.hold('floor', 'voiceArriving');
  await shows('playing');
  air.hold('floor', 'microphoneOpen');
  await shows('still');
});

it('stops as the phone is put away, and plays on behind another tab', async () => {
  const { shows } = play({ localFile: new Blob(['film']) });
  await shows('playing');
  // The lifecycle is shared as well, and would otherwise stay paused.
  onTestFinished(() => appLifecycle.next('resumed'));
  // "hidden" alone does not pause; "paused" does.
  appLifecycle.next('hidden');
  await shows('playing');
  appLifecycle.next('paused');
  await shows('still');
});

it('says that a video is slow, and plays it all the same when it has come', async () => {
  // With `shouldAdvanceTime` the fake clock also runs on by itself, so that polling still works.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const body = slowly(4);
  server.answer = () => body.response;
  const { shows } = play();
  // The sentence depends on a download being under way, so the clock jumps only after the request
  // was made. The jump is as long as the playback waits before it complains.
  await expect.poll(() => server.asked.length).toBe(1);
  await vi.advanceTimersByTimeAsync(40_000);
  await shows('That video is taking a long time to arrive.');
  body.send('film');
  body.end();
  await shows('playing');
});

// With `keep` false nobody needs the rest of the file, so closing has to abort the request itself.
// The poll makes sure that there is one to abort.
it('stops the download of a video that may not be kept when it closes', async () => {
  server.answer = () => slowly(4).response;
  const { close } = play({ keep: false });
  await expect.poll(() => server.asked.length).toBe(1);
  close();
  expect(server.asked[0]?.signal.aborted).toBe(true);
});
