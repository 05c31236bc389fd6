// @vitest-environment jsdom
import { Dialog } from '@base-ui/react/dialog';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { ImageCompressor } from '../../media/preparing/ImageCompressor.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { answered, threadsInTest } from '../thread/threadsInTest.fixture.ts';

// The stubbed `matchMedia` is global and would otherwise reach into the next test.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/** Somebody changes a message meanwhile. */
async function paste({ hasAMouse }: { hasAMouse: boolean }, rights: Record<string, boolean> = {}) {
  // Each media query gets the same answer, so this one flag decides between desk and phone.
  vi.stubGlobal('matchMedia', () => ({ matches: hasAMouse }));
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:');
  // Gives the file back unchanged, so that the tests can compare what was sent with what was
  // pasted.
  vi.spyOn(ImageCompressor, 'compressFile').mockImplementation(async (picture) => picture);
  const images = vi.spyOn(CustomerChatService.prototype, 'sendImage').mockResolvedValue({ ok: true });
  const { writing, attaching } = (await threadsInTest()).open();
  // With these three rights off, `pickPhotoSendOptions` answers `unprotected` at once, and no
  // second sheet stands between the paste and the sending.
  const nothingIsAsked = { send_timed_image: false, send_view_once: false, send_no_save: false };
  void AppPermissions.store(prefs(), { ...nothingIsAsked, ...rights });
  await answered();
  // The paste comes while a message is being edited, so each test also covers that state.
  writing.startEdit(aMessage({ id: 5, mine: true, body: 'Hut' }));
  const file = new File(['x'], 'image.png', { type: 'image/png' });
  // Not awaited: at a desk it waits for the person, who has not answered yet. `answered()` only
  // lets the work go on until then.
  void attaching.sendPasted([file]);
  await answered();
  // `sent` reads the calls when it is asked, so a test can look before and after a click.
  return { file, sent: () => images.mock.calls.map(([, { picture }]) => picture), writing };
}

// Nothing may have gone before the click. The dialog is drawn by hand from the last entry of
// `openModals`, as nothing else renders it here.
it('shows a picture that was pasted at a desk before it goes', async () => {
  const { file, sent } = await paste({ hasAMouse: true });
  expect(sent()).toEqual([]);
  render(<Dialog.Root open>{openModals.value.at(-1)?.content}</Dialog.Root>);
  fireEvent.click(screen.getByRole('button', { name: 'Send 1' }));
  await act(answered);
  expect(sent()).toEqual([file]);
});

// The phone case opens no dialog and has sent the file already. The desk case takes away
// `send_image`: then no dialog opens either, and the reason stands in the `writing` state.
it("sends at once what a phone's keyboard inserts, and at a desk says why no picture may go", async () => {
  const { file, sent } = await paste({ hasAMouse: false });
  expect([openModals.value, sent()]).toEqual([[], [file]]);
  const { writing } = await paste({ hasAMouse: true }, { send_image: false });
  expect(openModals.value).toEqual([]);
  expect(writing.state.value.error).toBe('Sending pictures is turned off for your account.');
});
