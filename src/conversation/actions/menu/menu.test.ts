/*
 * Checks the two pure parts of a message's menu: which actions it offers, and where it stands.
 * Both are tables of cases, and neither needs a page or a thread.
 */
import { expect, it } from 'vitest';
import { readChatAttachment } from '../../../messages/ChatAttachment.ts';
import { chatMediaFrom } from '../../../messages/ChatMedia.ts';
import { aMessage } from '../../../messages/ChatMessage.fixture.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { offeredActions } from './offeredActions.ts';
import { placeAgainstTheMessage } from './placeAgainstTheMessage.ts';

/**
 * Editing and info are switched on over the fixture's rights, so that a row missing below is
 * missing because of the message's content.
 */
const rights = { ...aMessage().rights, edit: true, info: true };
/**
 * The kind is given to both the attachment and the media.
 */
const carrying = (kind: string) => ({
  attachment: readChatAttachment({ kind }),
  media: chatMediaFrom({ kind }),
});

it.each<[string, Partial<ChatMessage>, string]>([
  ['a pinned text', { pinned: true }, 'reply copy forward unpin edit share info delete'],
  ['an echo', { id: -1 }, 'copy share'],
  ['a spent photo', { isTimed: true }, 'reply copy forward info delete'],
  [
    'a picture that must stay in the app',
    { hasImage: true, media: chatMediaFrom({ allow_save: false }) },
    'reply copy forward pin info delete',
  ],
  [
    'a bare picture',
    { hasImage: true, body: '', media: chatMediaFrom({}) },
    'reply forward pin save share info delete',
  ],
  ['a video', carrying('video'), 'reply copy forward pin save share info delete'],
  ['a file', carrying('file'), 'reply copy forward pin share info delete'],
  [
    'a place whose kind is not named',
    { body: 'CORVANE-LOCATION 60.39 5.32' },
    'reply copy forward pin share info delete',
  ],
  ['a card without words', { kind: 'contact', body: ' ' }, 'reply forward pin info delete'],
])('offers what fits %s', (_what, message, offered) => {
  // Joined into one text, so the order is checked along with the choice. The options are left out,
  // so showing in the conversation and reading aloud are off throughout.
  expect(offeredActions(aMessage({ rights, ...message })).join(' ')).toBe(offered);
});

it.each([
  ['under a bubble', { left: 40, right: 200, top: 50, bottom: 90 }, false, { left: 40, top: 98 }],
  ['above a low one of mine', { left: 200, right: 370, top: 500, bottom: 540 }, true, { left: 70, top: 192 }],
  [
    'over one that fills the window',
    { left: 0, right: 100, top: 20, bottom: 580 },
    true,
    { left: 10, top: 290 },
  ],
  [
    'in the window for one that is half out of it',
    { left: 200, right: 300, top: -90, bottom: -20 },
    false,
    { left: 80, top: 10 },
  ],
])('stands %s', (_where, bubble, mine, place) => {
  // The lowest top is 590 - 300 = 290, the furthest left 380 - 300 = 80. The first case stands at
  // 90 + 8 = 98. In the second 548 is too low, so it goes to 500 - 8 - 300 = 192. The third fits
  // on neither side and takes 290; the last is pulled in from -12 to 10 and from 200 to 80.
  const room = { left: 10, right: 380, top: 10, bottom: 590 };
  expect(placeAgainstTheMessage({ width: 300, height: 300 }, bubble, room, mine)).toEqual(place);
});
