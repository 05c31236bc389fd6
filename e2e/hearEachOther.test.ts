/*
 * Checks that voices travel between real browser windows through the practice server, and that
 * nobody is heard who should not be. A small page is built, and the server hands it out;
 * `onTheChannel` opens it for somebody who is signed in and lets them join. The tests press and
 * release through `window.page`, ask the server who has the floor, and measure what was heard or
 * sent with the helpers from `sound.ts`. Server and browser serve the whole run, while windows and
 * programs are closed after each test.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import icons from 'unplugin-icons/vite';
import { build } from 'vite';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { AppInTest } from '../server/account/AppInTest.fixture.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { headlessChromium } from '../tools/chromium.ts';
import { countSound, heard, hearsMore, sendsNothing } from './sound.ts';

const channel = '11';

let folder: string;
let server: PracticeServer;
let browser: Browser;
/**
 * Members without a browser. A test that lets one join adds it here, and `afterEach` closes its
 * socket.
 */
const programs: MemberInTest[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvane-voice-'));
  await build({
    root: join(import.meta.dirname, 'pages/hearEachOther'),
    configFile: false,
    plugins: [icons({ compiler: 'jsx', jsx: 'react' })],
    logLevel: 'error',
    build: { outDir: folder, target: 'chrome120' },
  });
  const hard = { picturesAreTaken: true, ownStreamsAreTold: true };
  server = await PracticeServer.start({ port: 0, appFolder: folder, hard });
  // Comes after the server, because the browser's flags need the hash of the server's certificate
  // key.
  browser = await chromium.launch(await headlessChromium(server.identity.certificateKeyHash));
});
afterAll(async () => {
  await browser?.close();
  await server?.stop();
  await rm(folder, { recursive: true, force: true });
});
afterEach(async () => {
  // This covers the shared browser only. A test that launches another has to close it itself.
  for (const context of browser.contexts()) await context.close();
  // `splice(0)` empties the list as it hands over the members, so the next test does not close
  // them again.
  for (const { socket } of programs.splice(0)) socket.close();
});

/** Somebody on the channel, in a window of their own, with a microphone that beeps once a second. */
async function onTheChannel(handle: string, device = browser): Promise<Page> {
  // Signs in outside the page, which therefore only needs the admissions that are fetched for it
  // here.
  const app = new AppInTest(server);
  await app.signIn(handle);
  const page = await (await device.newContext()).newPage();
  const admission = async (channel_id: string) => {
    const requested_scope = { channel_id, operation: 'push_to_talk', media_intent: 'push_to_talk' };
    return (await app.ask('/rtc/admission', { requested_scope })).data;
  };
  // Set up before `goto`, so that the page's own script finds `admission` from its start.
  await page.exposeFunction('admission', admission);
  await countSound(page);
  await page.goto(server.origin);
  // JSON can stand in the expression below as it is, as an object literal.
  const first = JSON.stringify(await admission(channel));
  // Joining must not count as a touch, or the test about the first touch would have nothing left
  // to wait for.
  await untouched(page, `page.join('${channel}', '${handle}', ${first})`);
  return page;
}

/** What Playwright itself runs in a page, or answers to it, counts as a touch. */
async function untouched(page: Page, expression: string): Promise<unknown> {
  const devTools = await page.context().newCDPSession(page);
  // `awaitPromise` makes the call last until the page's promise has settled, and `returnByValue`
  // brings back the value itself. An error in the page arrives as `exceptionDetails`, not as a
  // rejection, hence the check below.
  const options = { expression, awaitPromise: true, returnByValue: true };
  const { result, exceptionDetails } = await devTools.send('Runtime.evaluate', options);
  expect(exceptionDetails).toBeUndefined();
  return result.value;
}

const press = (page: Page) => page.evaluate(() => window.page.press());
const release = (page: Page) => page.evaluate(() => window.page.release());

