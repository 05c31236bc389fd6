import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Browser, Page } from 'playwright-core';
import { build } from 'vite';
import { arriveAt, press, signIn } from '../../e2e/steps.ts';
import { AppInTest } from '../../server/account/AppInTest.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { watchTalks } from './watchTalks.ts';

export async function measureTalking(server: PracticeServer, browser: Browser) {
  const newPage = async () => {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
    const page = await context.newPage();
    await page.addInitScript(watchTalks);
    return page;
  };
  const app = async (handle: string) => {
    const page = await newPage();
    await arriveAt(page, server);
    await signIn(page, handle);
    await press(page, 'Join a channel to start talking');
    const floor = page.getByTestId('ptt-floor-status');
    await floor.getByText('Nobody is speaking.').waitFor();
    await floor.evaluate((element) => {
      new MutationObserver(() => {
        const says = (words: string) => element.textContent.includes(words);
        if (says('You are speaking')) window.talk.granted ??= performance.now();
        if (says('Nobody is speaking')) window.talk.released ??= performance.now();
      }).observe(element, { subtree: true, childList: true, characterData: true });
    });
    return page;
  };
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      target: 'chrome120',
      rollupOptions: { input: join(import.meta.dirname, 'bareClient.ts') },
    },
  });
  const [chunk] = 'output' in built ? built.output : [];
  const code = chunk?.type === 'chunk' ? chunk.code : '';
  const bare = async (handle: string) => {
    const page = await newPage();
    // Any page of the server's will do, but the app.
    await page.goto(`${server.origin}/api/customer/v1/config`);
    await page.addScriptTag({ type: 'module', content: code });
    const device = new AppInTest(server);
    await device.signIn(handle);
    const requested_scope = { channel_id: '12', operation: 'push_to_talk', media_intent: 'push_to_talk' };
    const { data } = await device.ask('/rtc/admission', { requested_scope });
    await page.evaluate((token) => window.joinBare('12', token), String(data.rtc_admission_token));
    return page;
  };
  const pairs = {
    app: [await app('amara'), await app('jonas')] as const,
    bare: [await bare('amara'), await bare('jonas')] as const,
  };
  await wait(3000);
  for (const [name, [speaker, listener]] of Object.entries(pairs)) {
    const results = [];
    for (let i = 0; i < 15; i++) results.push(await talk(speaker, listener));
    console.log(name, 'granted', results.map((r) => Math.round(r.granted)).join(' '));
    console.log(name, 'heard', results.map((r) => Math.round(r.heard)).join(' '));
  }
}

async function talk(speaker: Page, listener: Page) {
  for (const page of [speaker, listener]) await page.evaluate(() => void (window.talk = {}));
  await speaker.mouse.move(195, 420);
  await speaker.mouse.down();
  const time = (page: Page, what: 'pressed' | 'granted' | 'heard' | 'released') =>
    page
      .waitForFunction((what) => (window.talk[what] ? performance.timeOrigin + window.talk[what] : 0), what)
      .then((handle) => handle.jsonValue());
  const granted = await time(speaker, 'granted');
  const pressed = await time(speaker, 'pressed');
  const heard = await time(listener, 'heard');
  await speaker.mouse.up();
  await time(speaker, 'released');
  await wait(400);
  return { granted: granted - pressed, heard: heard - pressed };
}
