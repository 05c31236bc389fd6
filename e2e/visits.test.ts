import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { arriveAt, channelsOf, eventually, isIn, openAccount, press, signIn } from './steps.ts';
import { accountInForce, everythingKeptBy } from './storedBy.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

interface Told {
  what: string;
  subjects: string[];
  why?: string;
  was_in_force?: boolean;
  elsewhere?: boolean;
}

/** What a window's subjects are told of accounts, by its trace. */
function listenTo(page: Page): Told[] {
  const told: Told[] = [];
  page.on('console', (line) => {
    const text = line.text();
    if (/"what":"account\.(came|left)"/.test(text)) told.push(JSON.parse(text.slice(text.indexOf('{'))));
  });
  return told;
}

const story = (told: Told[]) =>
  told.map(({ why, was_in_force }) => (why ? `${why}${was_in_force ? '' : ', not in force'}` : 'came'));

/** The id of the account in force, once it has rows, a queue and a cache under its scope. */
async function settleIn(page: Page, name: string, channel: string): Promise<string> {
  await isIn(page, name);
  await eventually(() => channelsOf(page)).toContain(channel);
  const { id, scope } = await accountInForce(page);
  await page.evaluate(async (scope) => {
    await (await caches.open(`media::${scope}`)).put('/picture', new Response('face'));
    const opening = indexedDB.open('corvane_settings');
    await new Promise((resolve) => opening.addEventListener('success', resolve));
    const writing = opening.result.transaction('plain', 'readwrite');
    writing.objectStore('plain').put({ type: 'strings', value: ['unsent'] }, `some_queue::${scope}`);
    await new Promise((resolve) => writing.addEventListener('complete', resolve));
    opening.result.close();
  }, scope);
  return id;
}

/** The stores in which a name or a value tells of this account. */
async function storesThatKnow(page: Page, id: string): Promise<string[]> {
  const mention = new RegExp(`${id}\\b`);
  const stores = (await everythingKeptBy(page))
    .filter((text) => mention.test(text))
    .map((text) => text.split('/')[0] ?? '');
  return [...new Set(stores)].sort();
}

it('tells every subject of each visit and leaving, in both windows, and keeps nothing of a removed account', async () => {
  const page = await here.newWindow();
  const told = listenTo(page);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  const amara = await settleIn(page, 'Amara Okafor', 'Valley team');
  const other = await page.context().newPage();
  const toldThere = listenTo(other);
  await other.goto(here.server.origin);
  await isIn(other, 'Amara Okafor');

  await openAccount(page);
  await press(page, 'Add account');
  await page.getByRole('button', { name: /^Back to / }).waitFor();
  await signIn(page, 'mei');
  const mei = await settleIn(page, 'Mei Chen', 'Medics');
  await eventually(() => story(toldThere)).toEqual(['came', 'switched', 'came']);

  // Left open, this question about Mei would sign Amara out.
  await isIn(other, 'Mei Chen');
  await openAccount(other);
  await press(other, 'Sign out');
  await other.getByRole('dialog', { name: 'Sign out?' }).waitFor();
  await openAccount(page);
  await press(page, /^Amara Okafor/);
  await isIn(page, 'Amara Okafor');
  await eventually(() => toldThere).toHaveLength(5);
  await eventually(() => other.getByRole('dialog').count()).toBe(0);
  const allStores = ['caches', 'channels', 'plain', 'secure'];
  expect(await storesThatKnow(page, mei)).toEqual(allStores);

  await openAccount(page);
  await press(page, 'Remove account: Mei Chen');
  await press(page, 'Remove');
  await eventually(() => storesThatKnow(page, mei)).toEqual([]);
  expect(await storesThatKnow(page, amara)).toEqual(allStores);

  for (const [lines, elsewhere] of [
    [told, false],
    [toldThere, true],
  ] as const) {
    await eventually(() => story(lines)).toEqual([
      'came',
      'switched',
      'came',
      'switched',
      'came',
      'removed, not in force',
    ]);
    for (const line of lines) {
      expect(line.subjects).toEqual(expect.arrayContaining(['account', 'channel', 'chat']));
      if (line.why) expect(line.elsewhere).toBe(elsewhere);
    }
  }
});
