/*
 * Takes the headset check from start to report, on simulated phones and in a plain browser window,
 * against a practice server. `comeOn` and `onThePhone` bring somebody onto a channel,
 * `openTheCheck` walks to the page, and `takeTheTest` plays the wearer by making the gestures that
 * the page asks for on the host's simulated headset. Besides the verdicts, the tests look at the
 * host, which must return to its ordinary state, and at the server, to see whether an SOS reached
 * it.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { readJson } from '../src/host/readers.ts';
import type { HeadsetKind } from './host/headset.ts';
import type { PracticeHost } from './host/PracticeHost.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { sosIsOn, talkButton } from './talking.ts';

const here = practice();

/**
 * Over once the talk button is there, so callers can count on being on the channel.
 */
async function comeOn(channel: string, page: Page, handle: string): Promise<void> {
  await arriveAt(page, here.server);
  await signIn(page, handle);
  await page.getByTestId('ptt-channel-quick-pick').click();
  await page.getByRole('dialog', { name: 'Channels' }).getByText(channel).click();
  await press(page, /^Join /);
  await talkButton(page).waitFor();
}

async function onThePhone(channel: string, handle: string) {
  const { page, host } = await here.newPhone();
  await comeOn(channel, page, handle);
  // The talk button tells nothing about the phone's own service, so that is waited for separately.
  await eventually(() => host.talkService.isRunning).toBe(true);
  return { page, host };
}

async function openTheCheck(page: Page): Promise<void> {
  await openTab(page, 'Me');
  await page.getByRole('button', { name: /^Settings/ }).click();
  await page.getByRole('button', { name: /^Live debugging/ }).click();
  await page.getByRole('heading', { level: 1, name: 'Headset check' }).waitFor();
}

/**
 * Keyed by the words that the page shows. `toTeachIt` is how often the gesture is made while the
 * page is teaching it; as a step of the test it is made once. `undefined` is allowed as a key so
 * that a text that was not read can be looked up too.
 */
const gestures = new Map<string | undefined, { does: 'tap' | 'tapTwice' | 'hold'; toTeachIt: number }>([
  ['Tap once', { does: 'tap', toTeachIt: 3 }],
  ['Double-tap', { does: 'tapTwice', toTeachIt: 1 }],
  ['Tap twice quickly', { does: 'tapTwice', toTeachIt: 2 }],
  ['Press and hold', { does: 'hold', toTeachIt: 1 }],
]);

/** Reads what the test asks for and does it, until the verdict is there. */
async function takeTheTest(page: Page, { headset }: Pick<PracticeHost, 'headset'>): Promise<string> {
  // Reads all the texts in one call, so they belong to the same moment. An element that is not
  // there gives an empty string.
  const read = (...ids: string[]) =>
    page.evaluate(
      (all) => all.map((id) => document.querySelector(`[data-testid="quick-test-${id}"]`)?.textContent ?? ''),
      ids,
    );
  // The last task that was carried out. Without it, the loop would repeat a gesture for as long as
  // the page takes to move on.
  let done = '';
  for (;;) {
    const [verdict, learn, step, ...where] = await read('verdict', 'learn-do', 'do', 'step-of', 'not-heard');
    if (verdict) return verdict;
    const gesture = gestures.get(learn || step);
    // `where` holds the texts of `step-of` and `not-heard`, so two steps with the same gesture
    // still differ, and so does a step that is asked for again because nothing was heard. With
    // `learn` empty, `3` and an empty `not-heard` give `3,`.
    const task = `${learn}${where}`;
    if (gesture && task !== done) {
      done = task;
      // `Tap once` makes three taps while it is being taught, but a single one as a step.
      for (let times = learn ? gesture.toTeachIt : 1; times > 0; times--) await headset[gesture.does]();
    } else await page.waitForTimeout(100);
  }
}

async function reportOf(page: Page): Promise<string> {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await press(page, 'Copy report');
  // The clipboard is read only after this message; before it, the report may not be there yet.
  await sees(page, 'Report copied.');
  return page.evaluate(() => navigator.clipboard.readText());
}

/**
 * Gathers both traces that an SOS leaves on the server: alerts in the rooms 11 to 14, and requests
 * that report one. It is a function because the answer changes while a test runs.
 */
const sosHeard = () => [
  ...['11', '12', '13', '14'].flatMap((id) => [...here.server.signaling.roomFor(id).alerts.keys()]),
  ...here.server.requestsTo('/reports/sos-events'),
];

