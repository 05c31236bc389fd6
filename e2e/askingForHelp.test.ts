/*
 * Checks the ways to ask for help, to report and to block, from the press in one person's window
 * to what the server keeps and what a colleague sees or hears. Calls for help are followed with
 * and without a channel, a position, a microphone and a connection, since each lack has its own
 * words on the screen. Reports are also tried with the request cut off, to see that a second try
 * works and that nothing was half done. Where a recording or its sending would take minutes, the
 * test moves the page's clock on.
 */
import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { sample } from '../server/chat/media/samples.ts';
import { messagesOf } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { answersReport } from '../server/reports/verbs.fixture.ts';
import { openConversation } from './chatting.ts';
import { countSound, heard, heardInAll, hearsMore, sendsMore, sendsNothing } from './sound.ts';
import { arriveAt, eventually, fill, openTab, press, sees, signIn, tab } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';

const here = practice();

/**
 * The clock is installed before the page loads, so that the app's timers run under it and
 * fastForward can move them. Waiting for the Me tab means that the caller gets a page that is
 * signed in.
 */
async function comes(handle: string, options: BrowserContextOptions = {}): Promise<Page> {
  const page = await here.newWindow(options);
  await page.clock.install();
  await arriveAt(page, here.server);
  await signIn(page, handle);
  await tab(page, 'Me').waitFor();
  return page;
}

/**
 * The question from an earlier call may still be closing, and its Yes button could be taken for
 * the new one, hence the wait before the press.
 */
async function asks(page: Page): Promise<void> {
  const question = page.getByTestId('ask-for-help-sure');
  await question.waitFor({ state: 'detached' });
  await press(page, 'SOS: Ask for help');
  await page.getByTestId('ask-for-help-yes').click();
}

/**
 * The number counts down from 60, so 59 is the first reading to show that something has been
 * recorded.
 */
const hasSpokenABit = (page: Page) =>
  eventually(async () => Number(await page.getByTestId('sos-recording-seconds').innerText())).toBeLessThan(
    60,
  );

/**
 * Holds for the whole context until unroute is called with the same pattern. The pattern has to
 * match the address to its end, so refusing '/reports' leaves '/reports/mine' alone.
 */
const refuse = (page: Page, path: string) => page.context().route(`**${path}`, (route) => route.abort());

