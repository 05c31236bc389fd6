/*
 * Checks how joining a channel gets along with pages and sheets that lie over the talking screen,
 * and what Back does to each of them. The first test holds a join up halfway and covers the screen
 * meanwhile, the second joins from a page of its own address, and the last walks back layer by
 * layer until the app is left. Each run opens its own window, and the order of steps inside a test
 * matters, since each one builds on the history entries left by those before it.
 */
import { expect, it, onTestFinished } from 'vitest';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { chooseServer, eventually, fill, isIn, press, signIn, tab } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, openParticipants, talkButton } from './talking.ts';

const here = practice();

it('finishes a join under the participants page', async () => {
  const page = await here.newWindow();
  await comeOnTheChannel(page, here.server, 'amara');
  const participants = page.getByRole('heading', { level: 1, name: 'Participants' });
  await openParticipants(page);
  await page.goBack();
  await press(page, 'Disconnect');
  await page.getByRole('button', { name: 'Join a channel to start talking' }).waitFor();
  const jonas = await MemberInTest.join(here.server, 'jonas');
  onTestFinished(() => void jonas.socket.disconnect());

  let cover = () => {};
  // Hands the promise's resolve function out to the test. Until cover() is called, the held
  // request does not go on and the join stays unfinished.
  const isCovered = new Promise<void>((resolve) => {
    cover = resolve;
  });
  await page.route('**/rtc/admission', (route) => isCovered.then(() => route.continue()));
  // The wait starts before the press, because a request sent between the two would be missed.
  const asked = page.waitForRequest('**/rtc/admission');
  await press(page, 'Join a channel to start talking');
  await asked;
  await page.goForward();
  await participants.waitFor();
  // count() reads once and does not wait, so it is meaningful only after the heading above has
  // appeared.
  expect(await tab(page, 'Me').count()).toBe(0);
  const colleague = page.getByRole('listitem').filter({ hasText: 'jonas' });
  // Jonas has been on the channel since before the press, yet this window is still waiting for its
  // admission. That he appears after cover() shows that the join was finished while the
  // participants page lay over it.
  expect(await colleague.count()).toBe(0);
  cover();
  await colleague.waitFor();

  await page.keyboard.press('Escape');
  await talkButton(page).waitFor();
});

it('stands on the channel that was joined on a page over it', async () => {
  const page = await here.newWindow();
  await comeOnTheChannel(page, here.server, 'amara');
  await press(page, 'Disconnect');
  await page.goto(`${here.server.origin}/select`);
  await fill(page, { 'Your name': 'Amara on duty' });
  await press(page, /All stations/);
  await page.getByText('Valley team').locator('visible=true').click();
  await press(page, 'Join channel');
  await talkButton(page).waitFor();
  await isIn(page, 'Amara on duty');
  // The wheel glides there.
  await page.getByTestId('ptt-channel-dial').getByText('Valley team').waitFor();
});

it.each([
  ['after another page', false],
  ["as the window's first page", true],
])('Back closes a sheet, then a page, and only then leaves the app, opened %s', async (_, isFirst) => {
  const page = await here.newWindow();
  const { origin } = here.server;
  // replace() puts the app in the place of the window's first entry, so nothing lies before it.
  // goto() adds an entry instead and keeps about:blank behind the app.
  if (isFirst) await page.evaluate((to) => location.replace(to), origin);
  else await page.goto(origin);
  await chooseServer(page, origin);
  await signIn(page, 'jonas');
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
  const back = () => page.evaluate(() => history.back());
  const entry = () => page.evaluate(() => navigation.currentEntry?.index);

  await page.getByTestId('ptt-channel-quick-pick').click();
  await page.getByRole('dialog').waitFor();
  await back();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.getByTestId('ptt-open-channel-people').click();
  await page.getByRole('tab', { name: /^Branch/ }).click();
  await press(page, /^Mei Chen/);
  const call = page.getByRole('button', { name: 'Call', exact: true });
  await call.waitFor();
  // One Back takes away the sheet with the Call button, and the next one the people page beneath
  // it. Each step waits for its result, so that two Backs cannot run into one.
  await back();
  await call.waitFor({ state: 'detached' });
  await back();
  await talkButton(page).waitFor();
  expect(page.url()).toBe(`${origin}/ptt`);

  await back();
  await press(page, 'Exit');
  // With about:blank behind the app, leaving ends there and the rest does not apply. As the
  // window's first page the app stays open at entry 0, and the steps below show that it still
  // works.
  if (!isFirst) return page.waitForURL('about:blank');
  // There is nowhere to go. The next sheet takes Back all the same.
  await eventually(entry).toBe(0);
  await page.getByText('Close it to leave the app').first().waitFor();
  await page.getByTestId('ptt-channel-quick-pick').click();
  await page.getByRole('dialog').waitFor();
  await back();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await talkButton(page).waitFor();
  expect(page.url()).toBe(`${origin}/ptt`);
});
