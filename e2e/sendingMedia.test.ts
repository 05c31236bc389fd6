/*
 * Sends pictures, videos, files, places and cards as a user would, and checks both what the
 * receiver sees and what the server stored. The first test covers plain arrival, the second cuts,
 * refusals and retries, and the last two a page that ends halfway. Faults are set with
 * server.disturb before the send they are meant for. sent() and uploads() list a conversation's
 * messages in order, so indexes such as nth(5) or slice(3) depend on every earlier send in the
 * same test.
 */
import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { type SampleName, sample, samples } from '../server/chat/media/samples.ts';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { emptyAllConversations, messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { type FileOnDisk, openAttachSheet, pickFromTheGallery, sendFile, sendPictures } from './attaching.ts';
import { noteWhatIsShown, shownInTheBrowser } from './browserNotifications.ts';
import { composer, desktop, openConversation } from './chatting.ts';
import { arriveAt, eventually, press, sees, signIn } from './steps.ts';
import { keepsTheApp, practice } from './support.ts';

const here = practice();
const training = { group: 1 };
const hut = { latitude: 47, longitude: 11.25 };

const onDisk = (name: SampleName): FileOnDisk => ({
  name,
  mimeType: samples[name].mime,
  buffer: sample(name),
});
const report = { name: 'report.pdf', mimeType: 'application/pdf', buffer: randomBytes(300_000) };

const sent = () => messagesOf(here.server, 'amara', training);
const uploads = () => sent().map(uploadOf);
const rows = (page: Page) => page.getByTestId('chat-messages').getByRole('article');
const card = (page: Page) => page.getByTestId('chat-send-on-its-way');
const bubble = (page: Page) => page.getByTestId('chat-uploading-bubble');
const gone = { state: 'detached' } as const;

async function enter(page: Page, handle: string): Promise<void> {
  await arriveAt(page, here.server);
  await signIn(page, handle);
  await openConversation(page, 'Winter training');
}

/** As a camera that is held upright writes it: lying on its side, with a note to turn it. */
async function portrait(): Promise<FileOnDisk> {
  // The pixels lie 2400 by 1800, and orientation 6 asks for a quarter turn, so a viewer should
  // show 1800 by 2400.
  const lying = sharp(sample('ridge.jpg')).resize(2400, 1800).withMetadata({ orientation: 6 });
  return {
    name: 'portrait.jpg',
    mimeType: 'image/jpeg',
    buffer: await lying.jpeg({ quality: 100 }).toBuffer(),
  };
}

function holdTheNextSend(): () => void {
  // The promise runs its function at once, so letItPass is already the real resolver when it is
  // returned.
  let letItPass = () => {};
  here.server.disturb('/chat/send', { after: new Promise<void>((resolve) => (letItPass = resolve)) });
  return letItPass;
}

it('a picture, an album, a video, a file, a place, a live place and a card arrive', async () => {
  emptyAllConversations(here.server);
  const amara = await here.newWindow({
    permissions: ['microphone', 'geolocation'],
    geolocation: hut,
    hasTouch: true,
  });
  const jonas = await here.newWindow(desktop);
  await Promise.all([enter(amara, 'amara'), enter(jonas, 'jonas')]);

  await sendPictures(amara, [await portrait()]);
  const picture = rows(jonas).nth(0).locator('img[src^="blob:"]').last();
  // Until the picture has loaded this is 0 / 0, which is NaN, and the polling goes on. Upright it
  // is 1800 / 2400 = 0.75; lying down it would be 1.33.
  await eventually(() =>
    picture.evaluate((one: HTMLImageElement) => one.naturalWidth / one.naturalHeight),
  ).toBeCloseTo(0.75);
  const { width, height, exif } = await sharp(uploads()[0]?.bytes).metadata();
  // Scaled from 1800 to 1600 wide, the height of 2400 becomes 2133. The turn must be in the pixels
  // now, as the note that asked for it is gone with the other EXIF data.
  expect([width, height, exif]).toEqual([1600, 2133, undefined]);
  await card(amara).waitFor(gone);

  // Beside a video, even one picture can't be made to disappear.
  await pickFromTheGallery(amara, [onDisk('ford.jpg'), onDisk('clip.mp4')]);
  await sees(amara, 'A picture that goes is sent one at a time.');
  expect(await amara.getByTestId('picture-one-look').count()).toBe(0);
  await amara.getByRole('switch', { name: /^Allow saving/ }).click();
  await press(amara, 'Send picture');
  await eventually(() => rows(jonas).nth(1).getByRole('button', { name: 'Open this' }).count()).toBe(2);
  expect(uploads().slice(1)).toMatchObject([
    { kind: 'image', allowSave: false },
    { kind: 'video', width: 480 },
  ]);

  // A video picked alone goes at once: nothing is pressed to confirm it, unlike the pictures
  // before and after.
  await pickFromTheGallery(amara, [onDisk('clip.mp4')]);
  await rows(jonas).nth(2).getByTestId('video-badge').getByText('0:04').waitFor();

  await pickFromTheGallery(amara, [onDisk('hut.jpg')]);
  await press(amara, 'One look');
  await press(amara, 'Send for one look');
  // Index 4 in the store but row 3 on the screen, because ford.jpg and clip.mp4 are two messages
  // that share one row.
  await eventually(() => uploads()[4]?.viewOnce).toBe(true);

  await sendFile(amara, report);
  const [download] = await Promise.all([jonas.waitForEvent('download'), press(jonas, /^report\.pdf/)]);
  expect((await readFile(await download.path())).equals(report.buffer)).toBe(true);
  await bubble(amara).waitFor(gone);

  await openAttachSheet(amara, 'contact');
  await amara.getByRole('dialog').getByRole('button', { name: /^Mei/ }).click();
  await rows(jonas).nth(5).getByText(/^Mei/).waitFor();

  await openAttachSheet(amara, 'location');
  await press(amara, 'Send where I am');
  await rows(jonas).nth(6).getByTestId('place-card').waitFor();
  await openAttachSheet(amara, 'location');
  await press(amara, '15 minutes');
  // A little of the fifteen minutes has passed by the time this is drawn, and full minutes are
  // shown.
  await rows(jonas).nth(7).getByText('14 minutes left').waitFor();
  await sees(amara, 'You are sharing where you are');
  // Nine messages make eight rows, the picture and the video sent together being one.
  expect(await rows(amara).count()).toBe(8);
});

it('stopping, a cut connection, a renewed session and refusals are shown as they are', async () => {
  const { server } = here;
  emptyAllConversations(server);
  const { permissions } = personCalled(server.organisation, 'amara');
  // Changed before signing in, so the app starts without these two rights.
  Object.assign(permissions, { send_location: false, send_live_location: false });
  const page = await here.newWindow();
  await enter(page, 'amara');

  // The first picture of an empty conversation, pasted.
  server.disturb('/chat/send', { drop: true });
  // The bytes cross into the page as plain numbers and become a file there, since a File can't be
  // passed as an argument.
  await composer(page).evaluate(
    (field, bytes) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([new Uint8Array(bytes)], 'image.jpg', { type: 'image/jpeg' }));
      // The event has to bubble to reach a listener that sits above the field.
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
    },
    [...sample('hut.jpg')],
  );
  // They see it before it goes. What they write on is its caption, and no space of it opens the microphone.
  await page.getByLabel('Caption').and(page.locator(':focus')).waitFor();
  await press(page, 'Send 1');
  await press(page, 'Send picture');
  // It goes again as soon as there is a line, and arrives once.
  await rows(page).waitFor();
  await card(page).waitFor(gone);
  // The first try was dropped and the second went through, yet there must be one message and not
  // two.
  expect(sent()).toHaveLength(1);

  const letItPass = holdTheNextSend();
  // Of the three pictures one is held and one refused, and the third passes, hence "1 of 3". The
  // refusal shows while the held one still waits, so the sends don't queue behind each other.
  server.disturb('/chat/send', { code: 'customer_chat_attachment_branch_full' });
  await sendPictures(page, [onDisk('ridge.jpg'), onDisk('ford.jpg'), onDisk('hut.jpg')]);
  await sees(page, 'Your branch has used all its storage.');
  await card(page).getByText('1 of 3').waitFor();
  letItPass();
  await page.getByTestId('send-forget').click();
  await card(page).waitFor(gone);
  // The pasted picture and two of these three; the refused one was given up.
  expect(sent()).toHaveLength(3);

  holdTheNextSend();
  await sendFile(page, report);
  // The file has 300,000 bytes, and 300,000 / 1024 is 292.97, shown as 293. The send is held, so
  // the bubble stays long enough to be read and stopped.
  await bubble(page)
    .getByText(/ of 293 KB$/)
    .waitFor();
  // Waits for the request itself to fail. A bubble that merely vanished could leave the upload
  // running.
  await Promise.all([
    page.waitForEvent('requestfailed', (one) => one.url().endsWith('/chat/send')),
    page.getByRole('button', { name: 'Stop the upload' }).click(),
  ]);
  await bubble(page).waitFor(gone);

  await sendFile(page, { ...report, name: 'setup.exe' });
  await bubble(page).getByText('This file type is not supported.').waitFor();
  // Another try would meet the same refusal, so there is nothing to press but Remove.
  expect(await page.getByTestId('chat-upload-retry').count()).toBe(0);
  await press(page, 'Remove');

  server.disturb('/chat/send', { drop: true });
  await sendFile(page, report);
  // Unlike the pasted picture, a file that was cut off waits for someone to press retry.
  await bubble(page).getByText('No answer came.').waitFor();
  server.organisation.chat.storage.serverMb = 0;
  await page.getByTestId('chat-upload-retry').click();
  await bubble(page).getByText('The server does not have enough storage for this upload.').waitFor();
  server.organisation.chat.storage.serverMb = 100;
  // Ends every session on the server. The next retry must renew it and still deliver the file,
  // with the single refresh counted below.
  for (const session of server.organisation.sessions) session.expiresAt = new Date();
  await page.getByTestId('chat-upload-retry').click();
  await bubble(page).waitFor(gone);
  // Skips the three pictures. Exactly one file may follow: the stopped, refused and cut-off tries
  // must have left nothing behind.
  expect(
    uploads()
      .slice(3)
      .map((one) => one?.bytes.equals(report.buffer)),
  ).toEqual([true]);
  expect(server.requestsTo('/session/refresh')).toHaveLength(1);

  await openAttachSheet(page, 'location');
  await sees(page, 'Sending where you are is turned off for your account.');
  // The sheet was asked for the location but stands at the gallery, as that right is missing.
  expect(await page.getByTestId('attach-gallery').getAttribute('aria-pressed')).toBe('true');
  await page.getByTestId('attach-contact').click();
  // A right that goes while the sheet is open.
  permissions.send_contact = false;
  await page.getByRole('dialog').getByRole('button', { name: /^Mei/ }).click();
  await page
    .getByTestId('chat-composer-error')
    .getByText("Sending a colleague's card is turned off")
    .waitFor();
});

