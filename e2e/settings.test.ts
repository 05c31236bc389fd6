/*
 * Goes through the settings as a person does, and checks their effect on the page, on the server
 * and on a phone's files. Small helpers find rows and switches by the start of their name, and
 * give assertions that keep trying until the app has caught up. Visits to pages nest: each one
 * opens a page, runs its steps there and returns to the address it came from. The later tests
 * cover new versions of the app, and the last one walks through the listed routes to look for
 * faults in accessibility and width.
 */
import axe from 'axe-core';
import type { Page } from 'playwright-core';
import { afterEach, expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { wakes } from '../server/wake/verbs.fixture.ts';
import { buildSettings } from '../src/network/buildSettings.ts';
import { routes } from '../src/settings/routes.ts';
import { arriveAt, eventually, isIn, openAccount, openTab, press, sees, signIn } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';

declare global {
  // Declared for the compiler. The counter itself is set up in the page by the script of the first
  // test.
  interface Window {
    soundsPlayed: number;
  }
}

const here = practice();

// A version on offer would stand between the next window and the sign-in.
afterEach(() => {
  here.server.maker.update.needed = false;
});

/**
 * A row's name may go on after its title, so only the start is compared. The title is used as a
 * pattern without escaping: a dot matches any character, and brackets would change the meaning.
 */
const row = (page: Page, title: string) => press(page, new RegExp(`^${title}`));
const toggle = (page: Page, title: string) => page.getByRole('switch', { name: new RegExp(`^${title}`) });
/**
 * Gives an assertion that has yet to be completed. Nothing is checked until a matcher such as toBe
 * follows and is awaited.
 */
const isOn = (page: Page, title: string) => eventually(() => toggle(page, title).isChecked());
const theme = (page: Page) => eventually(() => page.evaluate(() => document.documentElement.dataset.theme));
const played = (page: Page) => page.evaluate(() => window.soundsPlayed);

/** Visits a page of the settings, and comes back. */
async function within(page: Page, title: string, visit: () => Promise<unknown>): Promise<void> {
  // The address is noted before leaving, and each nested visit holds its own. Waiting for the old
  // heading to go keeps a page that is still on its way out from being taken for the next one.
  // Should the steps throw, nobody goes back.
  const from = page.url();
  await row(page, title);
  await page.getByRole('heading', { level: 1, name: title }).waitFor();
  await visit();
  await page.goBack();
  await page.waitForURL(from);
  await page.getByRole('heading', { level: 1, name: title }).waitFor({ state: 'detached' });
}

it('changes settings at once, keeps them over a reload, and puts them back', async () => {
  const page = await here.newWindow({ reducedMotion: 'reduce' });
  // This runs in every new document before the app's own scripts, so the counter begins at 0 again
  // after an address is loaded. Readings may be compared only within one document.
  await page.addInitScript(() => {
    window.soundsPlayed = 0;
    const { start } = AudioBufferSourceNode.prototype;
    // An ordinary function is needed here, because the original has to be started on the same
    // sound source.
    AudioBufferSourceNode.prototype.start = function (...given) {
      window.soundsPlayed++;
      start.apply(this, given);
    };
  });
  const { profile } = personCalled(here.server.organisation, 'amara');
  // Lists the mark of each member on channel 11. Amara is there alone, so one true is the whole
  // answer.
  const takesNoWhispers = () =>
    eventually(() =>
      [...here.server.signaling.roomFor('11').members.values()].map((one) => one.whisperClosed),
    );
  // The locator looks for its element when it is used, so it can be made here, long before the
  // safety page is open.
  const timer = page.getByRole('textbox');
  await comeOnTheChannel(page, here.server, 'amara');
  await openAccount(page);

  await within(page, 'Settings', async () => {
    await page.getByText('Dark mode').click();
    await theme(page).toBe('light');
    // A phone's own bars follow it.
    expect(await page.locator('meta[name="theme-color"]').getAttribute('content')).toBe('#f8fcf7');
    await toggle(page, 'Receive whisper').click();
    await takesNoWhispers().toEqual([true]);

    // The server drops these requests until they are mended. The switch has to move all the same,
    // and the server has to get the value afterwards, without a second click.
    const mend = here.server.disturb('/profile/accepts-calls-on-channel', { drop: true, times: Infinity });
    await toggle(page, 'Calls while').click();
    await isOn(page, 'Calls while').toBe(false);
    mend();
    await eventually(() => profile).toMatchObject({ acceptsCallsOnChannel: false, acceptsWhisper: false });

    await within(page, 'Sounds', async () => {
      // Sounds are counted from here, since others may have been played already. With the incoming
      // call switched off, two presses on play give one sound: from 3 the count goes to 4. Once it
      // is on again, choosing Marimba plays one more, which makes 5.
      const before = await played(page);
      await toggle(page, 'Incoming call').click();
      await press(page, 'Play Two notes');
      await press(page, 'Play Classic ringback');
      await eventually(() => played(page)).toBe(before + 1);
      await toggle(page, 'Incoming call').click();
      await row(page, 'When somebody calls you');
      await page.getByText('Marimba').click();
      await page.getByRole('radiogroup').waitFor({ state: 'detached' });
      await eventually(() => played(page)).toBe(before + 2);
      await toggle(page, 'App sounds').click();
      await eventually(() => page.getByRole('switch').count()).toBe(2);
    });
    await within(page, 'Safety', () => timer.fill('45'));
  });

  await openTab(page, 'Talk');
  await talkButton(page).waitFor();
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  // The countdown was set to 45 seconds and would be 5 after a reset. Anything above 30 shows that
  // the new value is used, with time to spare for a slow run.
  expect(Number(await page.getByRole('timer').textContent())).toBeGreaterThan(30);
  await press(page, 'Cancel SOS');
  await page.waitForURL('**/ptt');
  // The names in storage are joined into one text, so the key is found even as part of a longer
  // name. It has to be gone before the app is loaded again below.
  await eventually(async () => Object.keys(await storedBy(page)).join()).not.toContain(
    'sos_countdown_deadline',
  );

  // Loading the address starts the app anew, so what it shows next comes from what was kept.
  await page.goto(`${here.server.origin}/settings`);
  // One check serves both states: false stands for the changed settings and true for the defaults.
  // It leaves the page where it found it, and so can be run again.
  async function shows(isReset: boolean) {
    await theme(page).toBe(isReset ? 'dark' : 'light');
    for (const title of ['Dark mode', 'Receive whisper', 'Calls while'])
      await isOn(page, title).toBe(isReset);
    await within(page, 'Sounds', async () => {
      await sees(page, isReset ? 'Two notes' : 'Marimba');
      await isOn(page, 'App sounds').toBe(isReset);
    });
    await within(page, 'Safety', () => eventually(() => timer.inputValue()).toBe(isReset ? '5' : '45'));
  }
  await press(page, 'Reset');
  await sees(page, /No key will open the microphone\./);
  // Cancelling must change nothing, which the check right after it proves before the reset is
  // confirmed.
  await press(page, 'Cancel');
  await shows(false);
  await press(page, 'Reset');
  await press(page, 'Confirm');
  await sees(page, 'Restored to defaults');
  await shows(true);
  // The reset has to reach the profile on the server too, and not just the device.
  await eventually(() => profile).toMatchObject({ acceptsCallsOnChannel: true, acceptsWhisper: true });
});

it('closes whispers on the channel at once', async () => {
  const page = await here.newWindow();
  await comeOnTheChannel(page, here.server, 'jonas');
  await openAccount(page);
  await within(page, 'Settings', () => toggle(page, 'Receive whisper').click());
  const members = () => [...here.server.signaling.roomFor('11').members.values()];
  // The room may hold other members, so it is enough that one of them has whispers closed.
  await eventually(() => members().some((one) => one.whisperClosed)).toBe(true);
});

it('finds a newer version, offers it, and hands its file to the phone', async () => {
  const { page, host } = await here.newPhone({ reducedMotion: 'reduce' });
  const url = 'https://builds.example/corvane-9.apk';
  host.device.signer.current = [buildSettings.directSigningDigest];
  // The first download meets a 404. Turning this on lets the second attempt succeed at the same
  // address.
  let isThere = false;
  // The page answers for this address itself, so nothing leaves the machine. The file is on
  // another origin than the app, which is why the answer needs a header that lets it be read.
  await page.route(url, (route) =>
    route.fulfill({
      status: isThere ? 200 : 404,
      body: 'a build',
      headers: { 'access-control-allow-origin': '*' },
    }),
  );
  await arriveAt(page, here.server);
  await signIn(page, 'mei');
  await isIn(page, 'Mei Chen');
  await openAccount(page);
  await within(page, 'Settings', () =>
    within(page, 'About this app', async () => {
      await sees(page, `Panel: ${new URL(here.server.origin).host}`);
      await row(page, 'Check for updates');
      await sees(page, 'This is the newest version.');
      const downloads = [{ kind: 'file' as const, label: 'Download the app', url }];
      // The first check found nothing newer. The maker's answer changes while the page stays open,
      // so the second check has to ask again and not repeat what it knew.
      here.server.maker.update = {
        needed: true,
        must: false,
        version: '9.0.0',
        build: 90,
        notes: 'Louder.',
        downloads,
      };
      await row(page, 'Check for updates');
      await sees(page, 'Version 9.0.0 is out. It is offered on your own page.');
    }),
  );

  await row(page, 'Corvane 9.0.0 is ready');
  await sees(page, /^You have .* · build 90$/);
  await press(page, 'Download the app');
  await sees(page, 'The download stopped.');
  isThere = true;
  await press(page, 'Try again');
  await press(page, 'Install');
  // The file is named after the last part of its address, and its bytes are those of the answer
  // that succeeded, with nothing left over from the 404.
  await eventually(() => host.files.opened).toEqual([
    { name: 'corvane-9.apk', bytes: Buffer.from('a build') },
  ]);
});

it('tells a browser of its own new version only, which it loads by itself', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await comeOnTheChannel(page, server, 'mei');
  // The fields are changed in place on the maker's current answer. There are no downloads, as a
  // browser gets its new version by loading the page.
  Object.assign(server.maker.update, { needed: true, must: false, version: '9.9.0', downloads: [] });
  const isOut = (title: string, platform: string) =>
    wakes(server, 'mei', { kind: 'update', title, body: '', data: { platform, version: '9.9.0' } });
  // The message for phones goes first. When the one for browsers is showing, the absence of the
  // other therefore means more than that it is late.
  isOut('For phones', 'android');
  isOut('For browsers', 'web');
  await page.getByRole('status', { name: 'For browsers' }).waitFor();
  expect(await page.getByRole('status', { name: 'For phones' }).count()).toBe(0);
  await press(page, 'Open');
  await page.getByRole('heading', { name: 'Corvane 9.9.0 is ready' }).waitFor();
  // Must come before the reload, or the page would be offered the same version again.
  server.maker.update.needed = false;
  await press(page, 'Reload now');
  await sees(page, 'This app is up to date');
});

