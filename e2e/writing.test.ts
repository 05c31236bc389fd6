import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { messagesOf, type Where } from '../server/chat/verbs.fixture.ts';
import {
  composer,
  desktop,
  doWith,
  leaveConversation,
  message,
  openConversation,
  touchPhone,
  write,
} from './chatting.ts';
import { arriveAt, eventually, isIn, openAccount, press, sees, signIn } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';

const here = practice();

const lastOf = (where: Where, count: number) => messagesOf(here.server, 'amara', where).slice(-count);

it('lets a finger on a phone and keys on a desktop write, edit and reply in every kind of conversation', async () => {
  const [phone, pc] = await Promise.all([here.newWindow(touchPhone), here.newWindow(desktop)]);
  await Promise.all([
    comeOnTheChannel(phone, here.server, 'amara'),
    comeOnTheChannel(pc, here.server, 'jonas'),
  ]);
  const people = [
    { page: phone, me: 'Amara', other: 'Jonas', theirChat: 'Jonas Lindqvist' },
    { page: pc, me: 'Jonas', other: 'Amara', theirChat: 'Amara Okafor' },
  ];
  const kinds: [string | null, Where][] = [
    ['Channel chat', { channel: '11' }],
    ['Team chat', 'team'],
    ['Branch chat', 'branch'],
    ['Winter training', { group: 1 }],
    [null, { to: 'jonas' }],
  ];
  const bothInEach = (act: (person: (typeof people)[number]) => Promise<void>) =>
    Promise.all(
      people.map(async (person) => {
        for (const [name] of kinds) {
          await openConversation(person.page, name ?? person.theirChat);
          await act(person);
          await leaveConversation(person.page);
        }
      }),
    );

  await bothInEach(({ page, me }) => write(page, `${me} is at the hut`));
  await bothInEach(async ({ page, me, other }) => {
    await doWith(page, `${me} is at the hut`, 'Edit');
    await expectToTypeAtOnce(page, `${me} is at the hut`);
    await write(page, `${me} is at the lift`);
    await doWith(page, `${other} is at the`, 'Reply');
    await expectToTypeAtOnce(page, '');
    await write(page, `Wait for ${me}`);
    await message(page, `Wait for ${me}`).waitFor();
  });

  for (const [, where] of kinds) {
    const told = () => {
      const all = lastOf(where, 4);
      return all.map(({ body, edited, replyToId }) => {
        const answered = all.find(({ id }) => id === replyToId);
        return [body, edited && 'edited', answered?.body].filter(Boolean).join(' / ');
      });
    };
    await eventually(() => told().sort()).toEqual([
      'Amara is at the lift / edited',
      'Jonas is at the lift / edited',
      'Wait for Amara / Jonas is at the lift',
      'Wait for Jonas / Amara is at the lift',
    ]);
  }

  // Beside the talk button, a space is a space, also after a click on an emoji. With all sent, it is there to talk.
  const room = here.server.signaling.roomFor('11');
  await openConversation(pc, 'Channel chat');
  await composer(pc).click();
  await pc.keyboard.type('All down');
  await press(pc, 'Emoji');
  await pc.getByRole('gridcell', { name: 'grinning face', exact: true }).click();
  await pc.keyboard.press('Shift+Enter');
  await pc.keyboard.type('and warm');
  await press(pc, 'Send');
  // Just after a letter, it talks once it repeats.
  for (const _ of [1, 2]) await pc.keyboard.down('Space');
  await eventually(() => lastOf({ channel: '11' }, 1)[0]?.body).toBe('All down😀\nand warm');
  await eventually(() => room.talk?.member.person.handle).toBe('jonas');
  await pc.keyboard.up('Space');
  expect(await composer(pc).inputValue()).toBe('');

  // Above a phone's keyboard there is still room for five lines.
  await openConversation(phone, 'Team chat');
  await phone.setViewportSize({ width: 390, height: 340 });
  await composer(phone).fill('a\nb\nc\nd\ne\nf\ng');
  const linesShown = (field: HTMLElement) =>
    Math.round(field.clientHeight / Number.parseFloat(getComputedStyle(field).lineHeight));
  expect(await composer(phone).evaluate(linesShown)).toBe(5);

  // A small phone that shows everything twice as large.
  await phone.setViewportSize({ width: 180, height: 320 });
  expect(await composer(phone).evaluate((field) => field.clientWidth)).toBeGreaterThan(130);
});

async function expectToTypeAtOnce(page: Page, text: string): Promise<void> {
  const look = () =>
    composer(page).evaluate((field: HTMLTextAreaElement) => [field.value, field === document.activeElement]);
  await eventually(look).toEqual([text, true]);
}

