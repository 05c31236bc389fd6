import type { Page } from 'playwright-core';
import { press } from './steps.ts';

/** What people do in the attach sheet of a browser. */

export interface FileOnDisk {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

export async function openAttachSheet(
  page: Page,
  choice: 'gallery' | 'file' | 'location' | 'contact',
): Promise<void> {
  // The sheets of the last send may still be closing, two at once.
  await page.getByRole('dialog').first().waitFor({ state: 'detached' });
  await page.getByTestId('chat-composer-attach').click();
  await page.getByTestId(`attach-${choice}`).click();
}

export async function chooseFromDisk(
  page: Page,
  opens: () => Promise<void>,
  files: FileOnDisk[] | string[],
): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), opens()]);
  await chooser.setFiles(files);
}

/** Up to the sheet that asks how pictures are to be sent. */
export async function pickFromTheGallery(page: Page, files: FileOnDisk[] | string[]): Promise<void> {
  await openAttachSheet(page, 'gallery');
  await chooseFromDisk(page, () => page.getByTestId('attach-gallery-browse').click(), files);
  await page.getByRole('button', { name: `Send ${files.length}`, exact: true }).click();
}

export async function sendPictures(page: Page, files: FileOnDisk[] | string[]): Promise<void> {
  await pickFromTheGallery(page, files);
  await press(page, /^Send (\d+ )?pictures?$/);
}

export async function sendFile(page: Page, file: FileOnDisk): Promise<void> {
  await openAttachSheet(page, 'file');
  await chooseFromDisk(page, () => page.getByTestId('attach-files-browse').click(), [file]);
}
