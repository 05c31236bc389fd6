/*
 * Tests the page stack against real browser history, on a small app built just for this from
 * pages/pageStack. Each test drives that app through the global stage object and then compares
 * three things at once: the page in front, the address, and the number of history entries above
 * the frame. Entry 0 of the window is about:blank and entry 1 the floor, which is why the count
 * starts at the frame's own entry. Since history moves asynchronously, most checks poll by way of
 * shows, and go waits for the move itself.
 */
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import icons from 'unplugin-icons/vite';
import { build } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Stage } from './pages/pageStack/page.tsx';
import { eventually } from './steps.ts';
import { practice } from './support.ts';

declare const stage: Stage;

/**
 * The folder is made while the module loads, because practice() takes its path below before any
 * hook has run. beforeAll fills it later.
 */
const appFolder = mkdtempSync(join(tmpdir(), 'corvane-pages-'));
beforeAll(async () => {
  // With configFile off no Vite configuration is looked up, so the icons plugin that the app's
  // components need has to be named here.
  await build({
    root: join(import.meta.dirname, 'pages/pageStack'),
    configFile: false,
    plugins: [icons({ compiler: 'jsx', jsx: 'react' })],
    logLevel: 'error',
    build: { outDir: appFolder, target: 'chrome120' },
  });
});
// force keeps the clean-up from failing if the folder is already gone.
afterAll(() => rm(appFolder, { recursive: true, force: true }));
const here = practice({ appFolder });

async function open(path = '/ptt'): Promise<Page> {
  const page = await here.newWindow();
  await page.goto(here.server.origin + path);
  // The click shows that the app has been drawn, and it counts as a gesture by the user. Browsers
  // may skip history entries that a page added without one.
  await page.getByRole('textbox').click();
  return page;
}

/** The page in front, its address, and how many entries of the history lie between it and the frame's. */
const shows = (page: Page, name: string, path: string, entries: number) =>
  eventually(() =>
    page.evaluate(() => [
      [...document.querySelectorAll('[data-in-front] h1')].map((title) => title.textContent).join(),
      location.pathname,
      // Below the frame's entry lies the floor.
      (navigation.currentEntry?.index ?? 0) - 1,
    ]),
  ).toEqual([name, path, entries]);

/**
 * splice(0) empties the list as it reads it, so each call gives just what was heard since the call
 * before.
 */
const heard = (page: Page) => page.evaluate(() => stage.heard.splice(0));

/** Gives once the app has heard of it. */
const go = (page: Page, steps: number) =>
  page.evaluate(
    (steps) =>
      new Promise<void>((resolve) => {
        // The listener is in place before history.go, which works asynchronously. The timeout lets
        // the other listeners of the same event, the app's among them, run before the promise
        // resolves.
        navigation.addEventListener('currententrychange', () => setTimeout(resolve), { once: true });
        history.go(steps);
      }),
    steps,
  );

it('keeps one entry for each page, in whatever order and however fast they open and close', async () => {
  const page = await open();
  // All four pages are pushed within one task, without waiting for the browser in between, and
  // still need an entry each.
  await page.evaluate(() => ['a', 'b', 'c', 'd'].forEach(stage.push));
  await shows(page, 'd', '/ptt', 4);
  // The covered pages stay in the document, but a search by role does not find them, so d is the
  // only heading.
  expect(await page.getByRole('heading').allInnerTexts()).toEqual(['d']);

  // b lies in the middle of the stack. One entry goes, from 4 to 3, while d stays in front.
  await page.evaluate(() => stage.close('b', 'from below'));
  await shows(page, 'd', '/ptt', 3);
  // Two pages close in one task, which takes the count from 3 to 1. The second close of d must
  // neither take a further entry nor give a second result, so "again" does not turn up in heard.
  await page.evaluate(() => {
    stage.close('d', 'first');
    stage.close('d', 'again');
    stage.close('c');
  });
  await shows(page, 'a', '/ptt', 1);
  expect(await heard(page)).toEqual(['b: from below', 'd: first', 'c: undefined']);

  // The browser is still on its way back when the next page comes.
  await page.evaluate(async () => {
    // Closing a gives its entry back and e needs one of its own. The outcome has to be 1, not 0
    // from a late step back and not 2 from an entry left over.
    stage.close('a');
    await Promise.resolve();
    stage.push('e');
  });
  await shows(page, 'e', '/ptt', 1);
  await page.evaluate(async () => {
    stage.close('e');
    await stage.Pages.goTo('/map');
  });
  await shows(page, 'map', '/map', 1);
  // Leaving the same page twice at once may go back only one entry. A second step would end below
  // the frame.
  await page.evaluate(() => Promise.all([stage.Pages.leave('/map'), stage.Pages.leave('/map')]));
  await shows(page, 'frame', '/ptt', 0);
});