/** Whoever speaks, as the server sees it. */
const speaker = () => server.signaling.rooms.get(channel)?.talk?.member.name;

/**
 * The page notes each state of the floor in a list; the last one is the present state.
 */
const lastFloor = (page: Page) => page.evaluate(() => window.page.floor.at(-1));

it('lets two people hear each other, one after the other, and nobody who does not press', async () => {
  const [amara, jonas] = [await onTheChannel('amara'), await onTheChannel('jonas')];
  // Long enough for about two beeps, so a count of 0 means that the microphones are closed, not
  // that they had nothing to pick up.
  await wait(2000);
  expect([await heard(amara), await heard(jonas)]).toEqual([0, 0]);
  for (const [speaking, listening] of [
    [amara, jonas],
    [jonas, amara],
  ] as const) {
    await press(speaking);
    await hearsMore(listening);
    await release(speaking);
    // Asked without polling: once `release` is over, the server must already have freed the floor.
    expect(speaker()).toBeUndefined();
    await sendsNothing(speaking);
  }
});

it.each([
  ['at once', 0],
  ['late', 1500],
])('sends nobody their own voice, though they learn %s that it is theirs', async (_when, after) => {
  server.disturb('ptt-create-producer', { after });
  const amara = await onTheChannel('amara');
  // Longer than the 1500 ms by which the answer may be late, so the voice is set up in both cases
  // before the count is taken.
  await wait(3000);
  const before = await heard(amara);
  await press(amara);
  await wait(1000);
  // Amara is alone on the channel, so the first member is her.
  const [member] = server.signaling.rooms.get(channel)?.members.values() ?? [];
  // Shows that there is a voice at all. Without it, the empty list on the next line would prove
  // nothing.
  expect(member?.media?.producerId).toEqual(expect.any(String));
  expect(member?.media?.router.heardBy(member.media.receiveTransportId)).toEqual([]);
  expect(await heard(amara)).toBe(before);
});

it.each<[string, (program: MemberInTest) => Promise<unknown>]>([
  ['a picture', (program) => program.speak(1, { kind: 'video' })],
  ['a voice whose program calls it :', (program) => program.speak(1, { cname: ':' })],
  [
    'a voice in a codec that no browser knows',
    async (program) => {
      // Speaks normally first. Then the server's answer about receiving a voice is replaced by one
      // that names a codec unknown to browsers.
      await program.speak();
      const codecs = [{ mimeType: 'audio/SILK', payloadType: 100, clockRate: 16_000 }];
      const rtpParameters = { codecs, encodings: [{ ssrc: 1 }], mid: '0' };
      server.disturb('ptt-create-consumer', { body: { id: 'silk', rtpParameters } });
    },
  ],
])('lets people hear whoever comes after %s', async (_what, sends) => {
  // Joins before both windows, so its stream is already there when they arrive and has to be coped
  // with before Amara's voice.
  const program = await MemberInTest.join(server, 'mei');
  programs.push(program);
  await sends(program);
  const jonas = await onTheChannel('jonas');
  await wait(1000);
  const amara = await onTheChannel('amara');
  await press(amara);
  await hearsMore(jonas);
});

it('lets a higher rank cut in, and tells a lower one who speaks', async () => {
  const [amara, jonas] = [await onTheChannel('amara'), await onTheChannel('jonas')];
  await press(jonas);
  await hearsMore(amara);
  await press(amara);
  await hearsMore(jonas);
  await sendsNothing(jonas);
  // Jonas lets go and presses again while Amara still has the floor. His second press must be
  // refused and leave her speaking.
  await release(jonas);
  await press(jonas);
  expect([speaker(), await lastFloor(jonas)]).toEqual(['amara', 'busy']);
});

