/*
 * Lets two people work on the same conversation at once, Amara with her finger on a phone and
 * Jonas mostly by keyboard on a desktop, and checks that each sees what the other did. The
 * conversation is emptied and filled with the lines in `said`, whose order the arrow keys and the
 * expected texts rely on. Steps on the page are followed by a look at the server through `bodies`.
 * The test is one chain: what is pinned, passed on or deleted early decides what is found at the
 * end.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { emptyAllConversations, messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { composer, desktop, doWith, message, openConversation, use } from './chatting.ts';
import { putAFinger } from './hands.ts';
import { middleOf } from './locating.ts';
import { arriveAt, eventually, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const app = practice();

const training = { group: 1 };
const said = [
  ['mei', 'The rope day is on Saturday'],
  ['amara', 'Meet at the quarry'],
  ['amara', 'Bring a second rope'],
  ['jonas', 'I have room for three'],
  ['jonas', 'Leaving at seven'],
] as const;

const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true });
/**
 * The texts as one person has them in one conversation. A deleted message gives an empty list,
 * which `flatMap` drops, so the result holds just what is left, in order.
 */
const bodies = (...whose: [who: string, where: Parameters<typeof messagesOf>[2]]) =>
  messagesOf(app.server, ...whose).flatMap(({ body, deleted }) => (deleted ? [] : body));

/**
 * Waits for the last line of `said`, so that the messages are drawn before the test touches them.
 */
async function enter(page: Page, handle: string): Promise<void> {
  await arriveAt(page, app.server);
  await signIn(page, handle);
  await openConversation(page, 'Winter training');
  await message(page, 'Leaving at seven').waitFor();
}

/** A finger stays on the message until choosing has begun. */
async function holdDown(row: Locator): Promise<void> {
  const page = row.page();
  const finger = await putAFinger(page, await middleOf(row));
  // Lifting the finger before choosing has begun would make this a short tap, which does something
  // else.
  await page.getByTestId('choosing-stop').waitFor();
  await finger.lift();
}

/**
 * Joins the control with whatever has the focus and waits for a match. This gives the app time to
 * move the focus, which a single look would not.
 */
const hasTheFocus = (control: Locator) => control.and(control.page().locator(':focus')).waitFor();

async function keys(page: Page, ...pressed: string[]): Promise<void> {
  for (const key of pressed) await page.keyboard.press(key);
}

