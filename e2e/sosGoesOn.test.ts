import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { resetPassword } from '../server/account/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { reportsOf } from '../server/reports/verbs.fixture.ts';
import { firewallStops } from './firewall.ts';
import { countSound, sendsMore, sendsNothing } from './sound.ts';
import { eventually, openAnew, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, sosIsOn, talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice({ hard: true });

const alertsOn = (room: string) =>
  [...here.server.signaling.roomFor(room).alerts.values()].map(({ name }) => name);
const says = (page: Page, name: string) => page.getByRole('heading', { name }).waitFor({ timeout: 40_000 });
const isAt = (page: Page, path: string) => eventually(() => new URL(page.url()).pathname).toBe(path);

/** On a phone, whose clock can be put forward. `breaks` ends the connection until the returned function is called. */
async function onThePhone(handle: string) {
  const { page, host } = await here.newPhone();
  await countSound(page);
  await page.clock.install();
  await comeOnTheChannel(page, here.server, handle);
  await eventually(() => host.talkService.isRunning).toBe(true);
  const { press: pressKey } = host.talkService;
  const hangUp = () => here.server.signaling.hangUp(personCalled(here.server.organisation, handle));
  async function breaks() {
    const heal = here.server.disturb('/rtc/signaling', { code: 'service_unavailable', times: Infinity });
    hangUp();
    await page.getByText('Reconnecting').filter({ visible: true }).first().waitFor();
    return heal;
  }
  async function callsForHelp(key: 'sosHotkey' | 'headsetSos' = 'sosHotkey') {
    await pressKey(key);
    const secondsLeft = Number(await page.getByRole('timer').innerText());
    await page.clock.fastForward(secondsLeft * 1000);
  }
  return { page, host, pressKey, hangUp, breaks, callsForHelp };
}

it('goes out by itself when the line is back: in the next run of the app too, and not if it was taken back', async () => {
  const { page, pressKey, breaks, callsForHelp } = await onThePhone('amara');
  const waitsForTheLine = async () => {
    const heal = await breaks();
    await callsForHelp('headsetSos');
    await says(page, 'Sending your SOS');
    await page.clock.fastForward(15_000);
    await sees(page, /Your SOS goes out by itself/);
    return heal;
  };
  let heal = await waitsForTheLine();
  await page.goto('about:blank');
  heal();
  await page.goto(here.server.origin);
  await sosIsOn(page);
  expect(alertsOn('11')).toEqual(['Amara Okafor']);
  await press(page, 'End SOS');
  await eventually(() => alertsOn('11')).toEqual([]);

  heal = await waitsForTheLine();
  await pressKey('pttToggle');
  await isAt(page, '/ptt');
  heal();
  await page.clock.fastForward(30_000);
  await sees(page, 'Nobody is speaking.');
  await sendsNothing(page);
  expect(alertsOn('11')).toEqual([]);
}, 180_000);

it('goes on where the server has moved its caller to another branch, which they hear after its end', async () => {
  const { page, callsForHelp } = await onThePhone('jonas');
  await callsForHelp();
  await sosIsOn(page);
  const asked = () => here.server.requestsTo('/calls/incoming').length;
  const before = asked();
  onTestFinished(
    here.server.disturb('/calls/incoming', { code: 'customer_auth_wrong_branch', times: Infinity }),
  );
  await page.clock.fastForward(10_000);
  await eventually(asked).toBeGreaterThan(before);
  expect(alertsOn('11')).toEqual(['Jonas Lindqvist']);
  await press(page, 'End SOS');
  await page.clock.fastForward(10_000);
  await sees(page, /^Your account is not on that branch/);
  await eventually(() => alertsOn('11')).toEqual([]);
}, 120_000);

it('is said to have stopped, also in a pocket, a minute after the service let go of somebody without a session', async () => {
  const { organisation } = here.server;
  const { page, host, callsForHelp } = await onThePhone('diego');
  await callsForHelp();
  await sosIsOn(page);
  await turn(page, 'hidden');
  resetPassword(organisation, personCalled(organisation, 'diego'), 'greymountain');
  const words = 'Your SOS has stopped';
  const shade = async () => {
    await page.clock.fastForward(5_000);
    return host.notifications.shown.map(({ title }) => title);
  };
  await eventually(shade).toContain(words);
  await turn(page, 'visible');
  await sees(page, 'Nobody hears you any more. Get help another way');
  await signIn(page, 'diego', 'greymountain');
  await says(page, words);
  await press(page, 'Try again');
  await sosIsOn(page);
  await press(page, 'End SOS');
  await eventually(() => alertsOn('11')).not.toContain('Diego Fuentes');
}, 180_000);

it('goes out in a break too where no sound gets through', async () => {
  await firewallStops();
  const { page, breaks, callsForHelp } = await onThePhone('mei');
  await page.getByRole('dialog').getByText('This network lets no voice through yet.').waitFor();
  const heal = await breaks();
  await callsForHelp();
  await says(page, 'Sending your SOS');
  heal();
  await eventually(() => alertsOn('11')).toEqual(['Mei Chen']);
}, 120_000);

it('is ended by no trouble of the line or the service', async () => {
  const { server } = here;
  const { page, hangUp, callsForHelp } = await onThePhone('kofi');
  server.disturb('ptt-start-sos', { body: { ok: false, error: 'rejoin_required', rejoin_required: true } });
  await callsForHelp();
  await sosIsOn(page);
  server.disturb('ptt-start-sos', { body: { ok: false, error: 'server_error' } });
  hangUp();
  await says(page, 'Reconnecting your SOS');
  await sosIsOn(page);
  await sendsMore(page);
  await press(page, 'End SOS');
  await isAt(page, '/ptt');

  // Everybody has its alert, and the answers get lost.
  server.disturb('ptt-start-sos', { answers: 0, times: Infinity });
  await callsForHelp();
  await says(page, 'Sending your SOS');
  await sosIsOn(page);
  await sendsMore(page);
  expect(alertsOn('11')).toContain('Kofi Mensah');
  await press(page, 'End SOS');
}, 180_000);

it('ends in each channel and in the records, whatever was begun since', async () => {
  const { server } = here;
  let page = await here.newWindow();
  await page.clock.install();
  await comeOnTheChannel(page, server, 'amara');
  const comeOn = async (name: string, button: string) => {
    await isAt(page, '/ptt');
    await page.getByTestId('ptt-channel-quick-pick').click();
    await page.getByRole('dialog', { name: 'Channels' }).getByText(name).click();
    await press(page, button);
    await talkButton(page).waitFor();
  };
  const callsForHelp = async () => {
    await press(page, 'SOS');
    await page.clock.fastForward(Number(await page.getByRole('timer').innerText()) * 1000);
    await sosIsOn(page);
  };
  const earlier = reportsOf(server, 'amara', 'sos_event').length;
  const reported = (type: string) =>
    reportsOf(server, 'amara', 'sos_event')
      .slice(earlier)
      .flatMap((one) => (one.event_type === type ? one.request_id : []))
      .sort();
  await press(page, 'Quick controls');
  await callsForHelp();
  await eventually(() => reported('sos_start')).toHaveLength(1);
  page = await openAnew(page);
  await says(page, 'Your SOS has stopped');
  // Back on the channel, they can't take it back yet.
  const heal = server.disturb('ptt-end-sos', { code: 'service_unavailable', times: Infinity });
  await press(page, 'Close');
  await talkButton(page).waitFor();
  await comeOn('Valley team', 'Join Valley team');
  heal();
  await press(page, 'Quick controls');
  await callsForHelp();
  server.disturb('ptt-end-sos', { answers: 0 });
  await press(page, 'End SOS');
  await callsForHelp();
  await press(page, 'End SOS');
  expect(alertsOn('11')).toContain('Amara Okafor');
  await comeOn('All stations', 'Join All stations');
  await eventually(() => [...alertsOn('11'), ...alertsOn('12')]).not.toContain('Amara Okafor');
  await page.clock.fastForward(10_000);
  await eventually(() => reported('sos_start')).toHaveLength(3);
  await eventually(() => reported('sos_end')).toEqual(reported('sos_start'));
}, 180_000);

it('is ended by a press on Back just after the countdown, as a moment later', async () => {
  const { page, callsForHelp } = await onThePhone('leila');
  const afterTheCountdown = page.evaluate(async () => {
    const title = () => document.querySelector('h1')?.textContent;
    const anotherLook = () =>
      new Promise((resolve) => {
        const looks = { subtree: true, childList: true, characterData: true };
        new MutationObserver(resolve).observe(document.body, looks);
      });
    while (title() !== 'Emergency Situation') await anotherLook();
    while (title() === 'Emergency Situation') await anotherLook();
    history.back();
    return title();
  });
  await callsForHelp();
  expect(await afterTheCountdown).toBe('Sending your SOS…');
  await isAt(page, '/ptt');
  await eventually(() => alertsOn('11')).not.toContain('Leila Haddad');
  await sendsNothing(page);
});
