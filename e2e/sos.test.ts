/*
 * Takes an SOS through its whole life in real browser pages: raised by key or button, counted
 * down, cancelled or sent, heard by others, and ended. The tests compare what the pages show and
 * which sound flows with the alerts the practice server holds for channel 11, because a screen may
 * say one thing and the server another. Between raising and ending they put trouble in the way,
 * such as broken lines, reloads, refusals, a lost session or a dead microphone. `onThePhone`
 * prepares a page on the channel whose phone keys can be pressed from the test.
 */
import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { resetPassword } from '../server/account/verbs.fixture.ts';
import { writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { reportsOf } from '../server/reports/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { countSound, hearsMore, sendsMore, sendsNothing } from './sound.ts';
import { eventually, openAnew, openTab, press, sees } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, openParticipants, sosIsOn, talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice({ hard: true });

const quay = { latitude: 60.39, longitude: 5.32 };
/**
 * Read from the server's own room, so it tells whose SOS is out whatever the pages show.
 */
const alerts = () => [...here.server.signaling.roomFor('11').alerts.values()].map(({ name }) => name);
const isAt = (page: Page, path: string) => eventually(() => new URL(page.url()).pathname).toBe(path);
/**
 * The long wait leaves room for the countdown, or for a line to come back, before the heading
 * appears.
 */
const says = (page: Page, name: string) => page.getByRole('heading', { name }).waitFor({ timeout: 40_000 });
const counts = (page: Page) => page.getByRole('timer').waitFor();
const banner = (page: Page) => page.getByTestId('ptt-emergency');
/**
 * Looks for the name anywhere in the key, so whatever stands around it in the storage doesn't
 * matter.
 */
const hasACountdown = async (page: Page) =>
  Object.keys(await storedBy(page)).some((key) => key.includes('sos_countdown_deadline_utc'));

/**
 * Waits until the phone's talk service runs before handing out `pressKey`, since the keys are
 * pressed on that service and not in the page. Settings given by the caller win over the position
 * at the quay.
 */
async function onThePhone(handle: string, settings: BrowserContextOptions = {}) {
  const { page, host } = await here.newPhone({ geolocation: quay, ...settings });
  await countSound(page);
  await comeOnTheChannel(page, here.server, handle);
  await eventually(() => host.talkService.isRunning).toBe(true);
  return { page, host, pressKey: host.talkService.press };
}

it('counts down, can be cancelled, reaches a colleague with sound and position, outlasts a break, and ends', async () => {
  const colleague = await here.newWindow({ permissions: ['microphone'] });
  await countSound(colleague);
  const [{ page, pressKey }] = await Promise.all([
    onThePhone('amara'),
    comeOnTheChannel(colleague, here.server, 'jonas'),
  ]);
  // An SOS counts as heard when three things agree: the sender is told to speak, the colleague
  // sees who needs help, and more sound reaches the colleague.
  async function isHeard() {
    await says(page, 'Speak Now');
    await sees(colleague, 'Amara Okafor needs help');
    await hearsMore(colleague);
  }
  // Takes the way of ending as a parameter, because the same course is run twice: once ended by
  // the button and once by the talk key.
  async function outlastsABreakUntil(end: () => Promise<void>) {
    await isHeard();
    await sees(colleague, '60.39000, 5.32000');
    await banner(colleague).getByTestId('place-pin').waitFor();
    // Cuts the sender's connection from the server's side. The page has to notice, reconnect and
    // be heard again with nobody pressing anything.
    here.server.signaling.hangUp(personCalled(here.server.organisation, 'amara'));
    await says(page, 'Reconnecting your SOS');
    await isHeard();
    // While an SOS is on, the key that opens the session has to lead to the SOS page and not to
    // the talk page.
    await pressKey('openSession');
    await isAt(page, '/sos_speak');
    await end();
    await isAt(page, '/ptt');
    await banner(colleague).waitFor({ state: 'hidden' });
    await banner(page).waitFor({ state: 'hidden' });
    await sendsNothing(page);
  }

  // Each pair is a way to raise and a way to cancel. Going back cancels as the button does, and so
  // does the talk key, which ends an SOS once it is out.
  for (const [raise, cancel] of [
    ['sosHotkey', () => press(page, 'Cancel SOS')],
    ['sosHotkey', () => page.goBack()],
    ['headsetSos', () => press(page, 'Cancel SOS')],
    ['headsetSos', () => pressKey('pttToggle')],
  ] as const) {
    await pressKey(raise);
    await counts(page);
    await cancel();
    await isAt(page, '/ptt');
    // The stored deadline has to go as well: an SOS goes on from it after a reload, so one left
    // behind could send a cancelled SOS.
    await eventually(() => hasACountdown(page)).toBe(false);
  }
  expect(alerts()).toEqual([]);

  await pressKey('sosHotkey');
  await outlastsABreakUntil(() => press(page, 'End SOS'));
  // The reports are compared without regard to order, and others may stand among them.
  await eventually(() => reportsOf(here.server, 'amara', 'sos_event').map((one) => one.event_type)).toEqual(
    expect.arrayContaining(['sos_start', 'sos_end']),
  );
  // The ended SOS is still in the browser's history. Going forward to it must neither show it nor
  // raise it again.
  await page.goForward();
  await isAt(page, '/ptt');
  await pressKey('headsetSos');
  await outlastsABreakUntil(() => pressKey('pttToggle'));

  // Opened by address with no SOS running, both pages have to give way to the talk page.
  for (const path of ['/sos', '/sos_speak']) {
    await page.goto(here.server.origin + path);
    await isAt(page, '/ptt');
    await talkButton(page).waitFor();
  }
  expect([alerts(), await hasACountdown(page)]).toEqual([[], false]);
}, 180_000);

it("is raised from the talk screen at every size, and leaves a colleague's banner that missed its end", async () => {
  const { server } = here;
  const [page, colleague] = await Promise.all([
    here.newWindow({ permissions: ['microphone'] }),
    here.newWindow({ permissions: ['microphone'] }),
  ]);
  await Promise.all([comeOnTheChannel(page, server, 'amara'), comeOnTheChannel(colleague, server, 'jonas')]);
  await press(page, 'Quick controls');
  // The last size, 200 by 200, is the tightest: the button, the countdown and the cancelling must
  // all be within reach there too.
  for (const [width, height] of [
    [390, 844],
    [820, 1180],
    [1280, 800],
    [200, 200],
  ] as const) {
    await page.setViewportSize({ width, height });
    await press(page, 'SOS');
    await counts(page);
    await press(page, 'Cancel SOS');
    await isAt(page, '/ptt');
  }
  expect(alerts()).toEqual([]);

  await press(page, 'SOS');
  await says(page, 'Speak Now');
  await page.setViewportSize({ width: 360, height: 640 });
  // Three people write so that notices come up over the SOS page. The trial click that follows
  // presses nothing, but fails if something else would catch the click.
  for (const who of ['mei', 'leila', 'kofi']) writes(server, who, { to: 'amara' }, 'Where are you now?');
  await sees(page, 'Where are you now?');
  // Nothing lies over the words that tell them whether they are heard.
  await page.getByRole('heading', { name: 'Speak Now' }).click({ trial: true, timeout: 3_000 });
  await press(colleague, 'Raise');
  for (const size of [
    { width: 390, height: 844 },
    { width: 360, height: 640 },
    { width: 740, height: 360 },
  ]) {
    await colleague.setViewportSize(size);
    // Nothing lies over the name.
    await banner(colleague).getByText('Amara Okafor needs help').click({ trial: true });
  }
  // At this size the quick controls give up their place, and the banner stays.
  await colleague.setViewportSize({ width: 200, height: 200 });
  await colleague.getByRole('button', { name: 'Quick controls' }).waitFor({ state: 'hidden' });
  await sees(colleague, 'Amara Okafor needs help');
  // The order matters: the colleague is offline before the connection is cut, so they can't
  // reconnect and learn of the end as it happens. The banner has to go once they are back.
  await colleague.context().setOffline(true);
  server.signaling.hangUp(personCalled(server.organisation, 'jonas'));
  await press(page, 'End SOS');
  await eventually(alerts).toEqual([]);
  await colleague.context().setOffline(false);
  await banner(colleague).waitFor({ state: 'hidden' });
}, 180_000);

it('opens, as a question does, when the network has gone right after the first sign-in', async () => {
  const { page, pressKey } = await onThePhone('amara');
  // Goes offline as soon as the talk service runs, so the SOS page has to open with what the app
  // already has.
  await page.context().setOffline(true);
  await page.getByRole('dialog', { name: 'Reconnecting...' }).waitFor();
  await pressKey('sosHotkey');
  await counts(page);
  // The other tests find "Cancel SOS" during the countdown and "End SOS" after it. Here the SOS
  // gets past its countdown without a network and can still be put away.
  await press(page, 'End SOS');
  await isAt(page, '/ptt');
});

it('says so when it was refused or not answered, and is heard beside a second one', async () => {
  const { server } = here;
  const { page, pressKey } = await onThePhone('mei');
  const jonas = await MemberInTest.join(server, 'jonas');
  // Spoils one answer. The next request would be granted, were it not for the second disturbance
  // below.
  server.disturb('ptt-start-sos', { body: { status: 'denied' } });
  await pressKey('sosHotkey');
  await says(page, 'No SOS was sent');
  await sees(page, 'did not grant SOS priority');

  // From here no request to start gets an answer, however often the page asks, until the returned
  // function is called.
  const answers = server.disturb('ptt-start-sos', { body: {}, answers: 0, times: Infinity });
  // Whoever is in distress taps twice.
  await page.getByRole('button', { name: 'Try again' }).dblclick();
  await says(page, 'Sending your SOS');
  await sees(page, /^The server has not answered, so others may not know/);
  // As long as the server hasn't confirmed the SOS, no voice may go out.
  await sendsNothing(page);
  // Nobody presses "Try again" after this: the page has to get through on its own.
  answers();
  await says(page, 'Speak Now');
  await jonas.ask('ptt-start-sos', { request_id: 'his' });
  await sees(page, 'Somebody else needs help too');
  // The colleague's SOS must not take the voice away from the first one.
  await sendsMore(page);
  await jonas.ask('ptt-end-sos');
  await says(page, 'Speak Now');
  // Leaving the channel by key ends the SOS on the server too, and the page reports that the end
  // was received.
  await pressKey('leaveChannel');
  await eventually(alerts).toEqual([]);
  await sees(page, /^SOS end was acknowledged/);
  // Nobody is asked whether they want to close the app.
  await page.getByRole('button', { name: 'Join a channel to start talking' }).click({ trial: true });
  jonas.socket.disconnect();
}, 180_000);

it('tells also a place that the phone knows only roughly, and has it said where the service takes none', async () => {
  const { page, host, pressKey } = await onThePhone('amara');
  // Set once the phone is on the channel, so the SOS is raised with a rough position allowed. It
  // still has to be sent and shown.
  host.permissions.status.location = 'limited';
  const jonas = await MemberInTest.join(here.server, 'jonas');
  await pressKey('sosHotkey');
  await says(page, 'Speak Now');
  expect((await jonas.hears('user-location')).location).toMatchObject(quay);
  await sees(page, 'Your position: 60.39000, 5.32000');
  const toSayIt = page.getByText('Say where you are: others may not see it.');
  // As long as the service takes the position, nobody is asked to say where they are.
  expect(await toSayIt.count()).toBe(0);

  const channel = here.server.organisation.channels.find(({ id }) => id === '11') ?? expect.fail();
  channel.permissions.can_view_map = false;
  // The channel belongs to the practice server that the tests share, so the permission is given
  // back even if an expectation below fails.
  onTestFinished(() => {
    channel.permissions.can_view_map = true;
  });
  // Whoever comes is told where they are.
  const mei = await MemberInTest.join(here.server, 'mei');
  // The hint comes up once Mei has joined after the change. The sender's own page goes on showing
  // the position.
  await toSayIt.waitFor();
  await sees(page, 'Your position: 60.39000, 5.32000');
  await press(page, 'End SOS');
  await eventually(alerts).toEqual([]);
  for (const { socket } of [jonas, mei]) socket.disconnect();
});

it('goes on after a restart: out where the phone has kept the channel, else shown as not sent', async () => {
  const { page, pressKey } = await onThePhone('amara');
  // Leaves the app during the countdown and comes back after the deadline. The page is really gone
  // meanwhile, so all that can carry the SOS over is what the phone has stored.
  async function runsOutWhileAway(meanwhile?: () => Promise<void>) {
    await pressKey('sosHotkey');
    await eventually(() => hasACountdown(page)).toBe(true);
    // Taken after the deadline was seen in storage, so the five seconds below are counted from a
    // moment when the countdown was already running.
    const seenAt = Date.now();
    await page.goto('about:blank');
    await meanwhile?.();
    await eventually(() => Date.now() - seenAt).toBeGreaterThan(5_000);
    await page.goto(here.server.origin);
  }

  await pressKey('headsetSos');
  await eventually(() => hasACountdown(page)).toBe(true);
  // Reloaded in the middle of the countdown: it has to run on and the SOS has to go out.
  await page.reload();
  await sosIsOn(page);
  // One that is out is heard again.
  await page.reload();
  await sosIsOn(page);
  await sendsMore(page);
  await press(page, 'End SOS');
  await isAt(page, '/ptt');
  await eventually(alerts).toEqual([]);

  // The phone is still on its channel, so the SOS goes out on return although its countdown ended
  // unseen.
  await runsOutWhileAway();
  await sosIsOn(page);
  expect(alerts()).toEqual(['Amara Okafor']);
  await press(page, 'End SOS');
  await isAt(page, '/ptt');

  // With the channel left in the meantime there is nowhere to send it. The page has to say so, and
  // the server must hold no alert.
  await runsOutWhileAway(() => pressKey('leaveChannel'));
  await says(page, 'No SOS was sent');
  await press(page, 'Close');
  await isAt(page, '/ptt');
  expect(alerts()).toEqual([]);
}, 180_000);

it("goes on under other pages, and the channel's notice leads back to it", async () => {
  const { page, pressKey } = await onThePhone('jonas');
  await pressKey('sosHotkey');
  await counts(page);
  await openParticipants(page);
  await pressKey('openSession');
  await counts(page);
  // Left a second time during the countdown, and now no key is pressed: the SOS has to go out
  // while another page is open.
  await openParticipants(page);
  await sosIsOn(page);
  await openParticipants(page);
  await pressKey('openSession');
  await sosIsOn(page);
  await sendsMore(page);
  expect(alerts()).toEqual(['Jonas Lindqvist']);

  // Moves to the talk page without loading anything. `pushState` fires no event of its own, so one
  // is sent by hand for the app to notice, and `idx` goes up by one to keep the history entries
  // numbered in order.
  await page.evaluate(() => {
    history.pushState({ idx: history.state.idx + 1 }, '', '/ptt');
    dispatchEvent(new PopStateEvent('popstate'));
  });
  await openTab(page, 'Me');
  await press(page, 'Sign out');
  // Signing out would end the SOS, so it is asked about first. Staying leaves it on.
  await sees(page, 'Nobody else is on All stations. If you leave it, your SOS ends.');
  await press(page, 'Stay signed in');
  await pressKey('openSession');
  await sosIsOn(page);
  // Back from an SOS that is out ends it, just as back during the countdown cancels it.
  await page.goBack();
  await eventually(alerts).toEqual([]);
  await sendsNothing(page);
});

it('goes on when its page is loaded again, and asks whoever comes back in another window', async () => {
  const { server } = here;
  let page = await here.newWindow();
  await countSound(page);
  await comeOnTheChannel(page, server, 'diego');
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await sosIsOn(page);
  await page.reload();
  await sosIsOn(page);
  await sendsMore(page);
  await press(page, 'End SOS');
  await eventually(alerts).toEqual([]);

  // Nobody has it yet when the page is loaded again.
  const heal = server.disturb('ptt-start-sos', { answers: 0, times: Infinity });
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await says(page, 'Sending your SOS');
  // Reloaded while the request is still unanswered: the page has to take up the sending again, and
  // gets through once the server answers.
  await page.reload();
  await says(page, 'Sending your SOS');
  heal();
  await sosIsOn(page);
  await sendsMore(page);

  // Unlike a reload, a new window doesn't go on by itself: it says that the SOS has stopped and
  // leaves raising it again to the person.
  page = await openAnew(page);
  await says(page, 'Your SOS has stopped');
  await sees(page, 'Nobody on the channel hears you any more.');
  await press(page, 'Try again');
  await sosIsOn(page);

  await press(page, 'End SOS');
  await eventually(alerts).toEqual([]);
  await page.reload();
  // The app is about to bring them back to their channel.
  await press(page, 'Quick controls');
  // Pressed right after the reload, perhaps before the app is back on its channel. The SOS must
  // not get lost in between.
  await press(page, 'SOS');
  await sosIsOn(page);
  await press(page, 'End SOS');
  await eventually(alerts).toEqual([]);
  // An SOS that was ended must not come back with a reload.
  await page.reload();
  await sees(page, 'Nobody is speaking.');
  expect(new URL(page.url()).pathname).toBe('/ptt');
}, 120_000);

it('tells somebody whose session ends in their pocket that no SOS was sent', async () => {
  const { organisation } = here.server;
  const { page, pressKey, host } = await onThePhone('leila');
  // Hidden before the key is pressed, so the page can't tell them anything and the phone's
  // notifications have to.
  await turn(page, 'hidden');
  await pressKey('headsetSos');
  // Ends the session straight after the key, before the SOS has gone out.
  resetPassword(organisation, personCalled(organisation, 'leila'), 'greymountain');
  const words = 'No SOS was sent';
  const shade = () => host.notifications.shown.map(({ title }) => title);
  await eventually(shade).toContain(words);
  await turn(page, 'visible');
  await sees(page, words);
  // Once the page itself shows the words, the notification is taken away.
  await eventually(shade).not.toContain(words);
}, 120_000);

it.each([
  ['is missing', () => Promise.reject(new DOMException('', 'NotFoundError'))],
  [
    'is muted on the headset',
    async (wanted?: MediaStreamConstraints) => {
      // Called on the prototype because the page's own `getUserMedia` has been replaced by this
      // very function, which would otherwise call itself without end.
      const stream = await MediaDevices.prototype.getUserMedia.call(navigator.mediaDevices, wanted);
      // `muted` can't be assigned on a track, so a property of the same name is laid over it on
      // the object itself.
      for (const track of stream.getTracks()) Object.defineProperty(track, 'muted', { value: true });
      return stream;
    },
  ],
])('goes out where the microphone %s, and says that no voice does', async (_how, open) => {
  const { page, host } = await here.newPhone();
  // The function travels into the page as its source text, so it can use nothing from this module.
  // It has to be in place before the app is opened.
  await page.addInitScript(`navigator.mediaDevices.getUserMedia = ${open}`);
  await comeOnTheChannel(page, here.server, 'mei');
  await eventually(() => host.talkService.isRunning).toBe(true);
  await host.talkService.press('sosHotkey');
  await says(page, 'No voice goes out');
  expect(alerts()).toContain('Mei Chen');
  await page.goBack();
  // Asks about Mei by name, so other alerts in the room don't matter here.
  await eventually(alerts).not.toContain('Mei Chen');
});
