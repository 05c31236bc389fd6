/*
 * Plays an operator who sends and stops notices, and checks how the app brings them up, lists
 * them, reads them out and holds them back. A notice is written on the practice server, and where
 * the app is already open a wake tells it to look; the app then fetches the list. Ordinary notices
 * come in a dialog, those that must be read in a region that stays on the page. The later tests
 * set them against talking, calls and SOS, with a colleague connected straight to the server.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp } from '../server/calls/verbs.fixture.ts';
import { happensTo, operatorSendsNotice, operatorStopsNotice } from '../server/notices/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { pushTokensOf, wakes } from '../server/wake/verbs.fixture.ts';
import { firstLookIsOver } from './browserNotifications.ts';
import { speaking } from './speaking.ts';
import { appIsKept, arriveAt, eventually, isIn, openTab, press, sees, signIn, sizes, tab } from './steps.ts';
import { keepsTheApp, practice } from './support.ts';
import { comeOnTheChannel, hold, talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice({ hard: true });
// Notices that an earlier test sent would otherwise come up in the next one.
beforeEach(() => {
  here.server.organisation.notices = {};
});

/**
 * The dialog and the region below share their name and are told apart by their role alone.
 */
const announcements = (page: Page) => page.getByRole('dialog', { name: 'Announcements' });
/** Those that must stay. */
const standing = (page: Page) => page.getByRole('region', { name: 'Announcements' });
const announces = (page: Page, title: string) =>
  announcements(page).getByRole('heading', { name: title }).waitFor();
const list = (page: Page) => page.getByRole('list', { name: 'Notices' });
const titles = (page: Page) => list(page).getByRole('heading').allInnerTexts();
const tile = (page: Page, title: string) => list(page).getByRole('button').filter({ hasText: title });

/** Gives what lets them come. */
async function holdTheNotices(page: Page): Promise<() => void> {
  // The function of a promise runs at once, so letThemCome is already the real one when it is
  // returned.
  let letThemCome = () => {};
  const wanted = new Promise<void>((resolve) => {
    letThemCome = resolve;
  });
  // Holds back every request for notices. Once released, later ones pass straight through, since
  // the promise stays resolved.
  await page.context().route('**/get_notices', (route) => wanted.then(() => route.continue()));
  return letThemCome;
}

it('shows notices by their rules, and has them without a network, read and cleared as they were', async () => {
  const { server } = here;
  // Of the notices sent here this one alone asks to be spoken, so it has to be the only text the
  // engine gets.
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
  // Escape puts the notice away without settling it: the same one comes up again after the reload
  // without a network.
  await page.keyboard.press('Escape');
  await announcements(page).waitFor({ state: 'hidden' });

  // Both conditions have to hold for the same element, so this gives 1 while the Me tab carries
  // the mark and 0 otherwise.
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
  // Held for 700 milliseconds, the tile is chosen instead of opened.
  await tile(page, 'Drill on Friday').click({ delay: 700 });
  await sees(page, '1 chosen');
  await press(page, 'Clear these');
  await tile(page, 'Drill on Friday').waitFor({ state: 'hidden' });

  // Without a network the reload can only be answered from what the browser keeps, so the app has
  // to be stored first.
  await appIsKept(page);
  await page.context().setOffline(true);
  await page.reload();
  // Three of the four are left: what was cleared stays away although the list comes from the
  // phone.
  await eventually(() => titles(page)).toEqual(['New rota', 'Radio check', 'An answer to your report']);
  // The reload opens the list again, and there no dialog comes up. It does after leaving it.
  await press(page, 'Back');
  await announces(page, 'New rota');
  await press(page, 'Next');
  await press(page, 'Mark all as read');
  await announcements(page).waitFor({ state: 'hidden' });
  await eventually(newsMarks).toBe(0);

  await page.context().setOffline(false);
  await page.reload();
  // Comes up although everything was marked as read, because its show_style is every_open.
  await announces(page, 'Radio check');
  await press(page, 'Mark as read');
  // Shown a second time, but not read out a second time.
  expect(engine.texts).toHaveLength(1);
});

