/*
 * Goes through what people can change about themselves: picture, name, words, privacy and
 * password. Changes are made in the window and then checked where they should arrive, on the
 * server's own records, on the account card and in a colleague's window. The upload is drawn in
 * the browser by redAndBlue, and lookOf later reads size and colours back from whatever image is
 * shown, so a wrong turn or crop becomes visible as a wrong colour.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { personCalled } from '../server/organisation/people.ts';
import { openConversation } from './chatting.ts';
import { arriveAt, eventually, fill, isIn, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

async function windowOf(login: string, name: string): Promise<Page> {
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, login);
  await isIn(page, name);
  return page;
}

/** Twice as wide as high: red on the left, blue on the right. */
async function redAndBlue(page: Page): Promise<Buffer> {
  const address = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 800, height: 400 });
    const pen = canvas.getContext('2d');
    // entries() gives 0 for red and 1 for blue, so red fills x from 0 to 400 and blue from 400 to
    // 800.
    for (const [at, colour] of ['red', 'blue'].entries()) {
      if (pen) pen.fillStyle = colour;
      pen?.fillRect(at * 400, 0, 400, 400);
    }
    return canvas.toDataURL();
  });
  // A data URL has its Base64 after the first comma; what stands before it is the type.
  return Buffer.from(address.split(',')[1] ?? '', 'base64');
}

/** The picture's width, and the colours near its top and its foot. */
function lookOf(picture: HTMLImageElement) {
  // This function is sent into the window by evaluate, so it can use nothing from outside its own
  // body. Scaled to 10 by 10, each row stands for a tenth of the height: row 6 is the part from 60
  // to 70 percent, row 9 the last tenth.
  const pen = new OffscreenCanvas(10, 10).getContext('2d');
  pen?.drawImage(picture, 0, 0, 10, 10);
  // data[0] is the red part of the pixel, near 255 for red and near 0 for blue. The threshold in
  // the middle leaves room for the blur of scaling and JPEG.
  const colourAt = (y: number) => ((pen?.getImageData(5, y, 1, 1).data[0] ?? 0) > 128 ? 'red' : 'blue');
  return [picture.naturalWidth, colourAt(6), colourAt(9)];
}

it('shows a colleague a new name, new words and a cropped picture', async () => {
  const amara = personCalled(here.server.organisation, 'amara');
  const [page, colleague] = await Promise.all([
    windowOf('amara', 'Amara Okafor'),
    windowOf('jonas', 'Jonas Lindqvist'),
  ]);
  await openTab(page, 'Me');
  await press(page, 'Change picture');
  // The disturbance is used up by one request: the first press on Dusk fails with a message, and
  // the same press afterwards is saved.
  here.server.disturb('/profile/avatar/preset', { code: 'request_malformed' });
  await press(page, 'Dusk');
  await sees(page, 'That could not be saved.');
  await press(page, 'Dusk');
  await eventually(() => amara.profile.preset).toBe('dusk');

  await press(page, 'Edit profile');
  // The angle brackets are there on purpose: the name is expected back as Amara Berg, without
  // them.
  await fill(page, { 'Your name': 'Amara <Berg>', 'A few words about you': 'Gate two, night shift.' });
  const sheet = page.getByRole('dialog', { name: 'Edit profile' });
  await sheet.getByRole('button', { name: 'Change picture' }).click();
  // Waiting and pressing start together, as the file chooser may open before a wait begun after
  // the press would be listening.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Upload your own')]);
  await chooser.setFiles({ name: 'me.png', mimeType: 'image/png', buffer: await redAndBlue(page) });
  // Turned, the red half is on top; dragged down, it fills three quarters.
  await press(page, 'Turn right');
  const frame = page.getByRole('dialog').locator('canvas');
  // Turned, the picture is 400 wide and 800 high, so the square shows half of its height with the
  // colours meeting in the middle. The drag of 75 pixels moves that border down to three quarters.
  // Without it row 6 in lookOf would be blue, and with it only row 9 is.
  await frame.dragTo(frame, { sourcePosition: { x: 150, y: 100 }, targetPosition: { x: 150, y: 175 } });
  await page.getByTestId('crop-save').click();
  await sees(page, 'Your picture was changed.');
  // A PNG went in, but what is stored has to begin with the three bytes of a JPEG.
  expect(amara.profile.photographs.at(-1)?.jpeg.toString('hex', 0, 3)).toBe('ffd8ff');
  await page.getByTestId('about-save').click();
  const card = page.getByRole('region', { name: 'Your account' });
  await card.getByRole('heading', { name: 'Amara Berg' }).waitFor();
  await card.getByText('Gate two, night shift.').waitFor();
  await eventually(() => card.locator('img').evaluate(lookOf)).toEqual([512, 'red', 'blue']);

  await openConversation(colleague, 'Amara Berg');
  await press(colleague, 'View profile');
  await sees(colleague, 'Gate two, night shift.');
  const seen = colleague.getByRole('button', { name: 'Amara Berg, picture' }).locator('img');
  await eventually(() => seen.evaluate(lookOf)).toEqual([512, 'red', 'blue']);

  await press(page, 'Change picture');
  await press(page, 'Showing');
  await press(page, 'Delete');
  await page
    .getByRole('dialog', { name: 'Delete this picture?' })
    .getByText('Delete', { exact: true })
    .click();
  await page.getByText('Your pictures').waitFor({ state: 'detached' });
  await press(page, 'Close');
  // The uploaded picture was 512 wide, so any other width shows that it is no longer the one in
  // use.
  await eventually(() => card.locator('img').evaluate(lookOf)).not.toContain(512);
});

