/*
 * Sends real sound through the server's voice router between three browser windows and measures
 * who receives it. Each window pairs a page, where the sound runs, with a member in this process
 * who talks to the voice service; functions exposed to the page join the two. A bundled script
 * gives the page its speaking and listening side. The speaker has to produce first, since the
 * listeners need the producer's id to consume it.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright-core';
import { build } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { PracticeServer } from '../server/PracticeServer.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { headlessChromium } from '../tools/chromium.ts';

let server: PracticeServer;
let browser: Browser;

beforeAll(async () => {
  // Port 0 lets the system pick a free one. The server starts before the browser, which needs the
  // hash of the server's certificate at launch.
  server = await PracticeServer.start({ port: 0 });
  browser = await chromium.launch(await headlessChromium(server.identity.certificateKeyHash));
});
afterAll(async () => {
  // Either may be unset if the start failed halfway, and the other still has to be closed.
  await browser?.close();
  await server?.stop();
});

it('carries sound from one window to the others, and a whisper to one of them only', async () => {
  const script = await pageScript();
  const speaker = await openWindow('amara', 'sendTransportOptions', script);
  const friend = await openWindow('mei', 'recvTransportOptions', script);
  const other = await openWindow('jonas', 'recvTransportOptions', script);
  const heard = ({ page }: OpenWindow) => page.evaluate(() => window.heard());
  // The measured energy is a running total, so any rise above the first reading is sound that
  // arrived since.
  const hearsMore = async (listener: OpenWindow) => {
    const before = await heard(listener);
    await expect.poll(() => heard(listener), { timeout: 20_000 }).toBeGreaterThan(before);
  };

  // Browsers offer the microphone to secure contexts only, so speaking would fail for this reason
  // first.
  expect(await speaker.page.evaluate(() => window.isSecureContext)).toBe(true);
  const producerId = await speaker.page.evaluate(() => window.speak());
  for (const listener of [friend, other]) {
    await listener.page.evaluate((id) => window.listen(id), producerId);
    await hearsMore(listener);
  }

  await speaker.member.ask('ptt-whispering', { target: friend.member.id });
  // What is on its way still arrives.
  await wait(500);
  // By packets, not by sound: a player lets the last sound fade out for as long as it likes.
  const packets = () => other.page.evaluate(() => window.packets());
  const before = await packets();
  // If no packet had ever come, the equal counts below would prove nothing.
  expect(before).toBeGreaterThan(0);
  await hearsMore(friend);
  await wait(1500);
  // While the friend goes on hearing, not one more packet may reach the other window.
  expect(await packets()).toBe(before);

  // They speak on to somebody who has gone.
  friend.member.socket.disconnect();
  // The whisper ends because its target left. The sound must not fall back to everybody then; the
  // others hear the speaker again only after a new push of the button.
  await speaker.member.hears('ptt-end-whispering');
  await wait(1500);
  expect(await packets()).toBe(before);
  await speaker.member.ask('user-pushed-ptt-button');
  await hearsMore(other);
});

/**
 * Taken from the function's result, so that the member and page types need no second declaration.
 */
type OpenWindow = Awaited<ReturnType<typeof openWindow>>;

/** The sound runs in the page, the talk with the voice service here. */
async function openWindow(
  handle: string,
  way: 'sendTransportOptions' | 'recvTransportOptions',
  script: string,
) {
  const member = await MemberInTest.join(server, handle);
  const page = await (await browser.newContext()).newPage();
  await page.exposeFunction('rtpCapabilities', () => member.welcome.routerRtpCapabilities);
  // A window either sends or receives, so one set of transport options from the member's welcome
  // is enough.
  await page.exposeFunction('createTransport', () => member.welcome[way]);
  await page.exposeFunction('connect', (transportId: string, dtlsParameters: object) =>
    member.ask('ptt-connect-transport', { transportId, dtlsParameters }),
  );
  await page.exposeFunction('produce', async (transportId: string, rtpParameters: object) => {
    const { id } = await member.ask('ptt-create-producer', { transportId, kind: 'audio', rtpParameters });
    return id;
  });
  await page.exposeFunction('consume', (transportId: string, producerId: string, rtpCapabilities: object) =>
    member.ask('ptt-create-consumer', { transportId, producerId, rtpCapabilities }),
  );
  // The page is opened for its origin, which makes it a secure context. The script has to follow,
  // since loading a page would wipe the functions it puts on the window; the exposed ones outlast
  // the navigation.
  await page.goto(`${server.origin}/api/customer/v1/branch`);
  await page.evaluate(script);
  return { member, page };
}

async function pageScript(): Promise<string> {
  // Nothing is written to disk: the bundle stays in memory. The 'iife' format yields one plain
  // script without imports, which can be evaluated as a string.
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      lib: {
        entry: fileURLToPath(new URL('voiceRouterPage.ts', import.meta.url)),
        formats: ['iife'],
        name: 'page',
      },
    },
  });
  const [output] = Array.isArray(built) ? built : [];
  return output?.output[0].code ?? '';
}
