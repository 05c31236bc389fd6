/*
 * Checks an SOS where it meets other parts of the app: whispers, messages, calls, the lock screen,
 * the notice of a lost line and the call for help to the office's people. The first test has two
 * windows on one channel and leads the sender away from the SOS page and back by its bar. The
 * second uses a phone whose lock the test controls, then takes the network away. Connections are
 * cut only after the page is offline, so it can't reconnect by itself.
 */
import { expect, it } from 'vitest';
import { writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { countSound, hearsMore, sendsMore } from './sound.ts';
import { eventually, openTab, press, sees } from './steps.ts';
import { phone, practice } from './support.ts';
import { comeOnTheChannel, hold, sosIsOn } from './talking.ts';

const here = practice({ hard: true });

/**
 * Takes the page's type from `press`, so it needs no import of its own.
 */
const says = (page: Parameters<typeof press>[0], name: string) =>
  page.getByRole('heading', { name }).waitFor({ timeout: 40_000 });

it('is heard in a whisper and can be answered by a colleague, and shows on whatever lies over its page', async () => {
  const { server } = here;
  const [amara, jonas] = await Promise.all([
    here.newWindow({ permissions: ['microphone'], viewport: phone }),
    here.newWindow({ permissions: ['microphone'], hasTouch: true }),
  ]);
  for (const page of [amara, jonas]) await countSound(page);
  await Promise.all([comeOnTheChannel(amara, server, 'amara'), comeOnTheChannel(jonas, server, 'jonas')]);
  // Somebody else has to be on the channel for there to be anyone to whisper to.
  await MemberInTest.join(server, 'mei');
  await press(amara, 'Quick controls');
  await press(amara, 'SOS');
  await says(amara, 'Speak Now');
  await hearsMore(jonas);

  await jonas.getByTestId('ptt-open-channel-people').click();
  await jonas.getByRole('button', { name: 'Hold to whisper to Mei Chen' }).hover();
  // Held down until the sound is checked: while whispering, the colleague has to send and still
  // hear the SOS.
  await jonas.mouse.down();
  await sendsMore(jonas);
  await hearsMore(jonas);
  await jonas.mouse.up();
  await openTab(jonas, 'Talk');

  const letGo = await hold(jonas);
  await sees(jonas, 'You are speaking');
  await hearsMore(amara);
  await letGo();

  const bar = amara.getByTestId('own-sos-bar');
  // On the SOS page itself the bar would be one too many. It shows once something else is open.
  expect(await bar.count()).toBe(0);
  writes(server, 'jonas', { to: 'amara' }, 'We are coming');
  await press(amara, 'Open');
  await bar.getByText('Your SOS is on. Speak now.').waitFor();
  await amara.getByTestId('chat-call').click();
  await amara.getByRole('dialog').getByRole('button', { name: 'Call', exact: true }).click();
  // A call would mean leaving the channel and so ending the SOS. Declining keeps it, and the bar
  // leads back to it.
  await sees(amara, 'You are calling for help. If you leave All stations');
  await amara.getByTestId('keep-the-channel').click();
  await bar.click();
  await says(amara, 'Speak Now');
  await press(amara, 'End SOS');
  await bar.waitFor({ state: 'detached' });
}, 180_000);

it('can be raised from the words that the line is lost, and stays over a locked phone', async () => {
  const { page, host } = await here.newPhone();
  await comeOnTheChannel(page, here.server, 'amara');
  await eventually(() => host.talkService.isRunning).toBe(true);
  await host.keyguard.lock();
  await host.talkService.press('sosHotkey');
  await page.getByRole('timer').waitFor();
  await eventually(() => host.keyguard.appMayShowOverIt).toBe(true);
  // Counts how often the app was put away, because a look at the end would miss it vanishing for a
  // moment between countdown and SOS.
  const before = host.keyguard.timesPutAway;
  await sosIsOn(page);
  expect(host.keyguard.timesPutAway).toBe(before);
  await press(page, 'End SOS');
  // With the SOS over, the app loses its place in front of the lock.
  await eventually(() => host.keyguard.appMayShowOverIt).toBe(false);
  await host.keyguard.unlock();

  // Offline first, then cut, so the notice stays up long enough to raise an SOS from it.
  await page.context().setOffline(true);
  here.server.signaling.hangUp(personCalled(here.server.organisation, 'amara'));
  const lost = page.getByRole('dialog', { name: 'Reconnecting...' });
  await lost.getByRole('button', { name: 'SOS' }).click();
  await page.getByRole('timer').waitFor();
  await press(page, 'Cancel SOS');
  await lost.getByRole('button', { name: 'Disconnect' }).click();
  await lost.waitFor({ state: 'hidden' });
  await openTab(page, 'Talk');
  await press(page, 'SOS');
  // Off the channel the SOS button offers to ask for help by message instead.
  await press(page, 'Ask for help');
  await sees(page, 'That could not be sent.');
  await page.getByRole('dialog').getByRole('button', { name: 'Try again' }).waitFor();
  await page.context().setOffline(false);
  // The failed request is still there to be sent again, with nothing to enter a second time.
  await press(page, 'Try again');
  await sees(page, 'Help is on its way');
}, 180_000);