it('closes a page that is over by the time it is drawn, also one that came in place of another', async () => {
  const page = await open();
  await page.evaluate(() => stage.Pages.goTo('/map'));
  await page.evaluate(() => stage.Pages.goTo('/alarm'));
  // Map is at entry 1 and alarm at 2. With replace, /over takes entry 2 from alarm and leaves as
  // soon as it is drawn, so map at 1 comes to the front and alarm does not return.
  await page.evaluate(() => stage.Pages.goTo('/over', { replace: true }));
  await shows(page, 'map', '/map', 1);
});

it('keeps what is covered as it was, and gives it the focus back', async () => {
  const page = await open();
  // An element without a label is known by its text: "a" stands for the freshly opened page, "Note
  // on a" for the field in it.
  const focused = () =>
    page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);
  await page.evaluate(() => stage.Pages.goTo('/map'));
  await page.getByLabel('Note on map').fill('north');
  await page.evaluate(() => stage.push('a'));
  await eventually(focused).toBe('a');
  await page.getByLabel('Note on a').fill('hello');
  await page.evaluate(() => stage.Pages.goTo('/alarm'));
  await page.evaluate(() => stage.push('call'));
  // The entries are map 1, a 2, alarm 3 and call 4. Pushed pages keep the address of the page
  // beneath them, so call shows /alarm.
  await shows(page, 'call', '/alarm', 4);
  expect(await page.evaluate(() => stage.Pages.top)).toBe('call');

  // alarm goes from under call. The page in front stays, but the address falls back to /map and
  // the count to 3.
  await page.evaluate(() => stage.Pages.leave('/alarm'));
  await shows(page, 'call', '/map', 3);
  await page.keyboard.press('Escape');
  await shows(page, 'a', '/map', 2);
  await eventually(focused).toBe('Note on a');
  expect(await page.getByLabel('Note on a', { exact: true }).inputValue()).toBe('hello');

  // It closes under a page with an address: its entry is passed over.
  await page.evaluate(() => stage.Pages.goTo('/alarm'));
  await page.evaluate(() => stage.close('a'));
  // Alarm is at entry 3 and the closed page's entry at 2. One step back lands on 2, which no
  // longer has a page, so the app has to go on to map at 1.
  await go(page, -1);
  await shows(page, 'map', '/map', 1);
  expect(await page.getByLabel('Note on map').inputValue()).toBe('north');
  await page.keyboard.press('Escape');
  await shows(page, 'frame', '/ptt', 0);
  await eventually(focused).toBe('Note on frame');
});