it('brings up a notice that comes while the app is open, and keeps what must stay until it is stopped', async () => {
  const { server } = here;
  const { page } = await here.newPhone();
  await arriveAt(page, server);
  await signIn(page, 'mei');
  await openTab(page, 'Users');
  // What is listed at the first look is not new.
  await eventually(() => pushTokensOf(server, 'mei')).toHaveLength(1);
  // Writes the notice first and then wakes the phone, so that it is there when the app looks. The
  // id is given back for stopping it later.
  const publishes = (title: string, more = {}) => {
    const noticeId = operatorSendsNotice(server, title, more);
    wakes(server, 'mei', { kind: 'broadcast', title, body: '', data: { notice_id: noticeId } });
    return noticeId;
  };
  publishes('New rota');
  await announces(page, 'New rota');
  publishes('Fog on the fell');
  // The second notice joined the dialog that was open, behind the first, and is reached with Next.
  await press(page, 'Next');
  await announces(page, 'Fog on the fell');
  await press(page, 'Mark all as read');
  await announcements(page).waitFor({ state: 'hidden' });

  const id = publishes('The bridge is closed', { show_style: 'must_read', description: 'Take the ferry.' });
  await standing(page).getByText('Take the ferry.').waitFor();
  // A notice that must be read goes to the region and must not open the dialog as well.
  expect(await announcements(page).count()).toBe(0);
  publishes('The ferry is full', { show_style: 'must_read' });
  await standing(page).getByText('The ferry is full').waitFor();
  // The newer one is in front, and Next leads to the older one, known by its description.
  await standing(page).getByRole('button', { name: 'Next' }).click();
  await standing(page).getByText('Take the ferry.').waitFor();
  // No wake is sent from here. The notice has to disappear all the same, and the other takes its
  // place.
  operatorStopsNotice(server, id);
  await standing(page).getByText('The ferry is full').waitFor();
});

it('has a notice that came to a hidden tab read by whoever comes back, also to the page loaded anew', async () => {
  const { server } = here;
  const page = await here.newWindow(keepsTheApp);
  await arriveAt(page, server);
  await signIn(page, 'diego');
  await isIn(page, 'Diego Fuentes');
  // Whatever is listed at the first look does not count as new, so a notice sent before its end
  // would not come up.
  await firstLookIsOver(page);
  // Two ways to return, one after the other: the tab is seen again, or the page is loaded anew.
  for (const comesBack of [() => turn(page, 'visible'), () => page.reload()]) {
    await turn(page, 'hidden');
    const title = operatorSendsNotice(server, 'Fog on the fell');
    // Listens before the wake is sent, or a quick answer could be missed.
    const listed = page.waitForResponse('**/get_notices');
    wakes(server, 'diego', { kind: 'broadcast', title, body: '', notice_id: title });
    await listed;
    // That nothing appears cannot be waited for, so the dialog gets a second and a half in which
    // it could wrongly come up.
    await page.waitForTimeout(1_500);
    expect(await announcements(page).count()).toBe(0);
    await comesBack();
    await announces(page, 'Fog on the fell');
    await press(page, 'Mark as read');
    // Read and closed, so that the second round starts without a dialog of the first.
    await announcements(page).waitFor({ state: 'hidden' });
  }
});

