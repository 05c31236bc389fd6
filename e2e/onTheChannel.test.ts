/*
 * Follows people on and off a channel in real browser windows: joining, leaving, changing
 * channels, and coming back after a broken connection, a restart or a lost network. `joinAs` opens
 * a window for somebody whose screen matters, while `comes` puts a member on the channel without
 * one. `isWith` then compares the names a window shows with those expected. Trouble is made either
 * on the server, by hanging up or refusing a request, or inside the page, by replacing a browser
 * function. `here` and `others` are shared by the tests, and `others` is emptied after each.
 */
import type { BrowserContextOptions, Page } from 'playwright-core';
import { afterEach, expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { arriveAt, eventually, isIn, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, talkButton } from './talking.ts';

const here = practice();

/** There is room for the people beside the talk button. */
const wide: BrowserContextOptions = { viewport: { width: 1280, height: 800 } };

async function joinAs(handle: string): Promise<Page> {
  const page = await here.newWindow(wide);
  await comeOnTheChannel(page, here.server, handle);
  return page;
}

const others: MemberInTest[] = [];
// `splice(0)` empties the list as it hands the members over, so the next test starts with none and
// nobody is disconnected twice.
afterEach(() => {
  for (const { socket } of others.splice(0)) socket.disconnect();
});

/** Somebody else on a channel, without a window. */
async function comes(handle: string, channel?: string): Promise<MemberInTest> {
  const member = await MemberInTest.join(here.server, handle, channel);
  others.push(member);
  return member;
}

/**
 * Waits until the panel names exactly these people, in this order. The window's own person is not
 * among them, so a call without names means that they are alone on the channel.
 */
const isWith = (page: Page, ...names: string[]) =>
  eventually(() =>
    page
      .getByRole('tabpanel', { name: /^Channel/ })
      .getByTestId('member-name')
      .allTextContents(),
  ).toEqual(names);

it('shows two people who comes and goes, and tells a third why they may not come', async () => {
  const amara = await joinAs('amara');
  const jonas = await joinAs('jonas');
  await isWith(amara, 'Jonas Lindqvist');
  await isWith(jonas, 'Amara Okafor');

  // The permission is taken away before Kofi signs in, so the app knows of it by the time he
  // presses.
  personCalled(here.server.organisation, 'kofi').permissions = { channel_join: false };
  const kofi = await here.newWindow();
  await arriveAt(kofi, here.server);
  await signIn(kofi, 'kofi');
  await press(kofi, 'Join a channel to start talking');
  await sees(kofi, 'You cannot join a channel. Ask your manager if you need to.');

  await press(jonas, 'Disconnect');
  await isWith(amara);
  await press(jonas, 'Connect');
  await isWith(amara, 'Jonas Lindqvist');
  await amara.close();
  await isWith(jonas);
}, 180_000);

it('brings somebody back whose connection broke, also after their admission has run out', async () => {
  const { server } = here;
  const amara = await joinAs('amara');
  await comes('jonas');
  await isWith(amara, 'Jonas Lindqvist');
  for (const admission of server.organisation.admissions) admission.expiresAt = new Date();
  // The app has to make do with the old admission, and is refused.
  server.disturb('/rtc/admission', { code: 'service_unavailable' });
  // The admissions have run out and the refusal is set up before the connection is cut, because
  // the app may ask for a new admission as soon as it notices the break.
  server.signaling.hangUp(personCalled(server.organisation, 'amara'));
  await sees(amara, 'Reconnecting...');
  await sees(amara, 'Nobody is speaking.');
  await isWith(amara, 'Jonas Lindqvist');
});

it('leaves somebody on a full device their voice and their SOS', async () => {
  const { server } = here;
  const page = await here.newWindow(wide);
  await arriveAt(page, server);
  await signIn(page, 'mei');
  await isIn(page, 'Mei Chen');
  // Replacing `put` on the prototype makes writing fail in every store of this page, while reading
  // goes on. It is done after the sign-in, which therefore still finds room for what it stores.
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('The disk is full.', 'QuotaExceededError');
    };
  });
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
  // With each look for new messages it reads what is stored.
  const looks = () => server.requestsTo('/chat/history').length / 3;
  // Three requests count as one look. With 6 requests so far `before` is 2, and the wait ends at
  // the ninth, when `looks` gives 3. By then the app has looked once more with its storage full.
  const before = looks();
  await eventually(looks).toBeGreaterThanOrEqual(before + 1);

  const room = server.signaling.roomFor('11');
  const letGo = await hold(page);
  // Asked of the server's room rather than the page, so it proves that the talk got through and
  // not just that the button looks pressed.
  await eventually(() => room.talk?.member.person.handle).toBe('mei');
  await letGo();
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await page.getByRole('timer').waitFor();
  await eventually(() => room.alerts.size).toBe(1);
  await press(page, 'End SOS');
  await eventually(() => room.alerts.size).toBe(0);
}, 120_000);

it.each(['breaks', 'holds'])(
  'tells somebody on the channel whose site data was cleared, when the connection %s',
  async (link) => {
    const { server } = here;
    const amara = await joinAs('amara');
    const devTools = await amara.context().newCDPSession(amara);
    // The data is cleared from outside the page, so the app gets no call of its own that would
    // tell it. It comes before the hang-up, so that an app which reconnects finds its storage
    // already empty.
    await devTools.send('Storage.clearDataForOrigin', { origin: server.origin, storageTypes: 'indexeddb' });
    if (link === 'breaks') server.signaling.hangUp(personCalled(server.organisation, 'amara'));
    await sees(amara, 'You were signed out');
  },
);