it('offers Back to sheet, stop, page and frame, adds no entry for that, and only then leaves', async () => {
  const page = await open();
  // The order sets up the layers that Back goes through: a stop for the frame, page a over it, a
  // stop above that, and the sheet on top.
  await page.evaluate(() => {
    stage.frameStop();
    stage.push('a');
    stage.stop();
    stage.sheet();
  });
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
  expect(await heard(page)).toEqual(['sheet']);
  // Escape has closed the first sheet, so another one is opened for the Back presses below.
  await page.evaluate(() => stage.sheet());
  await shows(page, 'a', '/ptt', 1);

  // After an entry that was added without a gesture, the browser's own button would skip the whole app.
  await page.evaluate(() => {
    // From here on an attempt to add an entry is noted in heard instead of being carried out, and
    // the comparison with [taker] below would fail on it.
    history.pushState = () => stage.heard.push('an entry was added');
  });
  for (const [taker, front, entries] of [
    ['sheet', 'a', 1],
    ['stop', 'a', 1],
    ['a: undefined', 'frame', 0],
    ['frame', 'frame', 0],
  ] as const) {
    // The sheet and the stop take their Back without moving the count from 1. Then page a closes
    // and leaves 0, and the frame's own stop takes the fourth Back with the count still at 0.
    await go(page, -1);
    await shows(page, front, '/ptt', entries);
    expect(await heard(page)).toEqual([taker]);
  }
  // go() would not do here: it waits for an event inside a document that is about to be left.
  await page.evaluate(() => history.back());
  await page.waitForURL('about:blank');
});

it('opens no pushed page by Forward or a reload', async () => {
  const page = await open();
  await page.evaluate(() => stage.Pages.goTo('/alarm'));
  await shows(page, 'alarm', '/alarm', 1);
  await go(page, -1);
  await shows(page, 'frame', '/ptt', 0);
  // alarm has an address of its own, so Forward can open it again. The pushed page a below has
  // none, and the same step there has to end on alarm at entry 1.
  await go(page, 1);
  await shows(page, 'alarm', '/alarm', 1);

  await page.evaluate(() => stage.push('a'));
  await shows(page, 'a', '/alarm', 2);
  await go(page, -1);
  await go(page, 1);
  await shows(page, 'alarm', '/alarm', 1);

  await page.evaluate(() => stage.Pages.goTo('/map'));
  await page.evaluate(() => ['b', 'c'].forEach(stage.push));
  await shows(page, 'c', '/map', 4);
  // Before the reload the entries are alarm 1, map 2, b 3 and c 4. The pushed pages are lost with
  // the document, so the app has to step back from 4 to map at 2.
  await page.reload();
  await shows(page, 'map', '/map', 2);
  await go(page, -1);
  await shows(page, 'alarm', '/alarm', 1);
  // allTextContents also reads what is covered, and so shows that the frame is drawn beneath alarm
  // after the reload.
  expect(await page.locator('h1').allTextContents()).toContain('frame');

  // A window that starts on /map still has to get an entry for the frame beneath it, or Back would
  // leave the app.
  const linked = await open('/map');
  await go(linked, -1);
  await shows(linked, 'frame', '/ptt', 0);
});

it('takes no press for an answer that comes before anybody can have read the question', async () => {
  const page = await open();
  const yes = page.getByRole('button', { name: 'Yes' });
  /** Asks, and presses as soon as the question is there: on the answer, and then in the corner of the window. */
  const pressAtOnce = () =>
    page.evaluate(
      () =>
        new Promise<void>((resolve) => {
          // The observer runs right after the change to the document, sooner than a press sent
          // from the test could arrive.
          new MutationObserver((_changes, watching) => {
            const answer = document.querySelector('[role="dialog"] button')?.getBoundingClientRect();
            if (!answer) return;
            // It stops watching before it presses, so that changes caused by the presses do not
            // set off another round.
            watching.disconnect();
            // The second point, 2 pixels from the corner, lies beside the dialog, where a press
            // might dismiss the question.
            for (const [x, y] of [
              [answer.x + answer.width / 2, answer.y + answer.height / 2],
              [2, 2],
            ] as const)
              for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'])
                document
                  .elementFromPoint(x, y)
                  ?.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, detail: 1 }));
            resolve();
          }).observe(document, { childList: true, subtree: true });
          stage.ask();
        }),
    );
  // What a dialog is made of comes with the first one.
  for (const _time of ['first', 'next']) {
    await pressAtOnce();
    // Had an early press been taken, the question would be gone and there would be no button left
    // to click.
    await yes.click();
    await eventually(() => heard(page)).toEqual(['answer: yes']);
    await yes.waitFor({ state: 'hidden' });
  }
});
