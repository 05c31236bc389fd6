/*
 * Raises an SOS from one place in the app after another and takes each through the same course: go
 * there, raise it, let a colleague join late and hear it, perhaps break a line, end it, and find
 * the place as it was. The places are a table of `Place` entries, and a single loop does the rest
 * on the same page and server, so whatever one round leaves behind reaches the next. The browser's
 * clock is under the test's control, which saves waiting for the countdowns. At the end the
 * server's reports must show one start and one end for each place.
 */
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp } from '../server/calls/verbs.fixture.ts';
import { sendsPicture } from '../server/chat/media/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { reportsOf } from '../server/reports/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { composer, openConversation } from './chatting.ts';
import { shakes } from './shaking.ts';
import { countSound, hearsMore, sendsNothing } from './sound.ts';
import { eventually, openTab, press, tab } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice({ hard: true });

/**
 * What the loop needs to know of a place. If `go` resolves to a function, the loop calls it while
 * the SOS is on; any other result is ignored.
 */
interface Place {
  /** Gives what ends it, where that happens during the SOS. */
  go(): Promise<unknown>;
  /** Is there before the SOS and after it. */
  sign?: Locator;
  /**
   * Raises the SOS in a way that can be used there, by key, headset, shaking or button.
   */
  call(): Promise<unknown>;
  /** Whose line breaks during the SOS. */
  breaks?: 'amara' | 'jonas';
}

