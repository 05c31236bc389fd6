// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { AttachmentOpener } from '../../media/fetching/AttachmentOpener.ts';
import { ChatMediaStore } from '../../media/fetching/ChatMediaStore.ts';
import { readChatAttachment } from '../../messages/ChatAttachment.ts';
import { chatMediaFrom } from '../../messages/ChatMedia.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { PackedIntoRows } from '../../messages/PackedIntoRows.ts';
import { openPages } from '../../ui/pages/openPages.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { answered, threadsInTest } from '../thread/threadsInTest.fixture.ts';
import { ChatVideoPlayer } from '../viewers/video/ChatVideoPlayer.tsx';
import { openChatInformation } from './openChatInformation.tsx';

// Open pages are kept outside the rendered tree, so cleanup alone would leave them to the next
// test, which takes the first open page for its own.
afterEach(() => {
  cleanup();
  Pages.closeAll();
});

/** The page of a private conversation, on the heading that lists this one message. */
async function listing(heading: string, message: ChatMessage) {
  const { open, visit } = await threadsInTest();
  AccountVisit.current.next(visit);
  // Nothing has a width without a browser.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
  // Without a layout there is no width to fill, so the packing is replaced by one row with one
  // tile, which leads to the message at index 0.
  vi.spyOn(PackedIntoRows, 'pack').mockReturnValue([[{ index: 0, width: 90, height: 90 }]]);
  // The read never settles, so no picture ever arrives; the spy still records whether one was
  // asked for.
  const read = vi.spyOn(ChatMediaStore.prototype, 'read').mockReturnValue(new Promise(() => {}));
  const shared = vi.spyOn(CustomerChatService.prototype, 'sharedMedia');
  // Only the heading under test gets the message, matched by its lower-case name: 'Videos' answers
  // for the kind 'videos'.
  shared.mockImplementation(async (_, kind) => ({
    kind: 'ok',
    value: kind === heading.toLowerCase() ? [message] : [],
  }));
  const thread = open({ conversation: { scope: 'private', peer: 7 } });
  // Not awaited, because it goes on until the page is closed.
  void openChatInformation(thread, { title: 'Ada', badge: null }, true);
  const [page] = openPages.value;
  render(page?.kind === 'pushed' && page.content);
  // The page opens on the pictures; another heading is requested only when its tab is pressed.
  await press(screen.getByRole('tab', { name: heading }));
  return { thread, shared, read };
}

async function press(element: HTMLElement) {
  fireEvent.click(element);
  // Waiting inside act lets the state that the answers set be drawn before the next check.
  await act(answered);
}

it('fetches no video for a missing still, and gets out of the way of "Show in chat"', async () => {
  const media = chatMediaFrom({ id: 5, kind: 'video', url: '/whole' });
  const { thread, read } = await listing(
    'Videos',
    aMessage({ id: 3, media, attachment: readChatAttachment({ kind: 'video' }) }),
  );
  // Drawing the tile alone must not read any media, although this video has no still.
  expect(read).not.toHaveBeenCalled();

  const player = vi.spyOn(ChatVideoPlayer, 'open');
  const shows = vi.spyOn(thread.scrolling, 'showQuoted').mockResolvedValue();
  await press(screen.getByTitle('Open this'));
  // The information page and, on top of it, the player.
  expect(openPages.value).toHaveLength(2);
  // The player gets its actions from outside, and the last of them is taken here as if it had been
  // pressed in the player.
  await act(async () => player.mock.lastCall?.[0].actions?.at(-1)?.action());
  // Both pages are gone, and the conversation was asked once to show message 3.
  expect([openPages.value, shows.mock.calls]).toEqual([[], [[3]]]);
});

it('opens a timed picture a second time with the time that is left', async () => {
  const timed = aMessage({
    hasImage: true,
    isTimed: true,
    photoTtlSeconds: 30,
    media: chatMediaFrom({ id: 5 }),
  });
  const { shared } = await listing('Pictures', timed);
  await press(screen.getByTitle('Open this'));
  // The answer to the repeated load: the same picture, now with 4 of its 30 seconds left.
  shared.mockResolvedValue({
    kind: 'ok',
    value: [{ ...timed, photoExpiresAt: new Date(Date.now() + 4000) }],
  });
  // Leaving the viewer lets the page's open action go on, and that loads the pictures again.
  Pages.back();
  await act(answered);

  await press(screen.getByTitle('Open this'));
  const viewer = openPages.value.at(-1);
  render(viewer?.kind === 'pushed' && viewer.content);
  // The 4 proves that the second look used the newly loaded message and not the one listed at
  // first.
  expect(screen.getByRole('timer').textContent).toBe('4');
});

it('says that there is nothing where no listed picture can be drawn', async () => {
  // A picture without a media record is dropped before the list is checked for being empty, so one
  // listed message still ends in the note.
  await listing('Pictures', aMessage());
  expect(screen.queryByText('No pictures in this conversation yet')).not.toBeNull();
});

it('opens a listed file that has only a media record', async () => {
  await listing('Files', aMessage({ id: 3, media: chatMediaFrom({ kind: 'file', name: 'rota.pdf' }) }));
  const opens = vi.spyOn(AttachmentOpener.prototype, 'open').mockResolvedValue(true);
  await press(screen.getByText('rota.pdf'));
  // The name comes from the media record, while the id and the end of the path come from the
  // message.
  expect(opens.mock.calls).toEqual([['rota.pdf', 3, '/chat/attachment/3']]);
});
