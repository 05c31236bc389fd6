/*
 * Drives the lists of people in browser windows against a practice server and checks both sides:
 * what the page shows, and what the server was asked, rang or let through. The locators at the top
 * look inside the tab panel, so a test opens a list before it uses them. The first test goes from
 * paging to search, calls and a message in one window. The second has three windows listen to each
 * other over the channel, and the third reads from the server's room who is talking.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueDeclines, isRung } from '../server/calls/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { addVolunteers } from '../server/people/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { desktop, leaveConversation, message, write } from './chatting.ts';
import { takesATap } from './locating.ts';
import { countSound, heard, hearsMore, sendsNothing } from './sound.ts';
import { arriveAt, eventually, fill, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

const here = practice();

/**
 * Locators look anew at each use, so these can be counted again after a page, a search or a
 * departure has changed the list.
 */
const names = (page: Page) => page.getByRole('tabpanel').getByTestId('member-name');
const row = (page: Page, name: string) =>
  page.getByRole('tabpanel').getByRole('listitem').filter({ hasText: name });
const person = (page: Page, name: string) => row(page, name).getByRole('button').first();
const list = (page: Page, name: RegExp) => page.getByRole('tab', { name });
const search = (page: Page, text: string) => fill(page, { 'Search by name or ID': text });

it('pages and searches a branch of two thousand, and from a row writes, calls and picks a group call', async () => {
  const { server } = here;
  addVolunteers(server.organisation, 2000);
  const page = await here.newWindow();
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openTab(page, 'Users');
  // The tab is found by the number its name ends in: the two thousand volunteers and those who
  // were there before, somewhere from 2000 to 2099.
  await list(page, / 20\d\d$/).click();
  await eventually(() => names(page).count()).toBe(49);

  const more = page.getByTestId('people-load-more');
  const secondPages = () =>
    server.requestsTo('/members').filter(({ body }) => JSON.stringify(body).includes('"page":2'));
  // The fault outlasts a single request, so a list that asked again by itself would fail again and
  // show up in the count below. Calling what is returned ends it.
  const mend = server.disturb('/members', { code: 'service_unavailable', times: 100 });
  await more.scrollIntoViewIfNeeded();
  await sees(page, 'More people could not be loaded.');
  await person(page, 'Diego').scrollIntoViewIfNeeded();
  await person(page, 'Diego').hover();
  // Scrolling away and moving the mouse over a row were chances to ask again. A single request for
  // page 2 means that neither did.
  expect(secondPages()).toHaveLength(1);
  mend();
  // The first page gave 49 names and each further one adds 50, so 99 and 149 also show that the
  // failed page was not skipped.
  for (const count of [99, 149]) {
    await more.scrollIntoViewIfNeeded();
    await eventually(() => names(page).count()).toBe(count);
  }

  await search(page, 'nobody at all');
  await page.getByRole('tabpanel').getByText('No people match "nobody at all"').waitFor();
  await search(page, 'teer 1999');
  await eventually(() => names(page).allTextContents()).toEqual(['Volunteer 1999']);
  await person(page, 'Volunteer 1999').click({ button: 'right' });
  await sees(page, '1 picked · choose one more');
  // Emptying the search must keep the pick: the volunteer and the two rows clicked next make the 3
  // on the button.
  await search(page, '');
  await person(page, 'Mei').click();
  await person(page, 'Diego').click();
  await press(page, 'Call 3');
  await press(page, 'Start');
  const volunteer = server.organisation.people.find(({ name }) => name === 'Volunteer 1999')?.handle ?? '';
  const called = ['mei', 'diego', volunteer];
  // Compared in the order of those called, so a failure shows who was not rung.
  await eventually(() => called.map((who) => isRung(server, who))).toEqual([true, true, true]);
  for (const who of called) colleagueDeclines(server, who);

  await press(page, 'Message Jonas Lindqvist');
  await write(page, 'Where are you?');
  await message(page, 'Where are you?').waitFor();
  // It lay over the list, and leads back to it.
  await leaveConversation(page);
  await person(page, 'Leila').click();
  await press(page, 'Call');
  await page
    .getByRole('dialog', { name: 'Call Leila Haddad?' })
    .getByRole('button', { name: 'Call' })
    .click();
  await eventually(() => isRung(server, 'leila')).toBe(true);
  colleagueDeclines(server, 'leila');
}, 120_000);

