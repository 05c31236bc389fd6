/*
 * Checks what the app says and does when something it depends on is missing: the microphone, the
 * voice router, or the whole service during maintenance. Each test puts a person on the channel,
 * makes the trouble in the page or on the server, and holds the words on the screen or the state
 * of the floor against it.
 */
import { expect, it, vi } from 'vitest';
import { eventually, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

const speaker = () => here.server.signaling.rooms.get('11')?.talk?.member.name;

it('says that there is no microphone, and keeps nobody else from speaking', async () => {
  const page = await here.newWindow();
  await page.addInitScript(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    // Until the flag is set on the body, this asks for a device with the exact id 'unplugged',
    // which matches no microphone, so the failure is the browser's own. The flag is read at each
    // call, so plugging in needs no reload.
    mediaDevices.getUserMedia = (wanted) =>
      open(document.body.dataset.pluggedIn ? wanted : { audio: { deviceId: { exact: 'unplugged' } } });
  });
  await page.context().grantPermissions(['microphone']);
  await comeOnTheChannel(page, here.server, 'amara');
  await sees(page, 'Your microphone does not work.');
  const lift = await hold(page);
  // A generation above zero shows that the press reached the floor. An undefined speaker alone
  // would also be true before that.
  await eventually(() => here.server.signaling.rooms.get('11')?.floorGeneration).toBeGreaterThan(0);
  await eventually(speaker).toBeUndefined();
  await sees(page, 'Your microphone does not work.');
  await lift();

  await page.evaluate(() => void Object.assign(document.body.dataset, { pluggedIn: 'yes' }));
  await hold(page);
  await sees(page, 'You are speaking...');
});

it('says that it is reconnecting for as long as the voice router is down', async () => {
  const { voice } = here.server;
  const page = await here.newWindow();
  const routers = vi.spyOn(voice, 'createRouter');
  await comeOnTheChannel(page, here.server, 'mei');
  await sees(page, 'Nobody is speaking.');
  // Set before the voice server is closed, so that attempts at a new router fail until mockRestore
  // lets them through.
  routers.mockRejectedValue(new Error('The router is down.'));
  vi.spyOn(here.server.signaling, 'report').mockReturnValue();
  await voice.close();
  await page.getByTestId('ptt-floor-status').getByText('Reconnecting...').waitFor({ timeout: 10_000 });
  routers.mockRestore();
  await page.getByText('Nobody is speaking.').waitFor({ timeout: 60_000 });
}, 120_000);

it('takes the space bar for talking, but not behind the maintenance gate', async () => {
  const page = await here.newWindow();
  await page.clock.install();
  await comeOnTheChannel(page, here.server, 'jonas');
  await sees(page, 'Nobody is speaking.');
  await page.keyboard.down('Space');
  await eventually(speaker).toBe('Jonas Lindqvist');

  here.server.maker.maintenance = { on: true, title: 'Back after the storm', message: '', back_by: null };
  await page.clock.setSystemTime(Date.now() + 120_000);
  await turn(page, 'hidden');
  await turn(page, 'visible');
  await sees(page, 'Back after the storm');
  await page.keyboard.up('Space');
  await eventually(speaker).toBeUndefined();

  // Whatever takes the key for talking keeps it from scrolling.
  const isLeftAlone = await page.evaluate(() =>
    document.body.dispatchEvent(
      new KeyboardEvent('keydown', { code: 'Space', bubbles: true, cancelable: true }),
    ),
  );
  // dispatchEvent returns false when a handler has called preventDefault, so true means that
  // nothing took the key behind the gate.
  expect(isLeftAlone).toBe(true);
});