it('sees to privacy and the password, and shows which right has just changed', async () => {
  const { organisation } = here.server;
  const mei = personCalled(organisation, 'mei');
  // The block is written straight into the server's data before signing in, so the window has
  // somebody to unblock.
  organisation.chat.blocked[mei.id] = [personCalled(organisation, 'jonas').id];
  const page = await windowOf('mei', 'Mei Chen');
  // Infinity keeps the list failing however often it is asked for, until comeBack() ends the
  // disturbance. The error is therefore certain to be seen before Try again.
  const comeBack = here.server.disturb('/chat/blocked', { code: 'service_unavailable', times: Infinity });
  await openTab(page, 'Me');
  await press(page, 'Settings');
  await press(page, /^Privacy & Security/);
  await sees(page, "Couldn't load the people you have blocked.");
  comeBack();
  await press(page, 'Try again');
  await press(page, 'Unblock Jonas Lindqvist');
  await sees(page, 'No blocked users');
  expect(organisation.chat.blocked[mei.id]).toEqual([]);

  await press(page, /^Picture privacy/);
  await press(page, /^Nobody/);
  // The button's name holds the setting and its value. The \W+ allows for whatever punctuation or
  // space stands between the two.
  await page.getByRole('button', { name: /^Picture privacy\W+Nobody/ }).waitFor();
  expect(mei.avatarPrivacy).toBe('none');

  await press(page, /^Change your password/);
  await fill(page, {
    'The password you use now': 'clearskies',
    'New password': 'seven quiet glaciers',
    'The new password again': 'seven quiet glaciers',
  });
  await press(page, 'Save password');
  await sees(page, 'Password changed.');
  await page.getByRole('button', { name: /^Picture privacy\W+Nobody/ }).waitFor();

  // The right is taken away on the server while the window is open, so the window has to learn of
  // it without signing in again.
  mei.permissions.whisper = false;
  await press(page, 'See what changed');
  await sees(page, 'Just changed');
  // Rows that end in On or Off are the rights. The first of them has to be Whispering, which shows
  // that the right just changed stands ahead of the others.
  const first = page
    .getByRole('listitem')
    .filter({ hasText: /(On|Off)$/ })
    .first();
  expect(await first.textContent()).toMatch(/^Whispering.*Off$/);
});