it('two people react, pin, forward, choose, delete and search, by touch and by keyboard', async () => {
  emptyAllConversations(app.server);
  for (const [who, words] of said) writes(app.server, who, training, words);
  const { page: amara, host } = await app.newPhone();
  const jonas = await app.newWindow({
    ...desktop,
    permissions: ['microphone', 'clipboard-read', 'clipboard-write'],
  });
  // Both must have the conversation open before Amara begins. That Jonas has read her message, as
  // checked below, comes from his being here.
  await Promise.all([enter(amara, 'amara'), enter(jonas, 'jonas')]);

  // Amara marks, pins and shares with her finger.
  await message(amara, 'Leaving at seven').tap();
  await button(amara, 'More marks').tap();
  await button(amara, 'React 🚗').tap();
  // The name of the button tells two things: that the mark is hers to take away, and that it was
  // given once.
  await button(amara, 'Remove 🚗, 1').waitFor();
  await doWith(amara, 'Meet at the quarry', 'Pin');
  await button(amara, /^Pinned message/).waitFor();
  await doWith(amara, 'Meet at the quarry', 'Share');
  await eventually(() => host.shareSheet.shared).toEqual(['Meet at the quarry']);
  await doWith(amara, 'Meet at the quarry', 'Message info');
  const receipt = amara.getByRole('listitem').filter({ hasText: 'Jonas' });
  expect(await receipt.innerText()).toMatch(/Read/);
  await sees(amara, 'Read 1/5');
  await amara.getByTestId('sheet-close').tap();

  // Jonas walks to a message, into its menu and back again without the mouse.
  await jonas.getByTestId('chat-messages').focus();
  await keys(jonas, 'ArrowUp', 'ArrowUp', 'Enter');
  await hasTheFocus(button(jonas, 'React 👍'));
  // The focus starts on 👍, so one step to the right is ❤️.
  await keys(jonas, 'ArrowRight', 'Enter');
  await button(message(jonas, 'room for three'), 'Remove ❤️, 1').waitFor();
  // The focus has to come back to the message. If it were lost, the next Enter would open nothing.
  await hasTheFocus(message(jonas, 'room for three'));
  await keys(jonas, 'Enter');
  await hasTheFocus(button(jonas, 'React 👍'));
  await keys(jonas, 'ArrowDown');
  await hasTheFocus(jonas.getByRole('menuitem', { name: 'Reply' }));
  await keys(jonas, 'Enter');
  await jonas.getByRole('menu').waitFor({ state: 'detached' });
  // A reply is written next, so the focus belongs in the field and not back on the message.
  await hasTheFocus(composer(jonas));

  // She passes two on to one person, in the order in which they were said.
  await holdDown(message(amara, 'Bring a second rope'));
  // While choosing, a tap adds a message. The later one was chosen first, and the server must
  // still have them in the order of the conversation.
  await message(amara, 'on Saturday').tap();
  await amara.getByTestId('chosen-forward').tap();
  await sees(amara, 'Send 2 messages to');
  await amara.getByTestId('forward-to-person').tap();
  await button(amara.getByRole('dialog', { name: 'Which person' }), /^Kofi/).tap();
  await sees(amara, /^2 sent to Kofi/);
  expect(bodies('kofi', { to: 'amara' })).toEqual(['The rope day is on Saturday', 'Bring a second rope']);

  // He sees what she did, and passes one on to the team.
  await button(jonas, /^Pinned message/).waitFor();
  await doWith(jonas, 'Leaving at seven', 'Who reacted');
  await button(jonas.getByRole('dialog', { name: 'Reactions · 1' }), /Amara.*🚗/).waitFor();
  await keys(jonas, 'Escape');
  await hasTheFocus(message(jonas, 'Leaving at seven'));
  await doWith(jonas, 'Meet at the quarry', 'Forward');
  await use(jonas.getByTestId('forward-to-team'));
  await sees(jonas, 'Sent to the team');
  expect(bodies('amara', 'team')).toEqual(['Meet at the quarry']);

  // He copies his own two, and then takes them back from everybody. Escape ends choosing, not the conversation.
  const chooseBoth = async () => {
    // Shift+Enter begins choosing with the newest message. From then on Enter adds the one that
    // ArrowUp has reached.
    await message(jonas, 'Leaving at seven').press('Shift+Enter');
    await keys(jonas, 'ArrowUp', 'Enter');
    await sees(jonas, '2 chosen');
  };
  await chooseBoth();
  await keys(jonas, 'Escape');
  // The field comes back when choosing ends. It would not be there if Escape had also left the
  // conversation.
  await composer(jonas).waitFor();
  await chooseBoth();
  await use(button(jonas, 'Copy'));
  await composer(jonas).waitFor();
  // Chosen from below upwards, but copied from above downwards, one message to a line.
  expect(await jonas.evaluate(() => navigator.clipboard.readText())).toBe(
    'I have room for three\nLeaving at seven',
  );
  await chooseBoth();
  await use(jonas.getByTestId('choosing-delete'));
  await jonas.getByRole('checkbox', { name: 'Delete for everyone' }).press('Space');
  await use(jonas.getByTestId('delete-go'));
  await message(jonas, 'Leaving at seven').waitFor({ state: 'detached' });

  // What she deletes without the tick goes for her alone.
  await doWith(amara, 'Bring a second rope', 'Delete');
  await amara.getByTestId('delete-go').tap();
  await message(amara, 'Bring a second rope').waitFor({ state: 'detached' });
  // Jonas deleted this one for everyone, so it has to vanish from her list without her doing
  // anything.
  await message(amara, 'room for three').waitFor({ state: 'detached' });
  // Mei keeps the first three. Both messages of Jonas are gone, while "Bring a second rope" is
  // still there, because Amara deleted it for herself alone.
  expect(bodies('mei', training)).toEqual(said.slice(0, 3).map(([, words]) => words));

  // So he finds one more than she does.
  for (const [page, found] of [
    [amara, '1 of 1 found'],
    [jonas, '2 of 2 found'],
  ] as const) {
    await use(button(page, 'Search messages'));
    await hasTheFocus(page.getByRole('searchbox'));
    // Amara has "The rope day is on Saturday" left. Jonas also has "Bring a second rope", which
    // makes two.
    await page.keyboard.type('rope');
    await sees(page, found);
  }
  // The search begins at the newest find, number 2 of 2, so "Older" leads to number 1.
  await use(button(jonas, 'Older'));
  await sees(jonas, '1 of 2 found');
});
