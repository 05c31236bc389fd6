/*
 * Checks where the list of messages stands when something changes around it: the keyboard, new
 * messages, choosing, jumps to old messages, deletions and a slow server. The list counts from its
 * foot, where `scrollTop` is 0, and it is negative further up. Places are measured on the page
 * with `topOf`, `bottomOf` and `offsetOf` before and after a change that the practice server
 * brings about. Each test empties the conversations first, since they share one server. Waiting
 * for a row, an answer or a card comes before the measuring, because a place measured too early
 * would prove nothing.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { sendsPicture } from '../server/chat/media/verbs.fixture.ts';
import type { Message } from '../server/chat/records.ts';
import { emptyAllConversations, fillConversation, pins, writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { composer, doWith, openConversation } from './chatting.ts';
import { putAFinger } from './hands.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { phone, practice } from './support.ts';

const here = practice();

/**
 * The words must match exactly. Otherwise "Message 5" would also find "Message 50".
 */
const row = (page: Page, words: string) =>
  page.getByRole('article').filter({ has: page.getByText(words, { exact: true }) });
/**
 * Rounded, so that two measurements can be compared with `toBe` in spite of fractions of a pixel.
 */
const topOf = (element: Locator) => element.evaluate((one) => Math.round(one.getBoundingClientRect().top));
const bottomOf = (element: Locator) => element.evaluate((one) => one.getBoundingClientRect().bottom);
/** From its foot. A wheel may leave it a pixel beyond that for seconds. */
const offsetOf = (list: Locator) => list.evaluate((one) => Math.max(0, -one.scrollTop));

/** What is fetched on the way makes the list longer. */
async function scrollToTheFoot(list: Locator): Promise<void> {
  // The wheel turns whatever is under the pointer, so the pointer has to be on the list first.
  await list.hover();
  // Each look turns the wheel again. One turn would not do: it can end at a foot that moves away
  // when more messages are fetched.
  const scrollOn = async () => {
    await list.page().mouse.wheel(0, 5000);
    return offsetOf(list);
  };
  await eventually(scrollOn).toBe(0);
}

it('the list follows at its foot, stands still further up, and finds its way to an old message and back', async () => {
  const { server } = here;
  const jonasWrites = (words: string, more = {}) => writes(server, 'jonas', { to: 'amara' }, words, more);
  emptyAllConversations(server);
  const messages = fillConversation(server, 'amara', { to: 'jonas' }, 200);
  // Counting starts at 0, so this is "Message 191". If it were missing, the test would fail here
  // and not later for a reason that is hard to see.
  pins(server, 'jonas', messages[190] ?? expect.fail());
  const page = await here.newWindow({ isMobile: true, hasTouch: true });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openTab(page, 'Chat');
  await page.getByTestId('conversation-tile').filter({ hasText: 'Jonas' }).tap();
  const list = page.getByRole('log', { name: 'Messages' });
  const scrollTo = (top: number) => list.evaluate((one, to) => one.scrollTo(0, to), top);
  const composer = page.getByTestId('chat-composer-field');
  await row(page, 'Message 200').waitFor();

  // The keyboard makes the page lower.
  await scrollTo(-30);
  // The list was 30 pixels above its foot. So near to it, it must go back to the foot when the
  // page gets lower.
  await page.setViewportSize({ ...phone, height: 480 });
  await eventually(() => offsetOf(list)).toBe(0);
  expect(await bottomOf(composer)).toBeLessThanOrEqual(480);
  // The newest message has to stand above the field and not behind it.
  expect(await bottomOf(row(page, 'Message 200'))).toBeLessThan(await topOf(composer));
  await page.setViewportSize(phone);

  // Two come at the foot, and with that two go at the top.
  const read = row(page, 'Message 160');
  await read.evaluate((one) => one.scrollIntoView({ block: 'center' }));
  // The place to keep. It is compared twice below, after the new messages and after choosing.
  const place = await topOf(read);
  jonasWrites('Are you there?');
  jonasWrites('About this one', { reply_to: messages[49]?.id });
  await row(page, 'About this one').waitFor();
  // No waiting here: once the new row is drawn, the message that is being read must already be
  // where it was.
  expect(await topOf(read)).toBe(place);

  // A long press brings bars above and below, and the message stays under the finger.
  const finger = await putAFinger(page, [phone.width / 2, place + 10]);
  await read.getByRole('img', { name: 'Selected', exact: true }).waitFor();
  await finger.lift();
  // The bars may need a moment to settle, so this waits, unlike the check above.
  await eventually(() => topOf(read)).toBe(place);
  // Takes the only chosen message out again, which ends choosing and brings the field back.
  await read.tap();
  await composer.waitFor();

  await row(page, 'About this one')
    .getByRole('button', { name: /Message 50/ })
    .tap();
  const old = row(page, 'Message 50');
  // How far down the list the old message stands, from 0 at the top to 1 at the foot. With a list
  // from 100 to 700 and the message at 298 it is 198 / 600, or 0.33.
  const share = async () =>
    ((await topOf(old)) - (await topOf(list))) / ((await bottomOf(list)) - (await topOf(list)));
  // One digit of precision allows 0.05 to either side, so about a third of the way down.
  await eventually(share).toBeCloseTo(0.33, 1);
  // The list now holds a stretch around the old message, and the newest is not drawn at all. This
  // is why the way back to the foot has to fetch.
  expect(await row(page, 'Message 200').count()).toBe(0);

  await scrollToTheFoot(list);
  await row(page, 'About this one').waitFor();
  jonasWrites('Never mind');
  await row(page, 'Never mind').waitFor();
  // Read once, without waiting. After the journey to the old message the list must follow at its
  // foot again.
  expect(await offsetOf(list)).toBe(0);

  // By keyboard alone.
  await list.press('ArrowUp');
  await page.keyboard.press('Enter');
  await page.getByText('Reply', { exact: true }).click();
  await page.getByTestId('chat-composer-cancel-reply').waitFor();

  // However much is written below it, a picture fills its bubble.
  await sendsPicture(server, 'jonas', { to: 'amara' }, { body: 'The way up '.repeat(100) });
  const medium = page.locator('[data-medium]').filter({ has: page.locator('img') });
  const widthOf = (element: Locator) => element.evaluate((one) => one.getBoundingClientRect().width);
  // The long text could make the bubble wider than the picture. Less than 4 pixels may be left
  // between the two.
  await eventually(async () => (await widthOf(medium)) - (await widthOf(medium.locator('img')))).toBeLessThan(
    4,
  );
});

