/*
 * Rewrites the texts of a page as a browser's translation does, and checks that the app still
 * works on it. translate runs inside the page and keeps replacing text nodes by font elements, so
 * the app has to change texts whose nodes are no longer in the document. The first test goes
 * through signing in, talking and an SOS. The second follows the changing status of a call, with
 * an untranslated page at the other end for comparison.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { writes } from '../server/chat/verbs.fixture.ts';
import { clock, status } from './calling.ts';
import { desktop, openConversation } from './chatting.ts';
import { arriveAt, isIn, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, sosIsOn, talkButton } from './talking.ts';

const here = practice();

/**
 * As a browser does it to whatever is new: first all translations come, and then the texts go. They keep their words
 * here, but those of two texts side by side stand in one, as in a language of another order.
 */
function translate(): void {
  // Leaves out what an earlier round has put into a font element. Otherwise each round would wrap
  // it again.
  const isTranslated = (text: Node) => text.parentElement?.closest('font, script, style, textarea');
  const translateWhatIsNew = () => {
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const texts: Text[] = [];
    while (walker.nextNode()) {
      const text = walker.currentNode;
      if (text instanceof Text && !isTranslated(text)) texts.push(text);
    }
    for (const text of texts) {
      // Read before the new font goes in, which would else be the neighbour. With "Hello " and
      // "Mei" side by side, the first font takes "Hello ", and "Mei" is added to it too, while the
      // second font stays empty.
      const { previousSibling: beside } = text;
      const font = document.createElement('font');
      text.before(font);
      const takesIt = beside instanceof Text ? beside.previousElementSibling : font;
      takesIt?.append(text.data);
    }
    for (const text of texts) text.remove();
  };
  setInterval(translateWhatIsNew, 50);
}

async function translated(page: Page): Promise<Page> {
  // The function is sent to the page as source, so it can use nothing from outside itself. It
  // takes effect from the next load, so this comes before arriveAt.
  await page.addInitScript(translate);
  return page;
}

/**
 * A built-in function prints as native code, a replaced one as its source. One replaced function
 * of the three is enough for false.
 */
const hasItsOwnFunctions = (page: Page) =>
  page.evaluate(() =>
    [Node.prototype.appendChild, Node.prototype.insertBefore, Node.prototype.removeChild].every((one) =>
      String(one).includes('[native code]'),
    ),
  );

it('lets people sign in, join a channel, talk and call for help on a translated page', async () => {
  const page = await translated(await here.newWindow());
  await comeOnTheChannel(page, here.server, 'amara');
  const lift = await hold(page);
  await sees(page, 'You are speaking...');
  await lift();
  await sees(page, 'Nobody is speaking.');
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await sosIsOn(page);
  await press(page, 'End SOS');
  await talkButton(page).waitFor();
});

it('says on a translated page how a call stands', async () => {
  writes(here.server, 'mei', { to: 'jonas' }, 'Ring me when you can');
  const [jonas, mei] = await Promise.all([
    translated(await here.newWindow(desktop)),
    here.newWindow(desktop),
  ]);
  for (const [page, handle, name] of [
    [jonas, 'jonas', 'Jonas Lindqvist'],
    [mei, 'mei', 'Mei Chen'],
  ] as const) {
    await arriveAt(page, here.server);
    await signIn(page, handle);
    await isIn(page, name);
  }
  await openConversation(jonas, 'Mei Chen');
  await jonas.getByTestId('chat-call').click();
  await jonas.getByRole('dialog', { name: 'Call Mei Chen?' }).getByRole('button', { name: 'Call' }).click();
  await status(jonas, 'Calling…');
  await press(mei, 'Answer');
  await status(jonas, clock);
  await press(jonas, 'Mute');
  await sees(jonas, 'Muted');
  await press(jonas, 'End');
  await status(jonas, 'Call ended');

  // translate replaces none of the three itself, so the false for Jonas comes from what the app
  // does on a translated page.
  expect(await Promise.all([jonas, mei].map(hasItsOwnFunctions))).toEqual([false, true]);
});