const talk = 'Talk with: one tap. SOS with: two quick taps.';
/**
 * The kind of headset, who wears it, their channel, the verdict expected and what the report must
 * say. Each has a channel of their own, so the four can be tested at the same time without talking
 * over each other.
 */
const headsets: [HeadsetKind, string, string, string, RegExp[]][] = [
  [
    'bothEdges',
    'amara',
    'All stations',
    'Everything worked.',
    [/one tap: HEADSETHOOK \(3 of 3\)/, RegExp(talk)],
  ],
  ['onlyTaps', 'jonas', 'Valley team', 'Everything worked.', [/a 2 second hold: nothing/, RegExp(talk)]],
  ['losesPresses', 'mei', 'Medics', 'Some steps did not work.', [/^ Step \d+, .*nothing reached this app/m]],
  ['sendsEachTwice', 'tomasz', 'Summit team', 'Everything worked.', [RegExp(talk)]],
];

it('finds out what each kind of headset does, and sends no SOS', async () => {
  const phones: Awaited<ReturnType<typeof onThePhone>>[] = [];
  for (const [, handle, channel] of headsets) phones.push(await onThePhone(channel, handle));
  await Promise.all(
    phones.map(async ({ page, host }, index) => {
      // `phones` was filled in the order of `headsets`, so the same index finds the row that
      // belongs to a phone.
      const [kind, , , verdict, lines] = headsets[index] ?? expect.fail();
      await openTheCheck(page);
      await press(page, 'Start the test');
      host.headset.kind = kind;
      // The kind stands on both sides only so that a failure tells which headset it was.
      expect([kind, await takeTheTest(page, host)]).toEqual([kind, verdict]);
      const report = await reportOf(page);
      for (const line of lines) expect(report).toMatch(line);
      await page.getByTestId('quick-test-upload-received').waitFor();
      expect([host.liveDebug.listensOnly, host.liveDebug.keepsScreenOn]).toEqual([false, false]);
    }),
  );
  // The gestures include double taps, which mean an SOS outside the test, so an empty list shows
  // that they were kept from the server.
  expect(sosHeard()).toEqual([]);
}, 240_000);

it('says in a browser that it hears no headset, and offers support the log alone', async () => {
  const page = await here.newWindow();
  await comeOn('Valley team', page, 'priya');
  await openTheCheck(page);
  await sees(page, 'A browser cannot hear');
  await sees(page, 'Start a live session (30 min)');
  // `count()` does not wait. The two texts before it make sure that the page is there, or zero
  // would prove nothing.
  expect(await page.getByRole('button', { name: /^(Start the test|More tests)/ }).count()).toBe(0);
});

it('leaves the headset as it was, however the test ends, and never holds up a real SOS', async () => {
  const { page, host } = await onThePhone('All stations', 'amara');
  const { headset, liveDebug } = host;
  const onTheAir = () => here.server.signaling.roomFor('11').talk?.member.person.name ?? null;
  // Tries the ordinary meaning of each gesture: a tap takes the floor, the next gives it back, two
  // quick taps start the timer of an SOS, and one more tap stops it. Stopping it leaves nothing
  // behind for the next round.
  async function worksAsBefore() {
    await eventually(() => [liveDebug.listensOnly, liveDebug.keepsScreenOn]).toEqual([false, false]);
    await headset.tap();
    await eventually(onTheAir).toBe('Amara Okafor');
    await headset.tap();
    await eventually(onTheAir).toBe(null);
    await headset.tapTwice();
    await page.getByRole('timer').waitFor();
    await headset.tap();
    await page.getByRole('timer').waitFor({ state: 'detached' });
  }
  // Waits until the host only listens. Otherwise the test might be broken off before it had
  // touched the headset, and finding it unchanged would mean nothing.
  const begin = async () => {
    await openTheCheck(page);
    await press(page, 'Start the test');
    await eventually(() => liveDebug.listensOnly).toBe(true);
  };

  await begin();
  await page.goBack();
  await worksAsBefore();
  await page.goto(here.server.origin);

  // This time a reload cuts the test off, so the page gets no ordinary way out of it.
  await begin();
  await page.reload();
  await page.getByRole('heading', { level: 1, name: 'Headset check' }).waitFor();
  await page.goto(here.server.origin);
  await sees(page, 'Nobody is speaking.');
  await worksAsBefore();

  // In earnest, while the page still prepares the test.
  await page.goto(here.server.origin);
  await openTheCheck(page);
  await press(page, 'End');
  let answer = () => {};
  // Holds back the server's answer until `answer()` is called, so the page stays at `Starting...`
  // for as long as needed, whatever the machine's speed. The promise runs its function at once, so
  // `answer` is the real one before anything uses it.
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  here.server.disturb('/debug/sessions', { after: answered });
  await press(page, 'Start the test');
  await sees(page, 'Starting...');
  await headset.tapTwice();
  await page.getByRole('timer').waitFor();
  // The answer arrives while the timer is already running. It must neither stop the SOS nor make
  // the host listen only.
  answer();
  await sosIsOn(page);
  expect(liveDebug.listensOnly).toBe(false);
  await eventually(() => sosHeard().length).toBeGreaterThan(0);
}, 240_000);