it('whoever reads old messages stays there, hears of new ones, and is taken back there by a second press', async () => {
  const { server } = here;
  emptyAllConversations(server);
  fillConversation(server, 'amara', { to: 'jonas' }, 200);
  // Wide enough for the search results to stay beside the conversation, so that the same hit can
  // be pressed again later.
  const page = await here.newWindow({ viewport: { width: 1100, height: 800 } });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openTab(page, 'Chat');
  await page.getByRole('searchbox', { name: 'Search people and messages' }).fill('Message 50');
  const hit = page.getByRole('button', { name: /^Message 50/ });
  await hit.click();
  const list = page.getByRole('log', { name: 'Messages' });
  // True if the whole row is inside the list, not just a part of it.
  const isInView = async (words: string) => {
    const [top, bottom] = [await topOf(row(page, words)), await bottomOf(row(page, words))];
    return top >= (await topOf(list)) && bottom <= (await bottomOf(list));
  };
  const standsAt = (words: string) => eventually(() => isInView(words)).toBe(true);
  // Waits for two answers to requests that name a `recipient_user_id`. The first can have been
  // under way before the change, so the second is the one to rely on. Requests without a body give
  // null here and are passed over.
  const twoLoads = async () => {
    for (let loads = 0; loads < 2; loads++) {
      await page.waitForResponse((answer) => Boolean(answer.request().postDataJSON()?.recipient_user_id));
    }
  };
  await standsAt('Message 50');

  await scrollToTheFoot(list);
  await standsAt('Message 200');
  // The hit is already the chosen one. Pressing it must still lead back to the message.
  await hit.click();
  await standsAt('Message 50');

  writes(server, 'jonas', { to: 'amara' }, 'Come to the hut at once');
  await page.getByRole('status').getByText('Come to the hut at once').waitFor();
  // The new message is announced in a card, and the reader must not be moved by it.
  expect(await isInView('Message 50')).toBe(true);

  await list.hover();
  await page.mouse.wheel(0, 600);
  await standsAt('Message 60');
  // Losing the right to write changes the field below the list. Neither that nor the loads after
  // it may move the reader.
  personCalled(server.organisation, 'amara').permissions.chat_send_text = false;
  await page.getByPlaceholder('You cannot write messages.').waitFor();
  await twoLoads();
  expect(await isInView('Message 60')).toBe(true);
  // An empty object takes the refusal away again, so it does not reach the tests that follow on
  // the same server.
  personCalled(server.organisation, 'amara').permissions = {};

  await doWith(page, 'Message 50', 'Delete');
  await press(page, 'Delete');
  await row(page, 'Message 50').waitFor({ state: 'detached' });
  await twoLoads();
  // The message that held the place is gone. The next one has to take over, and the list must not
  // jump to its foot.
  await standsAt('Message 51');
});