it('tells somebody whose browser cannot open the connection, and lets them try again', async () => {
  const page = await here.newWindow(wide);
  await arriveAt(page, here.server);
  await signIn(page, 'mei');
  // Whatever the page loads from an object URL now gets a script that throws at once. The function
  // that puts the real one back cannot leave the page, so the test holds a handle to it and runs
  // it there later.
  const mend = await page.evaluateHandle(() => {
    const { createObjectURL } = URL;
    URL.createObjectURL = () => createObjectURL(new Blob(['throw new Error("No sockets here.")']));
    return () => Object.assign(URL, { createObjectURL });
  });
  await press(page, 'Connect');
  await sees(page, 'is unavailable. Please try again later.');
  await mend.evaluate((run) => void run());
  await press(page, 'Connect');
  await sees(page, 'Nobody is speaking.');
});

it('brings everybody back when the server has been restarted', async () => {
  const [amara, jonas] = [await joinAs('amara'), await joinAs('jonas')];
  // Both windows have to show the break while the server is away. Otherwise the names below might
  // be those still standing from before the restart.
  await here.restart(() => Promise.all([amara, jonas].map((page) => sees(page, 'Reconnecting...'))));
  await isWith(amara, 'Jonas Lindqvist');
  await isWith(jonas, 'Amara Okafor');
});

it.each([5, 180])('brings somebody back whose network was gone for %i seconds', async (seconds) => {
  const { server } = here;
  const page = await here.newWindow(wide);
  // The clock is installed before the app loads, so that the app's timers run on it. `runFor` then
  // passes 5,000 or 180,000 milliseconds without the test waiting that long.
  await page.clock.install();
  await comeOnTheChannel(page, server, 'mei');
  const jonas = await comes('jonas');
  await isWith(page, 'Jonas Lindqvist');
  await page.context().setOffline(true);
  await page.clock.runFor(seconds * 1000);
  await sees(page, 'Reconnecting...');
  // Nobody tells them in the meantime.
  jonas.socket.disconnect();
  // Jonas goes and Diego comes while the page is offline. A list kept from before would still say
  // Jonas, so the right name proves that it was fetched afresh.
  await comes('diego');
  // Whoever was cut off presses the talk key again, and must not press a button of the dialog with it.
  await page.getByRole('dialog', { name: 'Reconnecting...' }).waitFor();
  await page.keyboard.press('Space');
  await page.context().setOffline(false);
  await isWith(page, 'Diego Fuentes');
  await sees(page, 'Nobody is speaking.');
});

it('goes from one channel to another and back, also when the other one refuses', async () => {
  const { server } = here;
  const page = await joinAs('amara');
  await comes('jonas');
  await comes('priya', '12');
  await isWith(page, 'Jonas Lindqvist');
  const choose = async (name: string) => {
    await page.getByTestId('ptt-channel-quick-pick').click();
    await page.getByRole('dialog', { name: 'Channels' }).getByText(name).click();
  };
  await choose('Valley team');
  await press(page, 'Join Valley team');
  await isWith(page, 'Priya Nair');
  await choose('All stations');
  await press(page, 'Join All stations');
  await isWith(page, 'Jonas Lindqvist');

  // The refusal lasts until `comeBack` is called, however often the app asks. Afterwards the page
  // is on neither channel, which is why the way back is "Connect" and not "Join All stations".
  const comeBack = server.disturb('/rtc/admission', { code: 'channel_denied', times: Infinity });
  await choose('Valley team');
  await press(page, 'Join Valley team');
  await sees(page, 'Customer policy did not allow this channel.');
  comeBack();
  await choose('All stations');
  await press(page, 'Connect');
  await isWith(page, 'Jonas Lindqvist');
});

it('leaves the dial where it is for somebody who stays', async () => {
  const page = await joinAs('mei');
  // Drags the wheel 50 pixels to the left from its middle: a box at x 100 that is 200 wide is
  // taken hold of at 200 and let go at 150. The move goes in steps, as a hand would make it.
  const turn = async () => {
    const wheel = await page.getByTestId('ptt-channel-dial-wheel').boundingBox();
    if (!wheel) return expect.fail('There is no dial.');
    const [x, y] = [wheel.x + wheel.width / 2, wheel.y + wheel.height / 2];
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x - 50, y, { steps: 5 });
    // Let go of at once, the wheel would run on, perhaps all the way round.
    await page.waitForTimeout(100);
    await page.mouse.up();
  };
  const wheel = page.getByTestId('ptt-channel-dial-wheel').locator(':scope > div');
  const before = await wheel.getAttribute('style');
  await turn();
  await press(page, /^Stay on /);
  // The wheel's position is in its style, so the same text as before means that it went back. The
  // second turn relies on this: it starts from the same place and ends at "Medics".
  await eventually(() => wheel.getAttribute('style')).toBe(before);
  await turn();
  await press(page, /^Join /);
  await page.getByTestId('ptt-channel-quick-pick').getByText('Medics').waitFor();
  await talkButton(page).waitFor();
});
