/*
 * Walks through the settings in a browser against one practice server, as somebody would with
 * their finger, and checks what the app then shows, says aloud or asks of the phone. Small helpers
 * find switches and rows by the start of their name and go in and out through the browser's
 * history, so the number of steps back has to fit the number of pages opened. The server's records
 * and the phone's host are changed directly from the test, behind the app's back, and the app has
 * to notice. The long second test builds on its own earlier steps: what was switched, added or
 * spoken is checked again at its end.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { leaveConversation, message, openConversation } from './chatting.ts';
import { speaking } from './speaking.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { turn } from './visibility.ts';

const here = practice();

/**
 * The title is matched at the start only, so a row is still found when its name goes on with a
 * description or a state. It becomes a regular expression, so brackets or dots in a title would
 * count as pattern and not as text.
 */
const switchOf = (page: Page, title: string) => page.getByRole('switch', { name: new RegExp(`^${title}`) });
const openRow = (page: Page, title: string) =>
  page.getByRole('button', { name: new RegExp(`^${title}`) }).click();

/**
 * Leaves two pages in the history above the Me tab, the list of settings and the row's own page.
 * That is why leaveSettings goes back twice.
 */
async function openSettings(page: Page, title: string): Promise<void> {
  await openTab(page, 'Me');
  await openRow(page, 'Settings');
  await openRow(page, title);
}

async function leaveSettings(page: Page): Promise<void> {
  await page.goBack();
  // The first step back has to arrive before the second begins, or the two could run into each
  // other and end on another page.
  await page.waitForURL('**/settings');
  await page.goBack();
}

it('follows a choice that is made on another device while the settings are open', async () => {
  const page = await here.newWindow();
  // The clock has to be in place before the app loads, so that the app's timers run on it and the
  // jump of 20 seconds below sets them off.
  await page.clock.install();
  await arriveAt(page, here.server);
  await signIn(page, 'mei');
  await openTab(page, 'Me');
  await openRow(page, 'Settings');
  const calls = switchOf(page, 'Calls while I am on a channel');
  // Without this first look, a switch that was off all along would pass the test.
  expect(await calls.isChecked()).toBe(true);
  // Changes the record on the server itself. Nothing is pressed in this window, so the switch can
  // only turn by the app asking again.
  personCalled(here.server.organisation, 'mei').profile.acceptsCallsOnChannel = false;
  await page.clock.fastForward(20_000);
  await eventually(() => calls.isChecked()).toBe(false);
});

