/*
 * Takes one browser window through two accounts and checks both what is announced and what stays
 * in storage. It signs in amara, adds mei, switches back to amara and then removes mei. The trace
 * gathered from the console gives the order of events, while a search of everything the page keeps
 * shows which stores still mention an account's id. Rows, a queue and a cache are planted under
 * each account's scope first, so that finding nothing after the removal means something.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { arriveAt, channelsOf, eventually, isIn, openAccount, press, signIn } from './steps.ts';
import { accountInForce, everythingKeptBy } from './storedBy.ts';
import { keepsTheApp, practice } from './support.ts';

const here = practice({ voice: false });

interface Told {
  what: string;
  subjects: string[];
  why?: string;
  was_in_force?: boolean;
}

/** What the subjects are told of accounts, by the app's trace. */
function listenTo(page: Page): Told[] {
  // The list is handed out at once, still empty, and fills as the page logs. Whoever reads it has
  // to poll, and has to listen before the first sign-in or miss the first 'came'.
  const told: Told[] = [];
  page.on('console', (line) => {
    const text = line.text();
    // A console line may carry words before its JSON, so parsing starts at the first brace.
    if (/"what":"account\.(came|left)"/.test(text)) told.push(JSON.parse(text.slice(text.indexOf('{'))));
  });
  return told;
}

/**
 * An event without a reason reads 'came'. One with the reason 'removed' and a false was_in_force
 * reads 'removed, not in force'.
 */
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
    // The row counts only once its transaction completes. The connection is closed after that,
    // since an open one would hold up a later deletion or upgrade of the database.
    await new Promise((resolve) => writing.addEventListener('complete', resolve));
    opening.result.close();
  }, scope);
  return id;
}

/** The stores in which a name or a value tells of this account. */
async function storesThatKnow(page: Page, id: string): Promise<string[]> {
  // The boundary keeps an id from matching where it merely begins a longer one, as 7 does in 71.
  const mention = new RegExp(`${id}\\b`);
  const stores = (await everythingKeptBy(page))
    .filter((text) => mention.test(text))
    .map((text) => text.split('/')[0] ?? '');
  return [...new Set(stores)].sort();
}

it('tells every subject of each visit and leaving, and keeps nothing of a removed account', async () => {
  const page = await here.newWindow(keepsTheApp);
  const told = listenTo(page);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  const amara = await settleIn(page, 'Amara Okafor', 'Valley team');

  await openAccount(page);
  await press(page, 'Add account');
  await page.getByRole('button', { name: /^Back to / }).waitFor();
  await signIn(page, 'mei');
  const mei = await settleIn(page, 'Mei Chen', 'Medics');
  await openAccount(page);
  await press(page, /^Amara Okafor/);
  await isIn(page, 'Amara Okafor');
  const allStores = ['caches', 'channels', 'plain', 'secure'];
  // Without this look beforehand, the empty list after the removal would prove nothing.
  expect(await storesThatKnow(page, mei)).toEqual(allStores);

  await openAccount(page);
  await press(page, 'Remove account: Mei Chen');
  await press(page, 'Remove');
  await eventually(() => storesThatKnow(page, mei)).toEqual([]);
  expect(await storesThatKnow(page, amara)).toEqual(allStores);

  // Amara comes, is left by switching, mei comes and is left in turn, amara comes back, and mei is
  // removed while amara's account is in force.
  await eventually(() => story(told)).toEqual([
    'came',
    'switched',
    'came',
    'switched',
    'came',
    'removed, not in force',
  ]);
  for (const { subjects } of told)
    expect(subjects).toEqual(expect.arrayContaining(['account', 'channel', 'chat']));
});
