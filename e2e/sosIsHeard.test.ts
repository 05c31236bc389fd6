import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { middleOf } from './locating.ts';
import { countSound, hearsMore, sendsNothing } from './sound.ts';
import { eventually, openAnew, press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

// A service that does nothing for an SOS but pass it on once: the apps have to keep it alive.
const here = practice({ hard: true });

const banner = (page: Page) => page.getByTestId('ptt-emergency').getByText('Amara Okafor needs help');
const floor = (page: Page) => page.getByTestId('ptt-floor-status');
// Others may speak meanwhile, and the name stays.
const speaks = (page: Page) =>
  floor(page)
    .getByText(/^Amara Okafor (is speaking|needs help)/)
    .waitFor();
const live = (page: Page) => page.getByRole('heading', { name: 'Speak Now' }).waitFor();

it('tells whoever is alone so until a colleague comes, and is ended by no second tap on what lay over its page', async () => {
  const { signaling, organisation } = here.server;
  const amara = await here.newWindow();
  const reads = (title: string) => amara.getByRole('heading', { name: title }).waitFor();
  await amara.clock.install();
  await comeOnTheChannel(amara, here.server, 'amara');
  const letGo = await hold(amara);
  await floor(amara).getByText('Nobody else is here').waitFor();
  await letGo();
  await press(amara, 'Quick controls');
  await press(amara, 'SOS');
  await reads('Nobody else is here');
  const jonas = await MemberInTest.join(here.server, 'jonas');
  await live(amara);
  signaling.hangUp(personCalled(organisation, 'amara'));
  await reads('Reconnecting your SOS');
  await live(amara);
  jonas.socket.disconnect();
  await reads('Nobody else is here');

  await press(amara, 'Ask in the branch chat');
  await press(amara, 'Ask for help');
  const send = amara.getByRole('button', { name: 'Send it now' });
  const place = await middleOf(send);
  // The question before has long been answered.
  const now = Date.now() + 3_000;
  await amara.clock.setFixedTime(now);
  await send.click();
  await send.waitFor({ state: 'detached' });
  await amara.mouse.click(...place);
  await amara.goBack();
  await amara.getByRole('button', { name: 'End SOS' }).click({ trial: true });
  expect(signaling.roomFor('11').alerts.size).toBe(1);
  await amara.clock.setFixedTime(now + 3_000);
  await press(amara, 'End SOS');
  await eventually(() => signaling.roomFor('11').alerts.size).toBe(0);
}, 120_000);

it('reaches a latecomer, outlasts a colleague who talks and breaks on both sides, and ends when its caller says so', async () => {
  const { server } = here;
  const hangUp = (handle: string) => server.signaling.hangUp(personCalled(server.organisation, handle));
  const [amara, jonas, leila] = [await here.newWindow(), await here.newWindow(), await here.newWindow()];
  for (const page of [amara, jonas, leila]) await countSound(page);
  await Promise.all([comeOnTheChannel(amara, server, 'amara'), comeOnTheChannel(jonas, server, 'jonas')]);
  const mei = await MemberInTest.join(server, 'mei');
  const everybodyHears = (...pages: Page[]) =>
    Promise.all([
      live(amara),
      ...pages.flatMap((page) => [banner(page).waitFor(), speaks(page), hearsMore(page)]),
    ]);

  await press(amara, 'Quick controls');
  await press(amara, 'SOS');
  await everybodyHears(jonas);

  expect(await mei.ask('user-pushed-ptt-button', { request_id: 'm' })).toMatchObject({ status: 'granted' });
  await floor(jonas).getByText('Mei Chen is speaking').waitFor();
  await hearsMore(jonas);
  await mei.ask('user-released-ptt-button', { request_id: 'm' });
  await everybodyHears(jonas);

  await comeOnTheChannel(leila, server, 'leila');
  await everybodyHears(jonas, leila);

  hangUp('jonas');
  await floor(jonas).getByText('Reconnecting').waitFor();
  await everybodyHears(jonas, leila);
  hangUp('amara');
  await amara.getByRole('heading', { name: 'Reconnecting your SOS' }).waitFor();
  await everybodyHears(jonas, leila);
  // Longer than alerts are doubted after a break, and than it takes to ask how the channel stands.
  await new Promise((resolve) => setTimeout(resolve, 25_000));
  await everybodyHears(jonas, leila);

  // Whoever is away when it ends is told when they are back.
  await jonas.context().setOffline(true);
  hangUp('jonas');
  await press(amara, 'End SOS');
  await banner(leila).waitFor({ state: 'hidden' });
  await jonas.context().setOffline(false);
  await banner(jonas).waitFor({ state: 'hidden', timeout: 60_000 });
  await Promise.all([jonas, leila].map((page) => floor(page).getByText('Nobody is speaking').waitFor()));
  await sendsNothing(amara);
  await eventually(() => server.signaling.rooms.get('11')?.alerts.size).toBe(0);
}, 240_000);

it('stays one call for the others when its page is loaded again, and goes with "End SOS" or "Close"', async () => {
  const { server } = here;
  let amara = await here.newWindow();
  const jonas = await here.newWindow();
  await countSound(jonas);
  await Promise.all([comeOnTheChannel(amara, server, 'amara'), comeOnTheChannel(jonas, server, 'jonas')]);
  const isEnded = () => banner(jonas).waitFor({ state: 'hidden' });
  const callsForHelp = async () => {
    await press(amara, 'Quick controls');
    await press(amara, 'SOS');
    await live(amara);
    await banner(jonas).waitFor();
  };
  const comesInAnotherWindow = async () => {
    amara = await openAnew(amara);
    await amara.getByRole('heading', { name: 'Your SOS has stopped' }).waitFor();
    await sees(amara, /^Others may still see your SOS/);
  };
  await callsForHelp();
  await amara.reload();
  await live(amara);
  await speaks(jonas);
  await hearsMore(jonas);
  await comesInAnotherWindow();
  await press(amara, 'Try again');
  await live(amara);
  await press(amara, 'End SOS');
  await isEnded();

  await callsForHelp();
  await comesInAnotherWindow();
  await press(amara, 'Close');
  await sees(amara, 'Nobody is speaking.');
  await isEnded();
}, 120_000);
