/*
 * Checks how notifications come, lead somewhere when pressed and go again, in a browser and on a
 * phone whose side is played by `host`. Messages, notices and calls are made straight on the
 * practice server, which the tests reach through the shared `here`, and the app's answer is then
 * read from the page or from the list of shown notifications. Several steps hang on whether the
 * page is hidden at that moment, so the calls to `turn` must stay where they are. Because the app
 * answers in its own time, most outcomes are waited for rather than read once.
 */
import { expect, it } from 'vitest';
import { colleagueCalls } from '../server/calls/verbs.fixture.ts';
import { writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { wakes } from '../server/wake/verbs.fixture.ts';
import type { ShownData } from '../src/host/notifications/workerWords.ts';
import {
  firstLookIsOver,
  noteWhatIsShown,
  pressInTheBrowser,
  shownInTheBrowser,
} from './browserNotifications.ts';
import { clock, status } from './calling.ts';
import { message } from './chatting.ts';
import { arriveAt, eventually, isIn, openAccount, press, sees, signIn } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { keepsTheApp, practice } from './support.ts';
import { comeOnTheChannel, sosIsOn, talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

/**
 * Builds the payload that a notification for a private chat carries. `more` is spread last, so a
 * test can add a field such as `acct` or replace one of the usual ones.
 */
const toTheChatWith = (handle: string, more: object = {}) =>
  JSON.stringify({
    to: 'privateChat',
    person: personCalled(here.server.organisation, handle).id,
    name: handle,
    ...more,
  });

it('in a browser, tells of an SOS that failed unseen, opens what is pressed, and withdraws what was read', async () => {
  const page = await here.newWindow({ ...keepsTheApp, permissions: ['microphone', 'notifications'] });
  const shown = () => shownInTheBrowser(page);
  // This comes before the app is opened, so that nothing shown is missed. The same array is read
  // again later and fills up meanwhile; unlike `shown`, it also keeps what has been withdrawn
  // since.
  const noted = await noteWhatIsShown(page);
  writes(here.server, 'mei', { to: 'amara' }, 'The splints have come.');
  // With something else unread, only the notifications of what was read go.
  writes(here.server, 'jonas', { group: 1 }, 'Who has them?');
  await comeOnTheChannel(page, here.server, 'amara');

  // Puts up a notification through the service worker, as if it had outlived the app that showed
  // it. The tag is the id, so a repeat of the loop replaces the notification instead of adding a
  // second one.
  const leftByAnEarlierRun = async (title: string, id: number, payload: string) => {
    const data: ShownData = { id, channelId: 'corvane_messages', payload, ongoing: false, quietButtons: [] };
    // The browser drops one that is being shown just when the app asks it for its list.
    do
      await page.evaluate(
        async ({ title, data }) =>
          (await navigator.serviceWorker.ready).showNotification(title, { tag: String(data.id), data }),
        { title, data },
      );
    while (!(await shown()).includes(title));
  };
  await leftByAnEarlierRun('First', 1, toTheChatWith('mei'));
  await leftByAnEarlierRun('Second', 2, toTheChatWith('mei'));
  await leftByAnEarlierRun('Talk', 3, '{"to":"talkScreen"}');
  // The window looked at last is not the one in which the app runs.
  const other = await page.context().newPage();
  await other.goto(here.server.origin);
  await sees(other, 'Corvane is open in another window.');
  await pressInTheBrowser(page, 'First');
  await message(page, 'The splints have come.').waitFor();
  // Only "First" was pressed, but "Second" leads to the same chat and goes with it. "Talk" leads
  // elsewhere and has to stay.
  await eventually(shown).toEqual(['Talk']);
  await pressInTheBrowser(page, 'Talk');
  await talkButton(page).waitFor();

  here.server.disturb('ptt-start-sos', { body: { status: 'denied' } });
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  // The page may be hidden only once the SOS is under way, or the press itself would be lost. The
  // refusal then has to reach somebody who is not looking.
  await page.getByRole('button', { name: 'Cancel SOS' }).waitFor();
  await turn(page, 'hidden');
  await eventually(() => noted).toContain('No SOS was sent');
  expect(await shown()).toEqual(['No SOS was sent']);
  await turn(page, 'visible');
  await press(page, 'Close');
  await eventually(shown).toEqual([]);
});

it('in a browser, leaves the latest of many notices standing', async () => {
  const page = await here.newWindow({ ...keepsTheApp, permissions: ['microphone', 'notifications'] });
  const noted = await noteWhatIsShown(page);
  await arriveAt(page, here.server);
  await signIn(page, 'diego');
  await isIn(page, 'Diego Fuentes');
  await firstLookIsOver(page);
  await turn(page, 'hidden');
  const titles = Array.from({ length: 15 }, (_, at) => `Notice ${at + 1}`);
  for (const title of titles) wakes(here.server, 'diego', { kind: 'broadcast', title, body: '' });
  await eventually(() => noted).toEqual(titles);
  // All fifteen were shown in order, yet only the latest twelve remain: `slice(3)` drops "Notice
  // 1" to "Notice 3" and keeps 4 to 15. The sets leave open in which order the browser lists them.
  expect(new Set(await shownInTheBrowser(page))).toEqual(new Set(titles.slice(3)));
});

it("on a phone, shows a headset's SOS, and follows a press that started the app to the account that it is for", async () => {
  const { page, host } = await here.newPhone();
  const { notifications, talkService } = host;
  const pressed = (payload: string) => host.callTheApp('corvane/notifications', 'pressed', { payload });
  writes(here.server, 'jonas', { to: 'mei' }, 'Is the stretcher back?');
  await arriveAt(page, here.server);
  await signIn(page, 'mei');
  await openAccount(page);
  // Mei's account id has to be read now, while hers is the active account; after the next sign-in
  // the same entry would be Amara's. It is kept as JSON with the id under `value`, hence the
  // parsing further down.
  const [, meisAccount = ''] =
    Object.entries(await storedBy(page)).find(([key]) => key.endsWith('active_account_id')) ?? [];
  await press(page, 'Add account');
  await page.getByRole('button', { name: /^Back to / }).waitFor();
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');

  // An account that is not on this phone must lead to an explanation, not to a chat of whoever is
  // signed in.
  await pressed(toTheChatWith('jonas', { acct: 'gone' }));
  await sees(page, 'no longer signed in here');
  notifications.keptPress = {
    payload: toTheChatWith('jonas', { acct: JSON.parse(meisAccount).value }),
    actionId: null,
  };
  // The kept press is in place before the reload, so the app finds it as it starts. Amara was the
  // active account, and the message to Mei can appear only after a change to hers.
  await page.reload();
  await message(page, 'Is the stretcher back?').waitFor();

  await pressed('{"to":"talkScreen"}');
  await isIn(page, 'Mei Chen');
  await press(page, 'Join a channel to start talking');
  await eventually(() => talkService.isRunning).toBe(true);
  await turn(page, 'hidden');
  await talkService.press('headsetSos');
  await eventually(() => notifications.shown).toMatchObject([
    { title: 'SOS', ongoing: true, fullScreen: true },
  ]);
  expect([...notifications.channels.values()].map(({ name }) => name)).toContain('Emergency alerts');
  await talkService.press('pttToggle');
  await eventually(() => notifications.shown).toEqual([]);
});

it('opens what a card leads to under a call that rings, and over a call or an SOS with its way back', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone({ geolocation: { latitude: 60.39, longitude: 5.32 } });
  const open = () => press(page, 'Open');
  const notices = page.getByRole('heading', { name: 'Notices', exact: true });
  const aNoticeComes = (title: string) =>
    wakes(server, 'amara', { kind: 'broadcast', title, body: 'At six.' });
  await comeOnTheChannel(page, server, 'amara');

  // The card is opened while the call still rings. The call keeps the screen, and the notices come
  // into view once it has been declined.
  colleagueCalls(server, 'jonas', 'amara');
  await status(page, 'Incoming call');
  aNoticeComes('Drill');
  await open();
  await press(page, 'Decline');
  await notices.waitFor();

  const id = colleagueCalls(server, 'jonas', 'amara');
  await status(page, 'Incoming call');
  await host.keyguard.pressOnThePanel({ kind: 'call', id, action: 'answer' });
  await page.getByTestId('take-the-call').click();
  await status(page, clock);
  aNoticeComes('Another drill');
  await open();
  await notices.waitFor();
  // The opened notices now cover the call, and this press on the phone's own call notice is the
  // way back to it. Without it there would be no "End" to press.
  await host.callService.press('openCall');
  await press(page, 'End');
  await press(page, 'Rejoin');
  await eventually(() => host.talkService.isRunning).toBe(true);

  await host.talkService.press('sosHotkey');
  await sosIsOn(page);
  writes(server, 'jonas', { to: 'amara' }, 'Where are you?');
  await open();
  await message(page, 'Where are you?').waitFor();
  // Going back from the chat must lead to the SOS that still runs, where it can be ended.
  await page.goBack();
  await press(page, 'End SOS');
}, 120_000);
