/*
 * Follows shared things through one group conversation: sent from the simulated phone, stored on
 * the server and found again on the information page. It is a single long test, in which the
 * server is filled first and what Amara sends is then read by its place after that filling. Later
 * steps use what earlier ones left, such as the picture counts and the opened file.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { sample } from '../server/chat/media/samples.ts';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { sendsAlbum, sendsFile, sendsVideo, sendsVoiceNote } from '../server/chat/media/verbs.fixture.ts';
import { emptyAllConversations, fillConversation, messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { openAttachSheet } from './attaching.ts';
import { message, openConversation } from './chatting.ts';
import { arriveAt, eventually, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const app = practice();
const training = { group: 1 };

const information = (page: Page) => page.getByTestId('chat-information');
/**
 * The headings carry their count, so a name such as "Files 1" checks the number while it opens the
 * tab.
 */
const openHeading = (page: Page, name: string) => information(page).getByRole('tab', { name }).click();

it('what is picked on the phone is sent, and everything shared is found on the information page', async () => {
  const { server } = app;
  // Places and counts below are exact, so nothing may be left in the conversations beforehand.
  emptyAllConversations(server);
  writes(server, 'mei', training, 'The route: https://example.org/route');
  await sendsFile(server, 'mei', training);
  await sendsVoiceNote(server, 'mei', training);
  await sendsVideo(server, 'mei', training);
  await sendsAlbum(server, 'mei', training);
  fillConversation(server, 'mei', training, 120);
  // Leaves out the 127 messages written above: 120 of filling, and 7 for the link, the file, the
  // voice note, the video and the album.
  const sent = () => messagesOf(server, 'amara', training).slice(127);
  const { page, host } = await app.newPhone();
  // With limited access the phone shows the app a selection of photos. "Choose more" then adds
  // this one to it.
  Object.assign(host.photoLibrary, { access: 'limited', choosesMore: ['ford.jpg'] });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Winter training');

  await openAttachSheet(page, 'gallery');
  await press(page, 'Choose more');
  await press(page, 'Photo 5');
  await press(page, 'Photo 4');
  // The spaces around the caption are dropped on sending, and it goes with one of the two
  // pictures. The other has an empty text.
  await page.getByPlaceholder('Add a caption').fill(' From the hut ');
  await press(page, 'Send 2');
  await press(page, 'Send 2 pictures');
  await eventually(() => sent().length).toBe(2);
  // They go at the same time, and either may be there first.
  expect(new Map(sent().map((one) => [uploadOf(one)?.width, one.body]))).toEqual(
    new Map([
      [960, 'From the hut'],
      [600, ''],
    ]),
  );

  await openAttachSheet(page, 'gallery');
  await press(page, 'Camera');
  // The third message she sent, after the two pictures from the gallery, hence place 2.
  await eventually(() => sent().map(uploadOf)[2]).toMatchObject({ kind: 'image', width: 600 });

  await press(page, 'What this conversation is');
  await sees(page, 'Runs this chat');
  // Three of the six are those that she has just sent.
  await openHeading(page, 'Pictures 6');
  await information(page).getByRole('button', { name: 'Open this' }).last().click();
  await page.getByTestId('picture-viewer').getByRole('button', { name: 'Close' }).click();
  await openHeading(page, 'Files 1');
  await information(page).getByText('kit-list.txt').click();
  await eventually(() => host.files.opened.length).toBe(1);
  await openHeading(page, 'Voice 1');
  await information(page).getByRole('img', { name: 'Play' }).click();
  await information(page).getByRole('img', { name: 'Pause' }).waitFor();

  // The link is older than what the conversation has loaded.
  await openHeading(page, 'Links 1');
  await information(page).getByText('https://example.org/route').click({ button: 'right' });
  await page.getByRole('menuitem', { name: /^Show in/ }).click();
  // The information page has to give way to the conversation, which must then fetch the older part
  // that holds the link.
  await information(page).waitFor({ state: 'detached' });
  await message(page, 'The route').waitFor();

  // The file that was opened can be sent on.
  await openAttachSheet(page, 'file');
  await page.getByTestId('attach-files-list').getByText('kit-list.txt', { exact: true }).click();
  // Her fourth message. The bytes are compared with the sample, so the file has gone from Mei to
  // the phone and back without a change.
  await eventually(() => sent().map(uploadOf)[3]).toMatchObject({
    name: 'kit-list.txt',
    bytes: sample('kit-list.txt'),
  });
});