it('shows who is on the channel, invites onto it, and whispers so that nobody else hears', async () => {
  const { server } = here;
  const comes = async (handle: string, options = {}) => {
    const page = await here.newWindow(options);
    await countSound(page);
    await comeOnTheChannel(page, server, handle);
    return page;
  };
  const [amara, jonas, mei] = await Promise.all([comes('amara'), comes('jonas'), comes('mei', desktop)]);
  await amara.getByTestId('ptt-open-channel-people').click();
  await list(amara, /^Branch/).click();
  await press(amara, 'Invite Diego Fuentes to the channel');
  await sees(amara, 'Asked Diego Fuentes to join');
  // Matching a whole array fixes its length too: one invitation, made out to the id and not to the
  // handle.
  expect(server.organisation.invitations).toMatchObject([
    { inviteeId: personCalled(server.organisation, 'diego').id },
  ]);
  expect(await row(amara, 'Jonas').getByTestId('member-invite').count()).toBe(0);

  // Whatever was chosen before, the talk screen's button leads to the channel's list.
  await openTab(amara, 'Talk');
  await amara.getByTestId('ptt-open-channel-people').click();
  // Sorted, because the order is not the point here. She herself is not among the names.
  await eventually(async () => (await names(amara).allTextContents()).sort()).toEqual([
    'Jonas Lindqvist',
    'Mei Chen',
  ]);
  // However many come at once, the first one in the list stays within reach.
  const others = await Promise.all(
    ['diego', 'leila', 'tomasz'].map((handle) => MemberInTest.join(server, handle)),
  );
  await eventually(() => names(amara).count()).toBe(5);
  const ears = amara.getByRole('button', { name: /^Hold to whisper/ });
  // Toasts cover most once they have unfolded.
  await amara
    .locator('[data-toasts]')
    .evaluate((toasts) =>
      Promise.allSettled(toasts.getAnimations({ subtree: true }).map((one) => one.finished)),
    );
  expect(await takesATap(ears.first())).toBe(true);
  for (const { socket } of others) socket.disconnect();
  await press(jonas, /^Raise/);
  await row(mei, 'Jonas').getByRole('img', { name: 'Waiting to be heard' }).waitFor();

  const whisper = amara.getByRole('button', { name: 'Hold to whisper to Jonas Lindqvist' });
  // What the third window has heard so far. Four decimals allow a difference below 0.00005, so
  // even a faint leak of the whisper would show.
  const before = await heard(mei);
  await whisper.hover();
  await amara.mouse.down();
  // Asked twice, so that one burst at the start is not enough: the whisper has to go on.
  await hearsMore(jonas);
  await hearsMore(jonas);
  expect(await heard(mei)).toBeCloseTo(before, 4);
  await amara.mouse.up();
  await sendsNothing(amara);

  // The button goes away under the finger.
  await amara.mouse.down();
  await hearsMore(jonas);
  // The search takes the row out of the list while the mouse is still down. The release comes
  // after sendsNothing, so it cannot be what ended the whisper.
  await search(amara, 'mei');
  await whisper.waitFor({ state: 'detached' });
  await sendsNothing(amara);
  await amara.mouse.up();
  expect(await heard(mei)).toBeCloseTo(before, 4);

  // The silence was the whisper's: what is said to all, she hears.
  await openTab(amara, 'Talk');
  const letGo = await hold(amara);
  await hearsMore(mei);
  await letGo();

  await press(mei, 'Disconnect');
  await list(mei, /^Channel/).waitFor({ state: 'detached' });
  await press(mei, 'Message Diego Fuentes');
  await write(mei, 'Bring the stretcher.');
}, 120_000);

it('leaves the space bar to talking, also after a click beside the talk button', async () => {
  const { server } = here;
  const jonas = await MemberInTest.join(server, 'jonas');
  const page = await here.newWindow(desktop);
  await comeOnTheChannel(page, server, 'amara');
  await fill(page, { 'Search people and messages': 'the' });
  const speaker = () => server.signaling.roomFor('11').talk?.member.person.handle;
  for (const control of [
    list(page, /^Team/),
    list(page, /^Channel/),
    // He stands in the list that slides away, too.
    page
      .getByRole('tabpanel', { name: /^Channel/ })
      .getByRole('button', { name: /^Hold to whisper to Jonas/ }),
    page.getByTestId('which-side-of-the-search').getByRole('button', { name: /^Messages/ }),
  ]) {
    // A click leaves the focus on a tab or button, which the space bar would normally press.
    await control.click();
    await page.keyboard.down('Space');
    await eventually(speaker).toBe('amara');
    await page.keyboard.up('Space');
    // Without this wait, the talk of one round could pass for that of the next.
    await eventually(speaker).toBeUndefined();
  }
  jonas.socket.disconnect();
});