it('brings a call for help to a colleague with its place and its voice, and says what did not go', async () => {
  const { organisation } = here.server;
  personCalled(organisation, 'amara').permissions.see_sos_details = true;
  const flags = organisation.config.feature_flags;
  flags.sos = false;
  // The flag belongs to the server's organisation and not to a page, so it is put back even when
  // the test fails halfway.
  onTestFinished(() => void Object.assign(flags, { sos: true }));
  const geolocation = { latitude: 60.39, longitude: 5.32 };
  const [jonas, amara] = await Promise.all([
    comes('jonas', { geolocation, permissions: ['microphone', 'geolocation'] }),
    comes('amara', { colorScheme: 'dark' }),
  ]);
  await openConversation(amara, 'Branch chat');

  // On no channel.
  await press(jonas, 'SOS');
  await sees(jonas, /^Everybody in your .* is told at once/);
  await press(jonas, 'Ask for help');
  await jonas.getByTestId('sos-recording-send').dblclick();
  await sees(jonas, 'Help asked for.');
  await press(jonas, 'Open');
  await jonas.getByTestId('help-wanted-card').waitFor();
  await jonas.goBack();
  await openTab(jonas, 'Talk');

  await press(jonas, 'Join a channel to start talking');
  await talkButton(jonas).waitFor();
  await press(jonas, 'Quick controls');
  await press(jonas, 'SOS');
  const itGoesElsewhere = jonas.getByText('Your call for help goes to the branch chat instead.');
  await itGoesElsewhere.waitFor();
  await jonas.keyboard.press('Escape');
  await itGoesElsewhere.waitFor({ state: 'detached', timeout: 2000 });
  await press(jonas, 'SOS');
  await itGoesElsewhere.waitFor();
  await sees(jonas, /^Everybody in your .* is told at once/);
  await press(jonas, 'Ask for help');
  await sees(jonas, 'has it, with where you are.');
  const cards = amara.getByTestId('help-wanted-card').filter({ hasText: 'Jonas Lindqvist asked for help' });
  // The first card comes from the call made on no channel, so the one made from the channel is the
  // second, at index 1.
  const card = cards.nth(1);
  await card.getByTestId('place-card').waitFor();
  await card.getByText('Recording…').waitFor();
  await hasSpokenABit(jonas);
  // A minute of page time uses up what is left of the recording, which has to end by itself:
  // nobody presses Send here, unlike in the first call.
  await jonas.clock.fastForward(60_000);
  await jonas.getByTestId('sos-recording-ring').waitFor({ state: 'detached' });
  await card.getByRole('button', { name: /^Play/ }).click();
  await card.getByRole('slider').waitFor();
  const calls = messagesOf(here.server, 'amara', 'branch').filter(({ content }) => content.kind === 'sos');
  const content = { place: geolocation, source: 'live' };
  // The lists have to agree in length too: two calls for two times of asking, so the double click
  // above has added none.
  expect(calls).toMatchObject([{ content }, { content }]);

  // Without a position, and with a voice that is lost after the page has closed.
  await refuse(amara, '/chat/sos/voice');
  await asks(amara);
  await sees(amara, 'Your position could not be sent');
  await hasSpokenABit(amara);
  await amara.clock.fastForward(60_000);
  // It is tried for ten minutes, and nobody waits for that.
  await eventually(async () => {
    // Each look moves the page's clock on by another minute, so ten minutes of trying pass in
    // about ten looks.
    await amara.clock.fastForward(60_000);
    return amara.getByText('perhaps without your voice').isVisible();
  }).toBe(true);
  await sees(amara, 'They could not give a position.');

  // Back sends what has been said.
  await openConversation(jonas, 'Amara Okafor');
  await asks(jonas);
  await hasSpokenABit(jonas);
  await jonas.goBack();
  await jonas.getByTestId('sos-recording-ring').waitFor({ state: 'detached' });
  await jonas.getByTestId('help-wanted-card').getByRole('group', { name: 'Voice message' }).waitFor();

  await jonas.context().clearPermissions();
  await jonas.context().grantPermissions(['geolocation']);
  await jonas.evaluate(() => {
    // NotAllowedError is the name a browser gives to a refused microphone. The position is still
    // granted, so the call goes out and lacks only the voice.
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('No.', 'NotAllowedError'));
  });
  await asks(jonas);
  await sees(jonas, 'Help asked for.');
  await sees(jonas, 'Your voice is not being recorded.');
  await jonas.getByTestId('help-wanted-card').nth(1).waitFor();
  // A count does not wait, so it is taken after the second card has arrived; before that, zero
  // would prove nothing.
  expect(await jonas.getByTestId(/^(sos-recording-ring|help-wanted-recording)$/).count()).toBe(0);

  await jonas.context().setOffline(true);
  await asks(jonas);
  await sees(jonas, 'That could not be sent.');
  await jonas.getByText('Help asked for.').waitFor({ state: 'detached' });
});

it('promises a guest nothing that nobody would hear, and reaches the people of their channel', async () => {
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await press(page, /^Visit Tarnfell as a guest/);
  await fill(page, { 'Your name': 'Noor' });
  await press(page, 'Start your visit');
  await press(page, 'SOS');
  await sees(page, 'Join a channel and press SOS there.');

  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await sees(page, 'Everybody in this channel is told at once');
  await press(page, 'Ask for help');
  await sees(page, 'Help is on its way');
  // Read as a member of staff would find it in the channel, since the guest's own screen cannot
  // show that the call reached anybody.
  expect(messagesOf(here.server, 'amara', { channel: '16' }).at(-1)?.content.kind).toBe('sos');
});

