/*
 * Builds the gallery page once, serves it with Vite's preview server, and tries it in a headless
 * Chromium: accessibility, width, toasts, the request for the location, and sound. `beforeAll`
 * fills the three shared variables in order, since the server needs the built folder and the tests
 * need both server and browser. Each test gets a page of its own from `openGallery`, which returns
 * only once a known heading is there and no CSS transition is running.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import axe from 'axe-core';
import { type Browser, chromium, type Page } from 'playwright-core';
import icons from 'unplugin-icons/vite';
import { build, type PreviewServer, preview } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { headlessChromium } from '../tools/chromium.ts';

let outDir: string;
let server: PreviewServer;
let browser: Browser;

// Each window would ask the developers' server for its hundreds of files anew.
beforeAll(async () => {
  outDir = await mkdtemp(join(tmpdir(), 'corvane-gallery-'));
  await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react(), icons({ compiler: 'jsx', jsx: 'react' })],
    worker: { format: 'es' },
    build: {
      outDir,
      minify: false,
      chunkSizeWarningLimit: 5_000,
      rolldownOptions: { input: 'gallery.html' },
    },
  });
  // Port 0 asks the system for any free port, so the address is known only afterwards, through
  // `resolvedUrls`.
  server = await preview({ configFile: false, build: { outDir }, preview: { port: 0 } });
  browser = await chromium.launch(await headlessChromium(''));
});
afterAll(async () => {
  // After a failed build or launch these two are still undefined. `?.` skips them, so that the
  // folder is removed all the same.
  await browser?.close();
  await server?.close();
  await rm(outDir, { recursive: true, force: true });
});

async function openGallery(theme: string, width = 390): Promise<Page> {
  const page = await browser.newPage({ viewport: { width, height: 844 }, reducedMotion: 'reduce' });
  await page.goto(`${server.resolvedUrls?.local[0]}gallery.html?theme=${theme}`);
  await page.getByRole('heading', { name: 'AppLoadingIndicator' }).waitFor();
  // Colours may still be on their way to those of the theme.
  await page.waitForFunction(() => !document.getAnimations().some((one) => one instanceof CSSTransition));
  return page;
}

it.each(['dark', 'light'])(
  'every shared element can be used by everybody, in the %s theme',
  async (theme) => {
    const page = await openGallery(theme);
    // Running the library's text defines `axe` inside the page, which the next call needs.
    await page.evaluate(axe.source);
    const { violations } = await page.evaluate<axe.AxeResults>(
      `axe.run({ runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'] })`,
    );
    // A failure then prints the rule's id with the HTML of the elements that break it, not just a
    // number.
    expect(violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)])).toEqual([]);
  },
);

it.each([240, 390, 800, 1440])('nothing is wider than a window of %i pixels', async (width) => {
  const page = await openGallery('dark', width);
  // `scrollWidth` is never less than the visible width, so equal is a pass. An element that sticks
  // out by 10 pixels at 240 gives 250.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(width);
});

it('folds a repeated toast into one card with its count', async () => {
  const page = await openGallery('dark');
  const show = page.getByRole('button', { name: 'Success' });
  await show.click();
  await show.click();
  await show.click();
  await page.getByText('×3').waitFor();
  // `count()` does not wait, so the wait for ×3 has to come first. Three separate cards would give
  // 3 here.
  expect(await page.getByRole('button', { name: 'Dismiss', exact: true }).count()).toBe(1);
});

it('asks for the location with its reasons, and tells where a refusal is taken back', async () => {
  const page = await openGallery('dark');
  const example = page.locator('[data-example="PermissionSheets/The whole way"]');
  const ask = () => example.getByRole('button', { name: 'Find me' }).click();
  await ask();
  await page.getByText('Shows your place on the team map.').waitFor();
  await page.getByRole('button', { name: 'Not now' }).click();
  await example.getByText('denied').waitFor();

  // Nobody sits before this browser, so it refuses.
  await ask();
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByText('This is switched off in your browser.').waitFor();
  // Granted while the sheet still tells of the refusal. `Done` must therefore lead to a fresh look
  // at the permission.
  await page.context().grantPermissions(['geolocation']);
  await page.getByRole('button', { name: 'Done' }).click();
  await example.getByText('granted').waitFor();
});

it.each(['Press', 'Play Marimba'])('%s can be heard', async (name) => {
  const page = await openGallery('dark');
  // Listens in on whatever goes to the loudspeaker.
  await page.evaluate(() => {
    // The replacement below has to call this one. Calling `connect` on a node would lead back into
    // the replacement without end.
    const connect: (this: AudioNode, to: AudioNode) => AudioNode = AudioNode.prototype.connect;
    Object.assign(AudioNode.prototype, {
      connect(this: AudioNode, to: AudioNode) {
        if (to !== this.context.destination) return connect.call(this, to);
        // It remembers the last half second: a busy page may look late.
        const ear = new AnalyserNode(this.context, { fftSize: 32_768 });
        const wave = new Float32Array(ear.fftSize);
        // At 48,000 samples a second, 32,768 last about 0.68 seconds. A look each 100 ms therefore
        // overlaps the one before, and no short sound falls between two.
        setInterval(() => {
          ear.getFloatTimeDomainData(wave);
          if (wave.some((sample) => sample > 0.05)) document.body.dataset.heard = '';
        }, 100);
        return connect.call(connect.call(this, ear), to);
      },
    });
  });
  // Only connections made after the replacement are listened to, so the press comes last.
  await page.getByRole('button', { name, exact: true }).click();
  await page.locator('[data-heard]').waitFor({ timeout: 10_000 });
});
