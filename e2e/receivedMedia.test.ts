/*
 * Lets one colleague send pictures, an album, a video and files through the server, and checks
 * what the receivers can see, save and download. The first test sets a phone beside a desktop
 * browser in the same conversation; the second follows one browser through a network gap to
 * signing out. Besides the page, the checks read the server's request log, the phone's record of
 * saved and opened files, and the browser's private storage. Both tests use the same server, so
 * each empties the conversations first.
 */
import { readFile } from 'node:fs/promises';
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { sample } from '../server/chat/media/samples.ts';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { sendsAlbum, sendsFile, sendsPicture, sendsVideo } from '../server/chat/media/verbs.fixture.ts';
import type { Message } from '../server/chat/records.ts';
import { emptyAllConversations, writes } from '../server/chat/verbs.fixture.ts';
import { desktop, leaveConversation, openConversation, touchPhone } from './chatting.ts';
import { arriveAt, eventually, sees, signIn, signOut } from './steps.ts';
import { practice } from './support.ts';

const app = practice();
const training = { group: 1 };

const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true });
const rowOf = (page: Page, { id }: Message) => page.locator(`[data-row="${id}"]`);
const viewer = (page: Page) => page.getByTestId('picture-viewer');
const open = (page: Page, picture: Message) => button(rowOf(page, picture), /^Open this picture/).click();

/**
 * An image that hasn't loaded reports a width of 0, so 960 or 600 shows that the picture really
 * came, and tells the samples apart.
 */
const widthShown = (page: Page) =>
  viewer(page)
    .getByRole('img', { name: /^Picture from/ })
    .evaluate((image: HTMLImageElement) => image.naturalWidth);

/**
 * Counts how often the original was asked for, which tells a picture that was opened from one that
 * the viewer merely passed by.
 */
const fetchesOf = (picture: Message) =>
  app.server.requestsTo(`/chat/media/${uploadOf(picture)?.id}/original`).length;

async function enter(page: Page, handle: string): Promise<void> {
  await arriveAt(page, app.server);
  await signIn(page, handle);
  await openConversation(page, 'Winter training');
}

async function close(page: Page): Promise<void> {
  await button(viewer(page), 'Close').click();
  await viewer(page).waitFor({ state: 'detached' });
}

it('pictures, an album, a video and a file arrive and open; protected pictures only on a phone', async () => {
  const { server } = app;
  emptyAllConversations(server);
  const picture = await sendsPicture(server, 'mei', training, { body: 'The ridge', group_key: 'a' });
  const oneLook = await sendsPicture(server, 'mei', training, { protection: 'view_once', group_key: 'b' });
  await sendsAlbum(server, 'mei', training, 'On the way up');
  const guarded = await sendsPicture(server, 'mei', training, { allow_screenshot: 'false', group_key: 'c' });
  const video = await sendsVideo(server, 'mei', training, { group_key: 'd' });
  const { page: amara, host } = await app.newPhone();
  const jonas = await app.newWindow(desktop);
  await Promise.all([enter(amara, 'amara'), enter(jonas, 'jonas')]);
  // Sent once both are in the conversation, so it has to reach open pages and not come with the
  // history.
  await sendsFile(server, 'mei', training);

  // The pager walks past the two protected pictures without fetching them.
  await open(amara, picture);
  // The four are the single picture and the three of the album; the two protected ones are left
  // out of the count.
  await sees(amara, '1 of 4');
  await eventually(() => widthShown(amara)).toBe(960);
  await button(amara, 'Picture 4').tap();
  await sees(amara, '4 of 4');
  await eventually(() => widthShown(amara)).toBe(600);
  await button(amara, 'Save to gallery').tap();
  await sees(amara, 'Saved to your gallery');
  // The arrays must be equally long, so this also proves that one file was saved and no more.
  expect(host.files.saved).toMatchObject([{ kind: 'image', bytes: sample('hut.jpg') }]);
  await close(amara);
  expect([fetchesOf(oneLook), fetchesOf(guarded)]).toEqual([0, 0]);

  await open(amara, guarded);
  await eventually(() => widthShown(amara)).toBe(960);
  // The phone blocks captures while this picture is open. The block has to go when the viewer
  // closes, or the rest of the app would stay hidden too.
  expect(host.screen.isKeptOutOfCaptures).toBe(true);
  await close(amara);
  await eventually(() => host.screen.isKeptOutOfCaptures).toBe(false);

  // One look lasts until it is closed. Then the bubble says that it is spent, and so does a second try.
  await open(amara, oneLook);
  await eventually(() => widthShown(amara)).toBe(960);
  // The width was awaited first, so the viewer is drawn by now and the missing button is no matter
  // of timing.
  expect(await button(amara, 'Save to gallery').count()).toBe(0);
  await close(amara);
  await rowOf(amara, oneLook).getByText('Opened once already').waitFor();
  await open(amara, oneLook);
  // The bubble already says it once, so a single match would prove nothing about the second try.
  // The further one is the answer to that try.
  await eventually(() => amara.getByText('Opened once already').count()).toBeGreaterThan(1);
  expect(fetchesOf(oneLook)).toBe(1);

  await button(rowOf(amara, video), 'What can be done with this').tap();
  await amara.getByRole('menuitem', { name: 'Save' }).tap();
  // Index 1, because the picture saved from the viewer is at 0.
  await eventually(() => host.files.saved[1]).toMatchObject({
    kind: 'video',
    album: 'Corvane',
    bytes: sample('clip.mp4'),
  });
  await eventually(() => rowOf(amara, video).getByTestId('video-badge').innerText()).toBe('0:04');
  await button(amara, /^kit-list/).tap();
  await eventually(() => host.files.opened).toEqual([
    { name: 'kit-list.txt', bytes: sample('kit-list.txt') },
  ]);

  // A browser is told why not, and gets the rest.
  for (const refused of [oneLook, guarded])
    await rowOf(jonas, refused).getByText('Open this on your phone').waitFor();
  await open(jonas, oneLook);
  await sees(jonas, 'Open it in the app');
  // Still the one fetch from Amara's phone: the browser shows its refusal without asking for the
  // original.
  expect(fetchesOf(oneLook)).toBe(1);

  // The album's second picture is third in the viewer, since the single picture comes before the
  // album.
  await button(jonas, /^Open this, 2 of/).click();
  await sees(jonas, '3 of 4');
  await jonas.keyboard.press('ArrowLeft');
  await sees(jonas, '2 of 4');
  await close(jonas);

  await button(rowOf(jonas, video), 'Play this video').click();
  await eventually(() =>
    jonas.locator('video').evaluate((one: HTMLVideoElement) => one.currentTime),
  ).toBeGreaterThan(0);
  await jonas.getByTestId('video-more').click();
  await jonas.getByText('Show in chat').click();
  await jonas.locator('video').waitFor({ state: 'detached' });

  // The wait for the download starts together with the click, so a quick download isn't missed.
  const [download] = await Promise.all([jonas.waitForEvent('download'), button(jonas, /^kit-list/).click()]);
  expect(await readFile(await download.path())).toEqual(sample('kit-list.txt'));
});