it('lets somebody talk, join and call for help beside a notice that must stay, by finger, mouse and keys', async () => {
  const { server } = here;
  // Forty lines of text, more than a phone's screen holds, so the notice would push the buttons
  // away if it were given all the room it asks for.
  const id = operatorSendsNotice(server, 'The bridge is closed', {
    show_style: 'must_read',
    description: 'Take the ferry.\n'.repeat(40),
  });
  const { page } = await here.newPhone();
  const title = standing(page).getByRole('button', { name: 'The bridge is closed' });
  const jonas = await MemberInTest.join(server, 'jonas');
  // Takes a way to begin talking that gives back the way to end it, so finger, mouse and key run
  // through the same checks. The colleague listens before the press, so that the event is not
  // missed.
  const talks = async (begin: () => Promise<() => Promise<unknown>>) => {
    const heard = jonas.hears('user-pushed-ptt-button');
    const end = await begin();
    await heard;
    await sees(page, 'You are speaking');
    await end();
    await sees(page, 'Nobody is speaking.');
  };
  const byKey = async () => {
    await page.keyboard.down('Space');
    return () => page.keyboard.up('Space');
  };
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await title.waitFor();
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    // There is no room for its words until somebody asks for them.
    if (height < 700) await title.and(page.locator('[aria-expanded="false"]')).click();
    // A trial click checks that the button is visible, at rest and not covered, but does not press
    // it. No alarm is raised.
    await page.getByRole('button', { name: 'SOS', exact: true }).click({ trial: true });
    await press(page, 'Connect');
    await talkButton(page).waitFor();
    await talks(() => hold(page));
    await talks(byKey);
    await press(page, 'Quick controls');
    await page.getByRole('button', { name: 'SOS', exact: true }).click({ trial: true });
    // The opened controls and the notice together must not squeeze the talk button to 90 pixels or
    // less.
    expect((await talkButton(page).boundingBox())?.height).toBeGreaterThan(90);
    await press(page, 'Disconnect');
  }

  // What comes up moves nothing under a finger, and hides nobody who needs help.
  await press(page, 'Connect');
  const lift = await hold(page);
  await sees(page, 'You are speaking');
  // Sent while the button is held. It may be hinted at as a status, but joins the standing notices
  // only after the finger is lifted.
  const next = operatorSendsNotice(server, 'Take the north gate', { show_style: 'must_read' });
  wakes(server, 'amara', {
    kind: 'broadcast',
    title: 'Take the north gate',
    body: '',
    data: { notice_id: next },
  });
  await page.getByRole('status', { name: 'Take the north gate' }).waitFor();
  expect(await standing(page).getByText('Take the north gate').count()).toBe(0);
  await lift();
  await standing(page).getByText('Take the north gate').waitFor();
  await jonas.ask('ptt-start-sos');
  // The colleague's SOS has to be within reach although two notices are standing.
  await page.getByTestId('ptt-emergency').click({ trial: true });
  await jonas.ask('ptt-end-sos');
  for (const one of [id, next]) operatorStopsNotice(server, one);
  await standing(page).waitFor({ state: 'hidden' });
  jonas.socket.close();
});

it('puts a notice aside for a call, a pressed notification and a talk', async () => {
  const { server } = here;
  operatorSendsNotice(server, 'Fog on the fell');
  const { page, host } = await here.newPhone();
  // Set before the app is opened, so that the first list of notices is still on its way when the
  // talk begins.
  const letThemCome = await holdTheNotices(page);
  const jonas = await MemberInTest.join(server, 'jonas');
  await comeOnTheChannel(page, server, 'mei');
  const lift = await hold(page);
  await jonas.hears('user-pushed-ptt-button');
  letThemCome();
  // The mark shows that the list has arrived. Only then does the missing dialog mean that it is
  // held back, and not merely late.
  await page.locator('[aria-description="Something is new"]').waitFor();
  await sees(page, 'You are speaking');
  expect(await announcements(page).count()).toBe(0);
  await lift();
  await announces(page, 'Fog on the fell');
  // An SOS takes the dialog away, and its end brings the same notice back, since nobody has read
  // it. The call below goes the same way.
  await jonas.ask('ptt-start-sos');
  await page.getByTestId('ptt-emergency').click({ trial: true });
  await announcements(page).waitFor({ state: 'hidden' });
  await jonas.ask('ptt-end-sos');
  await announces(page, 'Fog on the fell');
  jonas.socket.close();

  colleagueCalls(server, 'jonas', 'mei');
  await announcements(page).waitFor({ state: 'hidden' });
  colleagueHangsUp(server, 'jonas');
  await announces(page, 'Fog on the fell');
  // The pressed notification carries the bare number: from an id such as notice-7 the payload gets
  // 7.
  const notice = operatorSendsNotice(server, 'New rota').replace('notice-', '');
  await host.callTheApp('corvane/notifications', 'pressed', {
    payload: JSON.stringify({ to: 'notices', notice }),
  });
  // This dialog bears the notice's own name and not that of the announcements, so it is the one
  // that was pressed, not the one that was waiting.
  await page.getByRole('dialog', { name: 'New rota' }).getByRole('button', { name: 'Mark as read' }).click();
  await press(page, 'Back');
  await announces(page, 'New rota');
});
