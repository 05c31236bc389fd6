import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { PracticeServer } from '../server/PracticeServer.ts';

/** A small phone, a large one, a tablet and a desktop, in pixels. */
export const sizes = [
  [360, 640],
  [390, 844],
  [768, 1024],
  [1440, 900],
] as const;

/** What people do on the app's pages, by what they see there. */

export const sees = (page: Page, words: string | RegExp) => page.getByText(words).first().waitFor();

export const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).click();

/** Each value goes into the field of this label. */
export async function fill(page: Page, values: Record<string, string>): Promise<void> {
  for (const [label, value] of Object.entries(values))
    await page.getByLabel(label, { exact: true }).fill(value);
}

/** Opens the app for the first time, up to the server's sign-in form. */
export async function arriveAt(page: Page, server: PracticeServer): Promise<void> {
  await page.goto(server.origin);
  await chooseServer(page, server.origin);
}

export async function chooseServer(page: Page, address: string): Promise<void> {
  await fill(page, { 'Server URL': address });
  await press(page, 'Next');
}

/** With the password that nearly everybody has on a practice server. */
export async function signIn(page: Page, Email: string, Password = 'clearskies'): Promise<void> {
  await fill(page, { Email, Password });
  await press(page, 'Sign in');
}

/** Closes the window, and opens the app in another one of the same browser. */
export async function openAnew(page: Page): Promise<Page> {
  const next = await page.context().newPage();
  const { origin } = new URL(page.url());
  await page.close();
  await next.goto(origin);
  return next;
}

/** The page of the one who is in. */
export const isIn = (page: Page, name: string) =>
  page.getByRole('main', { name: `Signed in as ${name}`, exact: true }).waitFor();

/** An entry of the dock, the side navigation or the watch's bar. */
export const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Sections' }).getByRole('button', { name, exact: true });

export const openTab = (page: Page, name: 'Chat' | 'Users' | 'Talk' | 'Map' | 'Me') =>
  tab(page, name).click();

/** What one can do with the accounts of this device is on the "me" tab. */
export const openAccount = (page: Page) => openTab(page, 'Me');

export async function signOut(page: Page): Promise<void> {
  await openAccount(page);
  await press(page, 'Sign out');
  await page.getByRole('dialog', { name: 'Sign out?' }).getByRole('button', { name: 'Sign out' }).click();
}

/** The person's channels in their order, with what they may not do there. */
export async function channelsOf(page: Page): Promise<string[]> {
  await openTab(page, 'Talk');
  await page.getByTestId('ptt-channel-quick-pick').click();
  const list = page.getByRole('dialog', { name: 'Channels' });
  await list.getByRole('listitem').first().waitFor();
  const rows = await list.getByRole('listitem').allInnerTexts();
  await page.keyboard.press('Escape');
  await list.waitFor({ state: 'hidden' });
  return rows.map((row) => row.replace(/\n\d+$/, ''));
}

/** For what the app does in its own time. A busy machine takes its own, too. */
export const eventually = <T>(look: () => T) => expect.poll(look, { timeout: 20_000 });

/** From then on the browser opens the app without a network. Its worker may be there before: the files come one by one. */
export async function appIsKept(page: Page): Promise<void> {
  const isKept = () =>
    page.evaluate(async () => {
      await navigator.serviceWorker.ready;
      return Boolean(await caches.match('/'));
    });
  await expect.poll(isKept, { timeout: 80_000 }).toBe(true);
}