it('keeps a longer test through a reload, and shares what it found', async () => {
  const { page, host } = await onThePhone('Summit team', 'leila');
  await openTheCheck(page);
  await press(page, /^More tests/);
  const test = page.getByTestId('headset-test-reconnect3');
  await test.getByRole('button', { name: /^Start/ }).click();
  await sees(page, 'Now: the channel plays on the phone.');
  // Whoever reads the steps first presses later than that.
  await eventually(() => host.liveDebug.isCapturing).toBe(true);
  for (let times = 3; times > 0; times--) await host.headset.tap();
  await page.getByTestId('headset-check-received').getByText('3 / 3').waitFor();
  await press(page, 'Finish');
  await page.getByRole('dialog').getByRole('button', { name: 'Finish' }).click();
  await page.getByTestId('headset-check-verdict').getByText('All good').waitFor();

  // After the reload, the result can only come from what was kept.
  await page.reload();
  await press(page, /^More tests/);
  await test.getByText('3 of 3 presses arrived.').waitFor();
  await press(page, 'Share the log');
  await eventually(() => host.shareSheet.sharedFiles.length).toBe(1);
  const [file] = host.shareSheet.sharedFiles;
  // One JSON value on each line. `trimEnd` drops the last line break, which would otherwise leave
  // an empty piece for `readJson`.
  const lines = String(file?.bytes).trimEnd().split('\n').map(readJson);
  expect(file?.name).toMatch(/^corvane-headset-check-[\dT.-]+Z\.jsonl$/);
  // Exactly these two lines, in this order, though each may hold more fields than are named here.
  expect(lines).toMatchObject([
    { header: { device: { model: 'Phone' } } },
    { results: [{ test: 'reconnect3', summary: { marked: 3, arrived: 3, lost: 0 } }] },
  ]);
});

it('lets somebody join their channel during a longer test, and leads back to it from another page', async () => {
  const { page, host } = await here.newPhone();
  await arriveAt(page, here.server);
  await signIn(page, 'kofi');
  await host.audio.connect();
  await openTheCheck(page);
  await press(page, 'Start a live session (30 min)');
  await press(page, /^More tests/);
  await press(page, /^Start, Headset microphone mode/);
  // Each press waits until the page asks for that very tap, so none comes too early to be counted.
  for (const tap of [1, 2, 3]) {
    await sees(page, `Tap ${tap} of 3: waiting for your tap`);
    host.audio.pressCallButton();
  }
  await press(page, 'Close');
  await sees(page, 'Now: not on a channel.');
  await press(page, /^Join /);
  await sees(page, "Now: you speak into the headset's microphone.");
  await eventually(() => host.talkService.isRunning).toBe(true);
  await host.headset.tap();
  const received = page.getByTestId('headset-check-received').getByText('1 / 10');
  await received.waitFor();

  // Changed directly in the server's data, to make the app offer a way to another page in the
  // middle of the test.
  personCalled(here.server.organisation, 'kofi').permissions.whisper = true;
  await press(page, 'See what changed');
  await sees(page, 'Just changed');
  await page.getByTestId('live-debug-open').click();
  // The locator looks anew, so this shows that the count of 1 outlived the way there and back.
  await received.waitFor();
});

it('lets an SOS from a key go out on time, and keeps the support bar off it', async () => {
  const { page, host } = await onThePhone('Medics', 'diego');
  await openTheCheck(page);
  await press(page, 'Start a live session (30 min)');
  await page.getByTestId('headset-check-code').waitFor();
  // Goes to the phone's talk service itself and not through the headset.
  await host.talkService.press('sosHotkey');
  await page.getByRole('timer').waitFor();
  await page.getByTestId('live-debug-open').click();
  await sees(page, 'End your call or your SOS first.');
  await sosIsOn(page);
  // Exactly one alert: the attempt to open the support page neither held the SOS back nor sent it
  // twice.
  await eventually(() => [...here.server.signaling.roomFor('14').alerts.keys()]).toHaveLength(1);
});
