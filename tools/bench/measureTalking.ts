import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type LaunchOptions, type Page } from 'playwright-core';
import { middleOf } from '../../e2e/locating.ts';
import { comeOnTheChannel, hold, talkButton } from '../../e2e/talking.ts';
import { fillConversation } from '../../server/chat/verbs.fixture.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { supportAsks } from '../../server/support/verbs.fixture.ts';
import { gatherCrowd } from './gatherCrowd.ts';
import { type Measurement, median } from './Measurement.ts';
import { objectsInMemory } from './objectsInMemory.ts';
import { bareClient, loadBareClient, openPage, phone, signedInDevice, when } from './pages.ts';
import { asOnASlowPhone } from './slowPhone.ts';

/** Two people on a channel. */
interface Pair {
  speaker: Page;
  listener: Page;
  /** Where the speaker's talk button is. To look for it among 500 people keeps the page busy for a second. */
  button: [number, number];
}

const talks = 31;
/** A voice that comes back within two seconds is played later than others: players take the gap for a bad network. */
const pause = 1_500;
const pressesInAnHour = 600;
const pressesUntilWarm = 100;
const crowd = 500;
const messagesBeside = 80;
const channels = { app: '11', bare: '12' };
/** The list of people and the chat stand beside the talk button. */
const desktop = { width: 1280, height: 800 };

type Size = typeof phone;

/** Two people who talk with the app, beside two who have nothing but the libraries under it. A finger presses both. */
export function measureTalking(server: PracticeServer, options: LaunchOptions): Promise<Measurement[]> {
  return withPairs(server, options, phone, async (app, bare) => [
    ...(await measurePressesOnBothPhones(app, bare, 80)),
    {
      name: "Growth of the page's objects within an hour of talking",
      unit: 'MB',
      value: await growthWithinAnHour(app),
      bare: await growthWithinAnHour(bare),
      aim: 0,
    },
  ]);
}

/** The same presses with the same aims, while the list shows a crowd whose link reports keep coming. */
export function measureTalkingInACrowd(
  server: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  return withPairs(server, options, desktop, async (app, bare) => {
    const ends = Object.values(channels).map((channel) => gatherCrowd(server, channel, crowd - 2));
    try {
      for (const page of [app.speaker, app.listener]) {
        await page
          .locator('aside li')
          .nth(crowd - 2)
          .waitFor();
      }
      const presses = await measurePressesOnBothPhones(app, bare, 110);
      return presses.map((one) => ({ ...one, name: `${one.name}, among ${crowd}` }));
    } finally {
      for (const end of ends) end();
    }
  });
}

/** The same presses with the same aims, while both have the channel's conversation open beside the button. */
export function measureTalkingBesideTheChat(
  server: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  server.organisation.chat.pageSize = messagesBeside;
  fillConversation(
    server,
    'amara',
    { channel: channels.app },
    messagesBeside,
    (number) => `Post ${number} is manned.`,
  );
  return withPairs(server, options, desktop, async (app, bare) => {
    for (const page of [app.speaker, app.listener]) {
      await page.getByTestId('ptt-open-channel-chat').click();
      await page
        .locator('article[data-row]')
        .nth(messagesBeside - 1)
        .waitFor();
    }
    const presses = await measurePressesOnBothPhones(app, bare, 110);
    return presses.map((one) => ({ ...one, name: `${one.name}, beside the open chat` }));
  });
}

async function withPairs(
  server: PracticeServer,
  options: LaunchOptions,
  size: Size,
  measure: (app: Pair, bare: Pair) => Promise<Measurement[]>,
): Promise<Measurement[]> {
  const browser = await chromium.launch(options);
  try {
    const app = await pairOf(
      await openApp(browser, server, 'amara', size),
      await openApp(browser, server, 'jonas', size),
    );
    const code = await bareClient();
    const openBare = async (handle: string) =>
      loadBareClient(await openPage(browser), await signedInDevice(server, handle), code, {
        room: channels.bare,
      });
    const bare = await pairOf(await openBare('amara'), await openBare('jonas'));
    return await measure(app, bare);
  } finally {
    await browser.close();
  }
}

async function pairOf(speaker: Page, listener: Page): Promise<Pair> {
  return { speaker, listener, button: await middleOf(talkButton(speaker)) };
}