it('is raised from wherever somebody is, heard by whoever comes later, and ends once, when they say so', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone({ geolocation: { latitude: 60.39, longitude: 5.32 } });
  const jonas = await here.newWindow();
  for (const one of [page, jonas]) await countSound(one);
  // Installed before the app is opened, so its timers run on this clock and can be moved forward.
  await page.clock.install();
  const move = await shakes(page);
  // Gives the group a picture for the round that opens one.
  await sendsPicture(server, 'mei', { group: 1 });
  await Promise.all([comeOnTheChannel(page, server, 'amara'), comeOnTheChannel(jonas, server, 'jonas')]);
  // Jonas is off the channel when a round begins, so he joins an SOS that is already out.
  await press(jonas, 'Disconnect');
  const mei = await MemberInTest.join(server, 'mei');
  await mei.speak();
  await eventually(() => host.talkService.isRunning).toBe(true);

  const room = server.signaling.roomFor('11');
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  // The tab by that name, provided it is marked as the current one.
  const shown = (name: string) => tab(page, name).and(page.locator('[aria-current]'));
  const key = () => host.talkService.press('sosHotkey');
  const headset = () => host.talkService.press('headsetSos');
  // Shakes until the countdown shows and then holds still, so the movement doesn't go on into the
  // SOS.
  const shake = async () => {
    await move(12);
    await page.getByRole('timer').waitFor();
    await move(0);
  };
  const settings = async (row: RegExp) => {
    await openTab(page, 'Me');
    await press(page, /^Settings/);
    await press(page, row);
  };

  // Run in the order written. The names end up in the error of a round that fails.
  const places: Record<string, Place> = {
    'the talk tab': {
      go: () => press(page, 'Quick controls'),
      sign: talkButton(page),
      call: () => press(page, 'SOS'),
      breaks: 'amara',
    },
    'the chats': { go: () => openTab(page, 'Chat'), sign: shown('Chat'), call: shake },
    'the people': { go: () => openTab(page, 'Users'), sign: shown('Users'), call: key },
    'the map': { go: () => openTab(page, 'Map'), sign: shown('Map'), call: shake, breaks: 'jonas' },
    'the own tab': { go: () => openTab(page, 'Me'), sign: button('Call history'), call: headset },
    'a half-written message': {
      // The draft is the point here: the sign matches the composer only while it has text in it,
      // so an SOS that emptied it would fail.
      async go() {
        await openConversation(page, 'Team chat');
        await composer(page).fill('At the');
      },
      sign: composer(page).and(page.locator(':not(:placeholder-shown)')),
      call: key,
    },
    'a picture': {
      async go() {
        await openConversation(page, 'Winter training');
        await press(page, /^Open this picture/);
      },
      sign: page.getByTestId('picture-viewer'),
      call: shake,
    },
    'a profile': {
      async go() {
        await openConversation(page, 'Jonas Lindqvist');
        await press(page, 'View profile');
      },
      sign: button('Block'),
      call: key,
    },
    'a settings page': {
      go: () => settings(/^Shake Sensitivity/),
      sign: page.getByRole('slider'),
      call: shake,
    },
    'the call history': {
      async go() {
        await openTab(page, 'Me');
        await press(page, 'Call history');
      },
      sign: page.getByRole('heading', { name: 'Call history' }),
      call: headset,
    },
    'a headset test': {
      async go() {
        await settings(/^Live debugging/);
        await press(page, 'Start the test');
        // The test has to be listening before the key is pressed, or the SOS would be raised from
        // an ordinary page.
        await eventually(() => host.liveDebug.listensOnly).toBe(true);
      },
      sign: page.getByRole('heading', { name: 'Headset check' }),
      call: key,
    },
    'a sheet': {
      async go() {
        await openTab(page, 'Me');
        await press(page, 'Edit profile');
      },
      sign: page.getByRole('dialog', { name: 'Edit profile' }),
      call: key,
    },
    'a call that rings': {
      async go() {
        colleagueCalls(server, 'priya', 'amara');
        await page.getByTestId('call-screen').waitFor();
        // Hung up during the SOS, so the end of the call has to leave the SOS alone.
        return () => colleagueHangsUp(server, 'priya');
      },
      call: shake,
    },
    'a whisper': {
      async go() {
        // Looked up when it is needed: the id belongs to the connection, and Amara's was cut in
        // the first round.
        const target = [...room.members.values()].find(({ name }) => name === 'Amara Okafor')?.socket.id;
        await mei.ask('ptt-whispering', { target });
        await page.getByText('Mei Chen is whispering').first().waitFor();
        return () => mei.ask('ptt-end-whispering');
      },
      call: key,
    },
    'the own talk': {
      async go() {
        // `hold` gives the function that lets go, and passing it on has the talk button released
        // in the middle of the SOS.
        const lift = await hold(page);
        await page.getByText('You are speaking').first().waitFor();
        return lift;
      },
      call: key,
    },
    "a colleague's talk": {
      async go() {
        await mei.ask('user-pushed-ptt-button', { request_id: 'm' });
        await page.getByText('Mei Chen is speaking').first().waitFor();
        return () => mei.ask('user-released-ptt-button', { request_id: 'm' });
      },
      call: shake,
    },
    'a locked phone': {
      async go() {
        await host.keyguard.lock();
        await page.getByText('Unlock your phone').first().waitFor();
        return () => host.keyguard.unlock();
      },
      call: key,
    },
    'a pocket': {
      async go() {
        // The page stays hidden while the SOS is raised and goes out, and is shown again while it
        // is on.
        await turn(page, 'hidden');
        return () => turn(page, 'visible');
      },
      call: key,
    },
  };

  const banner = jonas.getByTestId('ptt-emergency').getByText('Amara Okafor needs help');
  const isHeard = async () => {
    await page.getByRole('heading', { name: 'Speak Now' }).waitFor();
    await banner.waitFor();
    await hearsMore(jonas);
  };
  for (const [where, { go, sign, call, breaks }] of Object.entries(places)) {
    try {
      const end = await go();
      await sign?.waitFor();
      await call();
      // Reads what the countdown shows and skips just that: with 4 on the screen the clock moves
      // 4000 ms.
      const secondsLeft = Number(await page.getByRole('timer').innerText());
      await page.clock.fastForward(secondsLeft * 1000);
      await page.getByRole('heading', { name: 'Speak Now' }).waitFor();
      // He comes after the SOS has gone out, so the banner and the sound have to reach him without
      // his having seen the start.
      await press(jonas, 'Join a channel to start talking');
      await isHeard();
      if (typeof end === 'function') await end();
      if (breaks) {
        server.signaling.hangUp(personCalled(server.organisation, breaks));
        // The one whose line was cut is the one who must see that it is being restored. Afterwards
        // the SOS has to be heard as before.
        const theirs = breaks === 'amara' ? page : jonas;
        await theirs.getByText('Reconnecting').filter({ visible: true }).first().waitFor();
      }
      await isHeard();

      await press(page, 'End SOS');
      await banner.waitFor({ state: 'hidden' });
      // The server may hold no alert after the end, or the next round would begin with an old one.
      expect([...room.alerts.keys()]).toEqual([]);
      // No more sound goes out, and the place is back as it was before the SOS.
      await Promise.all([sendsNothing(page), sign?.waitFor()]);
      // With the keys: a toast may lie over it.
      await jonas.getByRole('button', { name: 'Disconnect' }).press('Enter');
      // Some places lie several steps deep or hide the tabs. Goes back until the tabs can be seen,
      // with a short pause for each step to take effect.
      while (!(await tab(page, 'Talk').isVisible())) {
        await page.goBack();
        await page.waitForTimeout(300);
      }
      await openTab(page, 'Talk');
    } catch (cause) {
      // Names the place, since all rounds run in one test, and keeps the first error as its cause.
      throw new Error(`From ${where}`, { cause });
    }
  }
  const reports = () => reportsOf(server, 'amara', 'sos_event').map((one) => one.event_type);
  // Compared in full and in order: the 18 places must give 36 reports, start and end in turn. A
  // broken line or a second key press that reported another start would show up here.
  await eventually(reports).toEqual(Object.keys(places).flatMap(() => ['sos_start', 'sos_end']));
  mei.socket.disconnect();
}, 300_000);