it('sends a report with a picture and shows its answer, and tells of one that did not go', async () => {
  const page = await comes('diego');
  await openTab(page, 'Me');
  await press(page, /^Your reports/);
  await page.getByTestId('my-reports-empty').getByRole('button').click();
  // Two spaces count as no summary, so the button stays disabled. The space at the end of the next
  // summary is gone from the title that the server keeps.
  await fill(page, { 'A short summary': '  ' });
  expect(await page.getByTestId('report-send').isDisabled()).toBe(true);
  await fill(page, { 'A short summary': 'The map stays grey ', 'What happened': 'At the ford.' });
  // The wait starts before the click and is awaited after it, because an event fired in between
  // would otherwise be missed.
  const choosing = page.waitForEvent('filechooser');
  await page.getByTestId('report-add-picture').click();
  await (await choosing).setFiles({ name: 'ford.jpg', mimeType: 'image/jpeg', buffer: sample('ford.jpg') });
  await sees(page, 'ford.jpg');
  await press(page, 'Send report');
  await sees(page, 'your report was sent (Ref R-1001)');
  const [report] = here.server.organisation.userReports;
  expect(report).toMatchObject({ kind: 'app', title: 'The map stays grey', body: 'At the ford.' });
  expect(report?.picture?.size).toBeGreaterThan(1000);

  await press(page, /^Your reports/);
  await page.getByRole('article', { name: 'The map stays grey. Sent.' }).waitFor();
  answersReport(here.server, 'R-1001', 'The tiles are back.');
  await press(page, 'Check again');
  await page
    .getByRole('article', { name: /Closed/ })
    .getByText('The tiles are back.')
    .waitFor();
  await refuse(page, '/reports/mine');
  await press(page, 'Check again');
  await sees(page, 'Could not check for news.');
  // A check that fails must not cost the answer that an earlier one fetched.
  await sees(page, 'The tiles are back.');

  await page.goBack();
  await refuse(page, '/reports');
  await press(page, 'Report a problem');
  await fill(page, { 'What happened': 'Again.' });
  await press(page, 'Send report');
  await sees(page, 'No answer came. Try again: it will not arrive twice.');
  for (const path of ['/reports', '/reports/mine']) await page.context().unroute(`**${path}`);
  await press(page, 'Send report');
  // R-1002 follows directly on R-1001: the refused try was aborted before it reached the server
  // and used up no number.
  await sees(page, 'your report was sent (Ref R-1002)');
});

it("keeps a blocked colleague's whispers away until they are unblocked", async () => {
  const joins = async (handle: string) => {
    const page = await here.newWindow();
    await countSound(page);
    await comeOnTheChannel(page, here.server, handle);
    return page;
  };
  const [amara, jonas] = await Promise.all([joins('amara'), joins('jonas')]);
  await openConversation(amara, 'Jonas Lindqvist');
  await press(amara, 'More');
  await amara.getByRole('dialog').getByText('Report', { exact: true }).click();
  await amara.getByRole('radio', { name: /^Block and report/ }).check();
  await amara.getByRole('radio', { name: 'Threats' }).check();

  // A report that fails blocks nobody, and keeps what was chosen.
  await refuse(amara, '/reports');
  await press(amara, 'Continue');
  await sees(amara, 'No answer came. Try again: it will not arrive twice.');
  const { organisation } = here.server;
  expect(organisation.chat.blocked[1] ?? []).toEqual([]);
  await amara.context().unroute('**/reports');
  await jonas.getByTestId('ptt-open-channel-people').click();
  const whisper = jonas.getByRole('button', { name: 'Hold to whisper to Amara Okafor' });
  // Jonas keeps the button down from here until the first pass of the loop, across the moment of
  // the block, so that a whisper already under way is tested too.
  await whisper.hover();
  await jonas.mouse.down();
  await hearsMore(amara);
  await press(amara, 'Continue');
  await amara.getByRole('dialog').waitFor({ state: 'detached' });
  expect(organisation.userReports.at(-1)).toMatchObject({ kind: 'user', reason: 'threat', about: { id: 2 } });

  // The sum is taken once the block is in place, because she did hear the start of this whisper.
  const before = await heardInAll(amara);
  // Each pass ends a whisper begun earlier and starts the next. The first ends the one held since
  // before the block, the second ends the one that the first pass began, and the release after the
  // loop ends a third that is not measured.
  for (const _whisper of ['the one during which she blocked him', 'the next one']) {
    await sendsMore(jonas);
    await sendsMore(jonas);
    await jonas.mouse.up();
    await sendsNothing(jonas);
    // Silence means something only because Jonas was seen to be sending, and the sum is read after
    // he has stopped. Four digits allow a difference below 0.00005.
    expect(await heard(amara)).toBeCloseTo(before, 4);
    await jonas.mouse.down();
  }
  await jonas.mouse.up();

  await press(amara, 'View profile');
  await press(amara, 'Unblock');
  await sees(amara, 'Unblocked');
  await jonas.mouse.down();
  await hearsMore(amara);
  await jonas.mouse.up();
});