/** The same aims hold while support watches the speaker's log. */
export function measureTalkingWhileSupportWatches(
  server: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  return withPairs(server, options, phone, async (app, bare) => {
    const session = supportAsks(server.organisation, 'amara');
    // The request comes with the next presence report.
    await app.speaker.getByTestId('live-debug-allow').click({ timeout: 60_000 });
    await app.speaker.getByTestId('live-debug-bar').waitFor();
    const presses = await measurePresses(app, bare);
    if (!session.rows.some(({ name }) => name === 'floor.pressed'))
      throw new Error('No press reached support.');
    return presses.map((one) => ({ ...one, name: `${one.name}, with a session streaming` }));
  });
}

/** As fast as this machine, and then as slow as a cheap phone, where the floor is to be theirs within `aim` ms. */
async function measurePressesOnBothPhones(app: Pair, bare: Pair, aim: number): Promise<Measurement[]> {
  const presses = await measurePresses(app, bare);
  const pages = [app.speaker, app.listener, bare.speaker, bare.listener];
  const ends = await Promise.all(pages.map((page) => asOnASlowPhone(page)));
  // A listener's ear takes sounds that follow closely for one.
  await wait(pause);
  const slowPresses = await measurePresses(app, bare, aim);
  for (const end of ends) await end();
  return [...presses, ...slowPresses.map((one) => ({ ...one, name: `${one.name}, on a slow phone` }))];
}

async function measurePresses(app: Pair, bare: Pair, aim?: number): Promise<Measurement[]> {
  const times = { app: [await talk(app)], bare: [await talk(bare)] };
  for (let count = 1; count < talks; count++) {
    await wait(pause);
    times.app.push(await talk(app));
    await wait(pause);
    times.bare.push(await talk(bare));
  }
  const middle = (of: keyof typeof times, what: 'granted' | 'heard') =>
    median(times[of].map((one) => one[what]));
  const [granted, heard] = [middle('bare', 'granted'), middle('bare', 'heard')];
  return [
    {
      name: 'From the press to the floor',
      unit: 'ms',
      value: middle('app', 'granted'),
      bare: granted,
      aim: aim ?? granted + 10,
    },
    {
      name: 'From the press to the first sound at a colleague',
      unit: 'ms',
      value: middle('app', 'heard'),
      bare: heard,
      aim: heard + 30,
    },
  ];
}

async function openApp(browser: Browser, server: PracticeServer, handle: string, size: Size): Promise<Page> {
  const page = await openPage(browser, size);
  await comeOnTheChannel(page, server, handle);
  const floor = page.getByTestId('ptt-floor-status');
  await floor.getByText('Nobody is speaking.').waitFor();
  await floor.evaluate((element) => {
    const look = () => {
      if (element.textContent.includes('Nobody is speaking')) window.talk.released ??= performance.now();
    };
    new MutationObserver(look).observe(element, { subtree: true, childList: true, characterData: true });
  });
  return page;
}

/** How long it takes from the press until the floor is theirs, and until the other one hears the first sound. */
async function talk(pair: Pair): Promise<{ granted: number; heard: number }> {
  const { speaker, listener } = pair;
  await listener.evaluate(() => window.listenAnew());
  const letGo = await pressButton(pair);
  const [pressed, granted] = [await when(speaker, 'pressed'), await when(speaker, 'granted')];
  const heard = await when(listener, 'heard');
  await letGo();
  return { granted: granted - pressed, heard: heard - pressed };
}

/** Ends when the floor is theirs. Gives what gives it back. */
async function pressButton({ speaker, button }: Pair): Promise<() => Promise<void>> {
  await speaker.evaluate(() => {
    window.talk = {};
  });
  const letGo = await hold(speaker, button);
  await when(speaker, 'granted');
  return async () => {
    await speaker.evaluate(() => {
      delete window.talk.released;
    });
    await letGo();
    await when(speaker, 'released');
  };
}

async function growthWithinAnHour(pair: Pair): Promise<number> {
  let warm = 0;
  for (let count = 0; count < pressesInAnHour; count++) {
    if (count === pressesUntilWarm) warm = await objectMegabytes(pair.speaker);
    const letGo = await pressButton(pair);
    await letGo();
  }
  return (await objectMegabytes(pair.speaker)) - warm;
}

async function objectMegabytes(page: Page): Promise<number> {
  const objects = await objectsInMemory(page);
  return objects.reduce((sum, { bytes }) => sum + bytes, 0) / 1e6;
}