it.each([
  ['quick', 0],
  ['slow', 2500],
])(
  'on a %s server, whoever has scrolled up hears of a new message, and has read it at the foot',
  async (_, after) => {
    const { server } = here;
    emptyAllConversations(server);
    const jonasWrites = (words: string) => writes(server, 'jonas', { to: 'amara' }, words);
    const page = await here.newWindow({ hasTouch: true });
    await arriveAt(page, server);
    await signIn(page, 'amara');
    fillConversation(server, 'amara', { to: 'jonas' }, 60);
    await openConversation(page, 'Jonas Lindqvist');
    const list = page.getByRole('log', { name: 'Messages' });
    const scrollUp = async () => {
      await list.hover();
      await page.mouse.wheel(0, -600);
      // More than 500 pixels from the foot, so that the list counts as scrolled up and does not
      // follow.
      await eventually(() => offsetOf(list)).toBeGreaterThan(500);
    };
    await scrollUp();
    // Applies to every request for the history until `normalAgain` is called. On the quick server
    // the delay is 0.
    const normalAgain = server.disturb('/chat/history', { after, times: Number.POSITIVE_INFINITY });
    // Looks at the record itself, so it can be asked again later about the same message.
    const isRead = ({ receipts }: Message) => receipts.every(({ readAt }) => readAt !== null);

    // Its list is drawn anew.
    emptyAllConversations(server);
    // The empty list has to be seen before it is filled again. Otherwise the change could pass
    // between two loads, and the list would not be drawn anew.
    await sees(page, 'No messages yet. Say hello.');
    fillConversation(server, 'amara', { to: 'jonas' }, 60);
    const first = jonasWrites('At the gate');
    // The newly drawn list stands at its foot, so the message counts as read without any
    // scrolling.
    await eventually(() => isRead(first)).toBe(true);

    await scrollUp();
    const second = jonasWrites('Come to the hut at once');
    const card = page.getByRole('status').filter({ hasText: 'Come to the hut at once' });
    await card.waitFor();
    // The card alone does not make it read. That happens when the reader gets to the foot.
    expect(isRead(second)).toBe(false);
    await scrollToTheFoot(list);
    await row(page, 'Come to the hut at once').waitFor();
    // On the slow server the history takes 2500 to answer. A card that waited for a request made
    // at the foot would miss this limit of 2000.
    await card.waitFor({ state: 'detached', timeout: 2000 });
    await eventually(() => isRead(second)).toBe(true);

    // Begins before the message is written, so that a card which comes and goes quickly is noted
    // too.
    const toasts = await noteToasts(page);
    jonasWrites('Never mind');
    // The app looks for news everywhere, and at private conversations last.
    await page.waitForResponse((answer) => answer.request().postDataJSON()?.scope === 'branch');
    await page.waitForResponse(/\/chat\/conversations$/);
    await row(page, 'Never mind').waitFor();
    // That nothing comes cannot be waited for, so a card gets another half second to appear.
    await page.waitForTimeout(500);
    expect(await toasts()).toEqual([]);
    normalAgain();
  },
  180_000,
);

it('leads whoever is correcting an old message to the newest one by the row of their conversation, and lets them finish', async () => {
  const { server } = here;
  emptyAllConversations(server);
  writes(server, 'amara', { to: 'jonas' }, 'I am at the ridge');
  // Twenty messages after the one to be corrected put it well above the foot.
  fillConversation(server, 'amara', { to: 'jonas' }, 20);
  const page = await here.newWindow({ viewport: { width: 1100, height: 800 } });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Jonas Lindqvist');
  const list = page.getByRole('log', { name: 'Messages' });
  await doWith(page, 'I am at the ridge', 'Edit');
  await composer(page).fill('I am at the hut');
  // Editing has to begin away from the foot. Otherwise the way down below would prove nothing.
  expect(await offsetOf(list)).toBeGreaterThan(100);
  writes(server, 'jonas', { to: 'amara' }, 'Where are you?');
  // Finds the row by the words of the new message, so it waits until these are shown there. The
  // conversation is already open, and the press must still lead to its foot.
  await page.getByTestId('conversation-tile').filter({ hasText: 'Where are you?' }).click();
  await row(page, 'Where are you?').waitFor();
  await eventually(() => offsetOf(list)).toBe(0);
  // The correction that was begun must still be in the field, not emptied by the jump.
  expect(await composer(page).inputValue()).toBe('I am at the hut');
});

/** The words of each one that comes from now on. */
async function noteToasts(page: Page): Promise<() => Promise<string[]>> {
  // The handle leaves the set in the page, where the observer goes on filling it after this call
  // has returned.
  const noted = await page.evaluateHandle(() => {
    // The observer runs at each change and meets the same card many times. A set keeps its words
    // once.
    const words = new Set<string>();
    new MutationObserver(() => {
      for (const toast of document.querySelectorAll('[role="status"][aria-live]'))
        words.add(toast.textContent ?? '');
    }).observe(document.body, { subtree: true, childList: true });
    return words;
  });
  // Copies the set into a list, which can be handed from the page to the test. Each call gives
  // what has been noted up to then.
  return () => noted.evaluate((words) => [...words]);
}
