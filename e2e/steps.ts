import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { PracticeServer } from '../server/PracticeServer.ts';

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

/** The page of the one who is in. */
export const isIn = (page: Page, name: string) => page.getByRole('heading', { name, exact: true }).waitFor();

export async function signOut(page: Page): Promise<void> {
  await press(page, 'Sign out');
  await page.getByRole('dialog').getByRole('button', { name: 'Sign out' }).click();
}

/** For what the app does in its own time. A busy machine takes its own, too. */
export const eventually = <T>(look: () => T) => expect.poll(look, { timeout: 20_000 });
