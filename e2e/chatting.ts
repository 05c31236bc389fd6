import type { Locator, Page } from 'playwright-core';
import { eventually, openTab, tab } from './steps.ts';

/** What people do in a conversation: with a finger where the window has a touch screen, else with the keys. */

export const touchPhone = { isMobile: true, hasTouch: true };
export const desktop = { viewport: { width: 1280, height: 800 } };

const hasTouch = (page: Page) => page.evaluate(() => navigator.maxTouchPoints > 0);

/** A tap, or Enter with the focus on it. */
export async function use(control: Locator): Promise<void> {
  if (await hasTouch(control.page())) return control.tap();
  // Not while a dialog has only just come.
  await control.click({ trial: true });
  await control.press('Enter');
}

/** Not those of a tab that is away, or of a page that is covered. */
const inFront = (page: Page, testId: string) =>
  page.locator(`[data-testid="${testId}"]:visible:not([inert] *)`);

export const composer = (page: Page) => inFront(page, 'chat-composer-field');

/** Not where a reply quotes them. */
const ownWords = (page: Page, words: string) => page.getByText(words).and(page.locator(':not(button *)'));

/** The row of the latest message with these words. */
export const message = (page: Page, words: string) =>
  inFront(page, 'chat-messages')
    .getByRole('article')
    .filter({ has: ownWords(page, words) })
    .last();

/** By the title of its row: "Channel chat", a group's name, a colleague's. */
export async function openConversation(page: Page, name: string): Promise<void> {
  await tab(page, 'Me').waitFor();
  // A wide window has no such tab: there the chat stands beside the talk button.
  await openTab(page, (await tab(page, 'Chat').isVisible()) ? 'Chat' : 'Talk');
  // The people stand there too, under the same names.
  const title = page.getByText(name, { exact: true }).and(page.locator(':not([data-testid="member-name"])'));
  await use(page.getByRole('button').filter({ has: title }).first());
  await page.getByRole('heading', { name, exact: true }).waitFor();
}

export async function leaveConversation(page: Page): Promise<void> {
  await use(inFront(page, 'page-back'));
  await inFront(page, 'chat-thread').waitFor({ state: 'detached' });
}

/** Types over what the composer holds, and sends or saves it. */
export async function write(page: Page, text: string): Promise<void> {
  const field = composer(page);
  await field.fill(text);
  const button = inFront(page, 'send-it').getByRole('button');
  await button.waitFor();
  await ((await hasTouch(page)) ? button.tap() : field.press('Enter'));
  await eventually(() => field.inputValue()).not.toBe(text);
}

/** Picks "Reply", "Edit" … in the menu of a message, once the server has taken that message. */
export async function doWith(page: Page, words: string, action: string): Promise<void> {
  await use(message(page, words).and(page.locator(':not([data-row^="-"])')));
  await use(page.getByRole('menuitem', { name: action, exact: true }));
  await page.getByRole('menu').waitFor({ state: 'detached' });
}
