import type { CDPSession, Page } from 'playwright-core';
import { expect } from 'vitest';
import { writes } from '../server/chat/verbs.fixture.ts';
import { addPerson, personCalled } from '../server/organisation/people.ts';
import type { Person } from '../server/organisation/records.ts';
import { openConversation, touchPhone } from './chatting.ts';
import { arriveAt, signIn, tab } from './steps.ts';
import type { practice } from './support.ts';

/** A phone that ends the page's process while people press things, and what they find when they open the app again. */

type Here = ReturnType<typeof practice>;

/** Up to when the phone leaves the page alone, once something was pressed. */
const moments = {
  'as it is pressed': async () => {},
  'as the request goes out': (page: Page, path: string) => page.waitForRequest(`**${path}`),
  'as the answer comes': (page: Page, path: string) => page.waitForResponse(`**${path}`),
} as const;

type Moment = keyof typeof moments;

/** Somebody, and the colleague whom they write to and call. */
export interface Two {
  readonly who: Person;
  readonly peer: Person;
}

export interface Press {
  readonly what: string;
  /** What it asks the server for. Null where nothing is pressed: then all moments are one. */
  readonly path: string | null;
  /** Up to the press. */
  begin?(page: Page, two: Two): Promise<unknown>;
  press(page: Page, two: Two): Promise<unknown>;
  /** What holds once the app was opened again, whatever had got through. */
  holds(page: Page, two: Two): Promise<unknown>;
}

/** Each in its turn, at all moments. For each moment there are two people and a phone of their own. */
export async function killOver(here: Here, presses: readonly Press[]): Promise<void> {
  await Promise.all((Object.keys(moments) as Moment[]).map((moment) => pressAll(here, presses, moment)));
}

async function pressAll(here: Here, presses: readonly Press[], moment: Moment) {
  const { server } = here;
  const { organisation } = server;
  const { panelCode, password } = personCalled(organisation, 'amara');
  const add = (name: string) => addPerson(organisation, name, { panelCode, password });
  const two: Two = { who: add('Robin Vale'), peer: add(`Alex ${moment}`) };
  for (const { id, members } of organisation.channels) if (id === '11') members.push(two.who.id, two.peer.id);
  writes(server, two.peer.handle, { to: two.who.handle }, 'The bridge is closed');

  let page = await here.newWindow({
    ...touchPhone,
    permissions: ['microphone', 'geolocation'],
    geolocation: { latitude: 47, longitude: 11 },
  });
  await arriveAt(page, server);
  await signIn(page, two.who.handle);
  for (const one of presses) {
    if (one.path === null && moment !== 'as it is pressed') continue;
    try {
      page = await killOverOne(page, one, moment, two);
    } catch (cause) {
      throw new Error(`Killed over ${one.what}, ${moment}`, { cause });
    }
  }
}

/** Gives the page in which the app was opened again. */
async function killOverOne(page: Page, { path, begin, press, holds }: Press, moment: Moment, two: Two) {
  await begin?.(page, two);
  const tools = await page.context().newCDPSession(page);
  const time = moments[moment](page, path ?? '');
  await press(page, two);
  await time;
  const next = await killAndOpenAgain(page, tools);
  await holds(next, two);
  return next;
}

/** Its process ends at once, and no code of the page runs any more. */
async function killAndOpenAgain(page: Page, tools: CDPSession): Promise<Page> {
  const { origin } = new URL(page.url());
  const killed = page.waitForEvent('crash');
  void tools.send('Page.crash').catch(() => {});
  await killed;
  const another = await page.context().newPage();
  await page.close();
  await another.goto(origin);
  return another;
}

/** For what the opened app does in its own time. A busy machine takes its own to open it. */
export async function becomesTrue(
  page: Page,
  look: () => boolean | Promise<boolean>,
  timeout = 20_000,
): Promise<void> {
  await tab(page, 'Me').waitFor();
  await expect.poll(look, { timeout }).toBe(true);
}

export const inTheChat = (page: Page, { peer }: Two) => openConversation(page, peer.name);