it('closes the microphone after ten fast presses', async () => {
  const [amara, jonas] = [await onTheChannel('amara'), await onTheChannel('jonas')];
  // Runs inside the page, so that no round trip stretches the pauses. They grow from 0 to 45 ms,
  // 225 ms altogether.
  await amara.evaluate(async () => {
    const ends: Promise<void>[] = [];
    for (let time = 0; time < 10; time++) {
      // Not awaited, so that a release can come while its press is still under way. The promises
      // are collected, and an error in one of them still fails the test.
      ends.push(window.page.press());
      await new Promise((resolve) => setTimeout(resolve, time * 5));
      ends.push(window.page.release());
    }
    await Promise.all(ends);
  });
  expect(speaker()).toBeUndefined();
  await sendsNothing(amara);
  expect(await lastFloor(amara)).toBe('my released');

  await press(amara);
  await hearsMore(jonas);
});

it('gives back a floor that is granted when the button has long come up', async () => {
  const amara = await onTheChannel('amara');
  // While the sound is still being set up, the service tells who speaks, and the app would set it right at once.
  await sendsNothing(amara);
  // The floor is granted as usual, but the page hears of it 1.5 seconds later, long after the
  // release.
  server.disturb('user-pushed-ptt-button', { after: 1500 });
  // As if the release had overtaken the press.
  server.disturb('user-released-ptt-button', { body: { status: 'idle' } });
  // Awaiting the press here would put the release after the grant, and the case would be gone.
  const answered = press(amara);
  await release(amara);
  // The server first sees Amara as speaker although her button is up. Only the page can put that
  // right, once the late answer arrives.
  await expect.poll(speaker).toBe('amara');
  await answered;
  await expect.poll(speaker).toBeUndefined();
  expect(await amara.evaluate(() => window.page.floor)).not.toContain('my granted');
  await sendsNothing(amara);
});

it('frees the floor when the speaker closes the page', async () => {
  const amara = await onTheChannel('amara');
  await press(amara);
  expect(speaker()).toBe('amara');
  await amara.close();
  await expect.poll(speaker).toBeUndefined();
});

it('closes the microphone and frees the floor when the speaker loses the network, and comes back silent', async () => {
  const [amara, jonas] = [await onTheChannel('amara'), await onTheChannel('jonas')];
  await press(amara);
  await hearsMore(jonas);
  await amara.context().setOffline(true);
  // Server and page each have to notice the loss for themselves, so both get up to 20 seconds.
  await expect.poll(speaker, { timeout: 20_000 }).toBeUndefined();
  await expect.poll(() => lastFloor(amara), { timeout: 20_000 }).toBe('reconnecting');
  await amara.context().setOffline(false);
  await expect.poll(() => lastFloor(amara), { timeout: 20_000 }).toBe('idle');
  // She never released the button, yet the microphone must not open again by itself when the
  // network returns.
  await sendsNothing(amara);

  await press(amara);
  await hearsMore(jonas);
});

it('plays the voices from the first touch on, to somebody who only listens', async () => {
  // Takes the usual settings but drops the flags about autoplay and the fake permission dialog,
  // then asks for the policy that wants a touch before any sound.
  const { args, ...settings } = await headlessChromium(server.identity.certificateKeyHash);
  const strict = await chromium.launch({
    ...settings,
    args: [
      ...args.filter((flag) => !/^--(use-fake-ui|autoplay)/.test(flag)),
      '--autoplay-policy=document-user-activation-required',
    ],
  });
  try {
    const [amara, jonas] = [await onTheChannel('amara'), await onTheChannel('jonas', strict)];
    await press(amara);
    // Asked through `untouched`, since an ordinary `evaluate` would be the very touch that the
    // page waits for.
    const waits = () => untouched(jonas, 'page.waitsForATouch()');
    await expect.poll(waits, { timeout: 10_000 }).toBe(true);
    // More than one beep long, so 0 means that the sound is held back.
    await wait(1500);
    expect(await untouched(jonas, 'sound.heard()')).toBe(0);
    await jonas.mouse.click(10, 10);
    await hearsMore(jonas);
    expect(await waits()).toBe(false);
  } finally {
    await strict.close();
  }
});
