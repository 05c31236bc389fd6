import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp } from '../server/calls/verbs.fixture.ts';
import { happensTo, operatorSendsNotice, operatorStopsNotice } from '../server/notices/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { speaking } from './speaking.ts';
import { arriveAt, eventually, openTab, press, sees, signIn, tab } from './steps.ts';
import { keepsTheApp, practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

const here = practice({ hard: true });
beforeEach(() => {
  here.server.organisation.notices = {};
});

const announcements = (page: Page) => page.getByRole('dialog', { name: 'Announcements' });
const announces = (page: Page, title: string) =>
  announcements(page).getByRole('heading', { name: title }).waitFor();
const list = (page: Page) => page.getByRole('list', { name: 'Notices' });
const titles = (page: Page) => list(page).getByRole('heading').allInnerTexts();
const tile = (page: Page, title: string) => list(page).getByRole('button').filter({ hasText: title });

/** Gives what lets them come. */
async function holdTheNotices(page: Page): Promise<() => void> {
  let letThemCome = () => {};
  const wanted = new Promise<void>((resolve) => {
    letThemCome = resolve;
  });
  await page.context().route('**/get_notices', (route) => wanted.then(() => route.continue()));
  return letThemCome;
}

it('shows notices by their rules, and has them without a network, read and cleared as they were', async () => {
  const { server } = here;
  operatorSendsNotice(server, 'Radio check', { show_style: 'every_open', speak_requested: true });
  operatorSendsNotice(server, 'New rota', { show_style: 'times', custom_link: 'https://example.org/rota' });
  operatorSendsNotice(server, 'Drill on Friday', { description: 'Meet at the north gate.' });
  happensTo(server, 'amara', {
    kind: 'report_answer',
    why: 'A broken gate',
    said: 'It is mended.',
    by: 'Priya',
  });
  const page = await here.newWindow(keepsTheApp);
  const engine = await speaking(page.context());
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await announces(page, 'Drill on Friday');
  await eventually(() => engine.texts).toEqual(['Channel notice. Radio check.']);
  await press(page, 'Next');
  await announces(page, 'New rota');
  await announcements(page).getByRole('button', { name: 'Open link' }).waitFor();
  await page.keyboard.press('Escape');
  await announcements(page).waitFor({ state: 'hidden' });

  const newsMarks = () => tab(page, 'Me').and(page.locator('[aria-description="Something is new"]')).count();
  await eventually(newsMarks).toBe(1);
  await openTab(page, 'Me');
  await press(page, /^Notices/);
  await eventually(() => titles(page)).toEqual([
    'Drill on Friday',
    'New rota',
    'Radio check',
    'An answer to your report',
  ]);
  expect(await list(page).getByRole('img', { name: 'Unread' }).count()).toBe(2);
  await tile(page, 'An answer to your report').click();
  await sees(page, 'From Priya');
  await press(page, 'Close');
  await tile(page, 'Drill on Friday').click({ delay: 700 });
  await sees(page, '1 chosen');
  await press(page, 'Clear these');
  await tile(page, 'Drill on Friday').waitFor({ state: 'hidden' });

  await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}));
  await page.context().setOffline(true);
  await page.reload();
  await eventually(() => titles(page)).toEqual(['New rota', 'Radio check', 'An answer to your report']);
  await press(page, 'Back');
  await announces(page, 'New rota');
  await press(page, 'Next');
  await press(page, 'Mark all as read');
  await announcements(page).waitFor({ state: 'hidden' });
  await eventually(newsMarks).toBe(0);

  await page.context().setOffline(false);
  await page.reload();
  await announces(page, 'Radio check');
  await press(page, 'Mark as read');
  expect(engine.texts).toHaveLength(1);
});

it("keeps a notice that must stay until it is stopped, but not over a call or a pressed notification's page", async () => {
  const { server } = here;
  const id = operatorSendsNotice(server, 'The bridge is closed', { show_style: 'must_read' });
  const { page, host } = await here.newPhone();
  const letThemCome = await holdTheNotices(page);
  await arriveAt(page, server);
  await signIn(page, 'mei');
  await openTab(page, 'Users');
  letThemCome();
  await announces(page, 'The bridge is closed');
  await page.keyboard.press('Escape');
  expect(await announcements(page).getByRole('button').count()).toBe(0);
  await sees(page, 'Your manager asked for this one to stay.');

  colleagueCalls(server, 'jonas', 'mei');
  await announcements(page).waitFor({ state: 'hidden' });
  colleagueHangsUp(server, 'jonas');
  await announces(page, 'The bridge is closed');

  const notice = operatorSendsNotice(server, 'Fog on the fell').replace('notice-', '');
  await host.callTheApp('corvane/notifications', 'pressed', {
    payload: JSON.stringify({ to: 'notices', notice }),
  });
  await page
    .getByRole('dialog', { name: 'Fog on the fell' })
    .getByRole('button', { name: 'Mark as read' })
    .click();
  await press(page, 'Back');
  await announces(page, 'The bridge is closed');
  operatorStopsNotice(server, id);
  await announces(page, 'Fog on the fell');
});

it("lets somebody finish talking, and gives way to a colleague's SOS", async () => {
  const { server } = here;
  operatorSendsNotice(server, 'The bridge is closed', { show_style: 'must_read' });
  const { page } = await here.newPhone();
  const letThemCome = await holdTheNotices(page);
  const jonas = await MemberInTest.join(server, 'jonas');
  await comeOnTheChannel(page, server, 'amara');
  const lift = await hold(page);
  await jonas.hears('user-pushed-ptt-button');
  letThemCome();
  await page.locator('[aria-description="Something is new"]').waitFor();
  await sees(page, 'You are speaking');
  expect(await announcements(page).count()).toBe(0);
  await lift();
  await announces(page, 'The bridge is closed');

  await jonas.ask('ptt-start-sos');
  await page.getByTestId('ptt-emergency').click({ trial: true });
  await jonas.ask('ptt-end-sos');
  await announces(page, 'The bridge is closed');
  jonas.socket.close();
});