it('what arrives reads as what it is, outlasts a gap in the network, and leaves the device with its reader', async () => {
  const { server } = app;
  emptyAllConversations(server);
  // U+202E makes the text after it run from right to left, so "dna" is drawn as "and".
  const turned = writes(server, 'mei', training, '\u202edna');
  // Drawn with the override, this name would end in "lmth.pdf" and an HTML file would pass for a
  // PDF. Without the character it is "rotafdp.html", which is expected below for both the button
  // and the download.
  const rota = new File(['<b>Mei</b>'], 'rota\u202efdp.html', { type: 'text/html' });
  await sendsFile(server, 'mei', training, { file: rota });
  await sendsPicture(server, 'mei', training);
  const page = await app.newWindow(touchPhone);
  let isGap = true;
  // The handler looks at isGap on each request, so clearing the flag ends the gap for the route
  // already in place.
  await page.route(/\/chat\/media\//, (route) => (isGap ? route.abort() : route.continue()));
  await enter(page, 'jonas');
  await sees(page, 'Could not load it');
  isGap = false;
  // Nothing is pressed here: the page has to try again by itself once the network is back.
  await page.getByText('Could not load it').waitFor({ state: 'detached' });

  // Words that run backwards stay clear of their time.
  const [words, time] = await rowOf(page, turned).evaluate((row) => {
    const texts = document.createTreeWalker(row, NodeFilter.SHOW_TEXT);
    const found: DOMRect[] = [];
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      // A range measures the drawn text itself, whereas its element may be wider and hide an
      // overlap.
      const range = document.createRange();
      range.selectNodeContents(text);
      if (/dna|\d:\d/.test(text.textContent ?? '')) found.push(range.getBoundingClientRect());
    }
    return found.map(({ left, right }) => ({ left, right }));
  });
  // If just one of the two texts is found, time is missing and the 0 in its place makes this fail.
  expect(words?.right).toBeLessThan(time?.left ?? 0);

  const [download] = await Promise.all([page.waitForEvent('download'), button(page, /^rotafdp\.html/).tap()]);
  expect(download.suggestedFilename()).toBe('rotafdp.html');
  const filesKept = () =>
    page.evaluate(async () => {
      // Without the create option this rejects when the directory doesn't exist, so the empty list
      // after signing out means that the directory was emptied.
      const top = await (await navigator.storage.getDirectory()).getDirectoryHandle('Corvane');
      const names: string[] = [];
      for await (const name of top.keys()) names.push(name);
      return names;
    });
  expect(await filesKept()).toHaveLength(1);
  await leaveConversation(page);
  await signOut(page);
  await eventually(filesKept).toEqual([]);
});