it('the notice of a file that was on its way is gone after a reload', async () => {
  const page = await here.newWindow({ ...keepsTheApp, permissions: ['microphone', 'notifications'] });
  const shown = await noteWhatIsShown(page);
  await enter(page, 'amara');
  // This send isn't let go, so the notice is still up when the page reloads.
  holdTheNextSend();
  await sendFile(page, report);
  await eventually(() => shown).toContain('Sending report.pdf');
  await page.reload();
  await eventually(() => shownInTheBrowser(page)).toEqual([]);
});

it('photos behind which the phone ends the page arrive where they were taken for', async () => {
  const { server } = here;
  emptyAllConversations(server);
  writes(server, 'mei', { to: 'amara' }, 'Show me');
  // Messages without an upload, such as "Show me", yield an empty list and drop out, which leaves
  // the pictures' widths.
  const widthsIn = (where: typeof training | { to: string }) =>
    messagesOf(server, 'amara', where).flatMap((one) => uploadOf(one)?.width ?? []);
  const { page, host } = await here.newPhone();
  const calls = (method: string) => host.told('corvane/camera', method).length;

  /** The phone ends the page behind the camera, and the next one asks for the photo before it is taken. */
  async function take(photo: SampleName, chat: string): Promise<void> {
    let leaveTheCamera = () => {};
    const cameraCloses = new Promise<void>((resolve) => (leaveTheCamera = resolve));
    Object.assign(host.photoLibrary, { cameraSees: photo, cameraCloses });
    // Counted before the camera opens, so that calls from an earlier round can't satisfy the waits
    // below.
    const [taken, asked] = [calls('takePhoto'), calls('takeKept')];
    await openConversation(page, chat);
    await openAttachSheet(page, 'gallery');
    await page.getByTestId('gallery-camera').click();
    await eventually(() => calls('takePhoto')).toBeGreaterThan(taken);
    // Loads a new page while the camera is still open; the page that asked for the photo is gone.
    await page.goto(server.origin);
    await eventually(() => calls('takeKept')).toBeGreaterThan(asked);
    // The camera closes after the new page has asked, so the photo has to come as a late answer to
    // that call.
    leaveTheCamera();
  }

  await arriveAt(page, server);
  await signIn(page, 'amara');
  // The phone is late with the first, and they take the next.
  const inTime = host.change('corvane/camera', 'takeKept', () => new Promise(() => {}));
  await take('hut.jpg', 'Winter training');
  // From here the phone answers again. The first photo hasn't been handed over yet, so the next
  // round must bring both.
  inTime();
  await take('ford.jpg', 'Mei Chen');
  // hut.jpg is 600 wide and ford.jpg 960, so the widths show that each photo is in its own chat,
  // and there once.
  await eventually(() => [widthsIn(training), widthsIn({ to: 'mei' })]).toEqual([[600], [960]]);
});