it('has every page usable by everybody, in both themes and on a watch', async () => {
  const page = await here.newWindow({ reducedMotion: 'reduce' });
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');
  // Puts axe into the page as a global. It stays there because the routes below are reached
  // without loading a new document.
  await page.evaluate(axe.source);
  // Faults are gathered and compared once at the end, so one run names the faults of all pages and
  // not just the first.
  const faults: string[] = [];
  for (const { path } of routes) {
    // Loading each address would start the whole app each time.
    await page.evaluate((path) => {
      history.pushState({ idx: history.state.idx + 1, key: path }, '', path);
      // Pushing a state tells nobody. The event is sent by hand so that the app notices the new
      // address.
      dispatchEvent(new PopStateEvent('popstate'));
    }, path);
    // Headings that are inert, hidden from view or part of the account's label are left out, so
    // that the one found belongs to the page just opened.
    const heading = page.locator('h1:not([inert] *, .visually-hidden, [aria-label^="Signed in as"] *)');
    await heading.waitFor();
    for (const [look, width] of [
      ['dark', 240],
      ['light', 1280],
    ] as const) {
      await page.setViewportSize({ width, height: 844 });
      // At least one frame passes before transitions are looked for, because one that has not
      // begun is not listed. The answer is whether any main part has content wider than itself.
      const isTooWide = await page.evaluate(async (look) => {
        document.documentElement.dataset.theme = look;
        // An inherited colour fades one level after the other.
        do await new Promise(requestAnimationFrame);
        while (document.getAnimations().some((one) => one instanceof CSSTransition));
        return [...document.querySelectorAll('main:not([inert] *)')].some(
          (one) => one.scrollWidth > one.clientWidth,
        );
      }, look);
      if (isTooWide) faults.push(`${path} is wider than ${width}`);
      // The text is run as an expression in the page and its promise is awaited. The type given
      // here is for the compiler and checks nothing.
      const { violations } = await page.evaluate<axe.AxeResults>(
        `axe.run({ runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'] })`,
      );
      // Each element gets an entry of its own: one rule broken by three elements gives three
      // lines, with page, theme and rule in front.
      faults.push(
        ...violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${path} ${look} ${id} ${html}`)),
      );
    }
    // Each route is pushed on top of the same first page, so going back once is enough. The old
    // heading must be gone before the next is awaited.
    await page.goBack();
    await page.waitForURL('**/ptt');
    await heading.waitFor({ state: 'detached' });
  }
  expect(faults).toEqual([]);
});