it('reads aloud only while it is switched on, and offers an own sentence in a conversation', async () => {
  // Reading the copied request back further down needs the clipboard permission, and the granted
  // microphone is what the page about reaching this phone reports as allowed.
  const page = await here.newWindow({
    hasTouch: true,
    permissions: ['microphone', 'clipboard-read', 'clipboard-write'],
  });
  const engine = await speaking(page.context());
  const reading = switchOf(page, 'Read messages out loud');
  // The old message is awaited first, so the conversation is already open and filled when the new
  // one is written. Otherwise the text could come with the first load and would not count as
  // arriving.
  const arrives = async (text: string) => {
    await openConversation(page, 'Team chat');
    await message(page, 'Old news').waitFor();
    writes(here.server, 'jonas', 'team', text);
    await message(page, text).waitFor();
  };
  writes(here.server, 'jonas', 'team', 'Old news');
  await arriveAt(page, here.server);
  await signIn(page, 'amara');

  await openSettings(page, 'Text to Speech');
  await switchOf(page, 'Team chat').check();
  await page.getByText('Both', { exact: true }).click();
  await press(page, 'Test voice');
  // From here on the first entry of the spoken texts is this voice test, which the last check
  // leaves out with slice(1).
  await eventually(() => engine.texts).toEqual(['Text to speech is ready.']);
  await press(page, 'English (server voice)');
  await eventually(() => engine.recordings.length).toBe(1);
  // Only the main switch goes off; the one for the team's conversation stays on. After the reload
  // the pair must therefore read false and true.
  await reading.uncheck();
  await leaveSettings(page);
  // That this stays silent is proved at the end: had it been read, it would stand before the
  // message about gate two in the list of spoken texts.
  await arrives('Nobody hears this');
  await leaveConversation(page);

  await page.reload();
  await openSettings(page, 'Text to Speech');
  expect([await reading.isChecked(), await switchOf(page, 'Team chat').isChecked()]).toEqual([false, true]);
  await reading.check();
  // One step back only, since the next rows are opened from the list of settings.
  await page.goBack();

  await openRow(page, 'Prepared Messages');
  // The button below moves down when they come.
  await sees(page, 'Only your manager can change');
  // Typed with stray spaces. The conversation has to offer it at the end as a button with single
  // ones.
  await page.getByLabel('A sentence of your own').fill('  Ramp   is clear ');
  await press(page, 'Add');
  await sees(page, '1 of 5.');
  await page.goBack();

  await openRow(page, 'External modules');
  await press(page, 'Tell me more: Rugged speaker microphone');
  await press(page, 'Copy a request for your manager');
  await sees(page, 'Request copied');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(
    /^Hello\. Could our branch \(.+\) use the Corvane Rugged speaker microphone module\?/,
  );
  await page.goBack();
  await page.getByText('Request copied').waitFor({ state: 'detached' });
  await page.goBack();
  await openRow(page, 'Connected apps');
  await sees(page, 'Works with your business software');
  await leaveSettings(page);

  // A browser is told only of what it has.
  await openRow(page, 'Reaching this phone');
  await sees(page, 'Allowed. You can be heard');
  // A count does not wait for anything, so the text awaited just before has to show first that the
  // page is filled.
  expect(await page.getByRole('button', { name: /^Change: / }).count()).toBe(2);
  await page.goBack();
  await openRow(page, 'Emergency alerts');
  await sees(page, 'only while Corvane is open. Keep it open');
  await page.goBack();

  await arrives('Gate two is open');
  // Exactly one text follows the voice test, with the sender's name in front of the words.
  await eventually(() => engine.texts.slice(1)).toEqual(['Jonas Lindqvist: Gate two is open']);
  await page.getByRole('button', { name: /Ramp is clear/ }).waitFor();
});

it('follows what the phone lets through, and takes up a voice that was installed', async () => {
  const { page, host } = await here.newPhone();
  // Stands for somebody who went to the phone's own settings and returned: the page is hidden and
  // then seen again, which is when the app has to look anew.
  const comeBack = async () => {
    await turn(page, 'hidden');
    await turn(page, 'visible');
  };
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await openTab(page, 'Me');

  await openRow(page, 'Emergency alerts');
  await sees(page, 'Emergency alerts sound and are read out on this phone.');
  // Set before the press, as if it had been changed in the phone's settings that the button opens.
  host.notifications.doNotDisturb.filter = 2;
  await press(page, 'Open Do Not Disturb settings');
  await sees(page, 'Emergency alerts arrive silently');
  await page.goBack();

  await openRow(page, 'Reaching this phone');
  await sees(page, 'On. A call shows on a locked phone.');
  host.reachability.batteryExempt = false;
  host.reachability.fullScreenCalls = false;
  await press(page, 'Change: Battery');
  await sees(page, 'Restricted. After hours of quiet');
  // The host keeps what the app asked of it by channel and method. One press has to lead to one
  // question, not to several.
  await eventually(() => host.told('corvane/battery_limits', 'ask')).toHaveLength(1);
  await page.goBack();
  await sees(page, 'Calls do not show on a locked phone.');
  // Everything is allowed again without a press in the app, so the warning can only go because the
  // app looked again on coming back.
  host.reachability.batteryExempt = true;
  host.reachability.fullScreenCalls = true;
  host.notifications.doNotDisturb.filter = 1;
  await comeBack();
  await page.getByText('Calls do not show on a locked phone.').waitFor({ state: 'detached' });

  await openSettings(page, 'Text to Speech');
  await page.getByRole('combobox', { name: 'Language' }).click();
  await page.getByRole('option', { name: 'German (Germany) - needs downloading' }).click();
  await press(page, 'Install voices');
  await eventually(() => host.told('corvane/speech', 'installVoices')).toHaveLength(1);
  // splice(0) empties the list of voices to download and hands over what was in it, so no voice is
  // both installed and still to be fetched.
  host.speech.installed.push(...host.speech.downloadable.splice(0));
  await comeBack();
  await sees(page, 'German (Germany) is ready.');
  // Other words may have been spoken before, so the sample only has to be among them.
  await eventually(() => host.speech.said.map(({ text }) => text)).toContain(
    'This is how messages will sound.',
  );
});