it('keeps what was written through a lost network and a reload, and away from the next account', async () => {
  const page = await here.newWindow(touchPhone);
  const toMei = { to: 'mei' };
  await arriveAt(page, here.server);
  await signIn(page, 'jonas');
  await openAccount(page);
  await press(page, 'Add account');
  await page.getByRole('button', { name: /^Back to / }).waitFor();
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');

  await openConversation(page, 'Mei Chen');
  const before = messagesOf(here.server, 'amara', toMei).length;
  await page.route('**/chat/send', (route) => route.abort());
  await write(page, 'One casualty');
  await sees(page, 'No answer came. This is sent again by itself, and will not arrive twice.');
  await page.context().setOffline(true);
  await page.unroute('**/chat/send');
  await write(page, 'Left ankle');
  await write(page, 'Bring the splint');
  await composer(page).fill('And a blank');
  await leaveConversation(page);
  await openConversation(page, 'Mei Chen');
  await message(page, 'Bring the splint').waitFor();
  expect(await composer(page).inputValue()).toBe('And a blank');
  await page.context().setOffline(false);
  const written = () =>
    messagesOf(here.server, 'amara', toMei)
      .slice(before)
      .map(({ body }) => body);
  await eventually(written).toEqual(['One casualty', 'Left ankle', 'Bring the splint']);
  await eventually(() => page.locator('[data-row^="-"]').count()).toBe(0);

  await page.reload();
  await openConversation(page, 'Mei Chen');
  expect(await composer(page).inputValue()).toBe('And a blank');

  // A reload in the middle of a send: the server gets it twice, and takes it once.
  let goOn = () => {};
  here.server.disturb('/chat/send', { after: new Promise<void>((resolve) => (goOn = resolve)) });
  await write(page, 'Left ankle');
  await write(page, 'And the right');
  await page.reload();
  await eventually(() => written().slice(3)).toEqual(['Left ankle', 'And the right']);
  goOn();
  await openConversation(page, 'Mei Chen');
  await message(page, 'And the right').waitFor();
  expect(await composer(page).inputValue()).toBe('');
  await eventually(() => page.locator('[data-row^="-"]').count()).toBe(0);
  expect(written().length).toBe(5);
  await leaveConversation(page);
  await page.route('**/chat/send', (route) => route.abort());

  // Both are in the team's conversation, and a text of hers still waits there.
  await openConversation(page, 'Team chat');
  await write(page, 'Only Amara says this');
  await composer(page).fill('Only Amara thinks this');
  await leaveConversation(page);
  await openAccount(page);
  await press(page, /^Jonas Lindqvist/);
  await isIn(page, 'Jonas Lindqvist');
  await page.unroute('**/chat/send');
  await openConversation(page, 'Team chat');
  expect(await composer(page).inputValue()).toBe('');
  await write(page, 'Jonas has the phone');
  await eventually(() => lastOf('team', 1)[0]?.body).toBe('Jonas has the phone');
  expect(await page.getByText(/Only Amara|Bring the splint/).count()).toBe(0);
  expect(here.server.organisation.chat.messages.filter(({ body }) => body.includes('Only Amara'))).toEqual(
    [],
  );

  await leaveConversation(page);
  await openAccount(page);
  await press(page, /^Amara Okafor/);
  await eventually(() => lastOf('team', 1)[0]?.body).toBe('Only Amara says this');
  await openConversation(page, 'Team chat');
  expect(await composer(page).inputValue()).toBe('Only Amara thinks this');
});

it('keeps what is written in one piece while the app is about to draw the field anew', async () => {
  const page = await here.newWindow(desktop);
  // React's own task comes late, as on a busy phone.
  await page.addInitScript(() => {
    const { postMessage } = MessagePort.prototype;
    const slowly = function (this: MessagePort, ...words: unknown[]) {
      const post = () => Reflect.apply(postMessage, this, words);
      if (words[0] === null && 'isBusy' in window) setTimeout(post, 1000);
      else post();
    };
    Object.assign(MessagePort.prototype, { postMessage: slowly });
  });
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await openConversation(page, 'Mei Chen');
  await composer(page).fill('And a blank');
  await eventually(async () => Object.values(await storedBy(page)).join()).toContain('And a blank');
  await page.reload();
  let answerComes = () => {};
  // Not before: the page that has gone asks again whenever the directory has come, and would be the one that waits.
  here.server.disturb('/chat/peer', { after: new Promise<void>((resolve) => (answerComes = resolve)) });
  await openConversation(page, 'Mei Chen');
  await eventually(() => composer(page).inputValue()).toBe('And a blank');
  await page.evaluate(() => Object.assign(window, { isBusy: true }));
  await composer(page).evaluate((field: HTMLTextAreaElement) => {
    field.select();
    field.focus();
  });
  const card = page.waitForResponse('**/chat/peer');
  answerComes();
  await (await card).finished();
  await page.keyboard.insertText('Left ankle');
  await page.waitForTimeout(1500);
  expect(await composer(page).inputValue()).toBe('Left ankle');
});

it('brings a group all that was written quickly, though the app is closed at once', async () => {
  const page = await here.newWindow(desktop);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await openConversation(page, 'Winter training');
  const next = await page.context().newPage();
  await next.goto(`${here.server.origin}/icon.svg`);
  await composer(page).focus();
  for (const line of ['Do not', 'go to the hut', 'There is an avalanche']) {
    await page.keyboard.insertText(line);
    await page.keyboard.press('Enter');
  }
  const group = () => lastOf({ group: 1 }, 2).map(({ body }) => body);
  await eventually(() => group().at(-1)).toBe('Do not');
  await next.evaluate(keepTheDiskBusy);
  await page.close({ runBeforeUnload: true });
  await eventually(group).toEqual(['Do not', 'go to the hut\nThere is an avalanche']);
  // It closes in its own time.
  await next.waitForTimeout(500);

  await next.goto(here.server.origin);
  await openConversation(next, 'Winter training');
  await message(next, 'There is an avalanche').waitFor();
  await write(next, 'All safe');
  await eventually(group).toEqual(['go to the hut\nThere is an avalanche', 'All safe']);
});

/** Until the page is left. What another page writes as it closes has to wait, and the browser drops it. */
async function keepTheDiskBusy(): Promise<void> {
  const opening = indexedDB.open('corvane_settings');
  await new Promise((resolve) => (opening.onsuccess = resolve));
  const store = opening.result.transaction('plain', 'readwrite').objectStore('plain');
  const stay = () => (store.get('').onsuccess = stay);
  stay();
}
