// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ChatMediaStore } from '../../media/fetching/ChatMediaStore.ts';
import { chatMediaFrom } from '../../messages/ChatMedia.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { PictureInABubble } from '../bubbles/media/PictureInABubble.tsx';
import { ImageViewer } from './ImageViewer.tsx';
import { picturesToWalk } from './picturesToWalk.ts';

const read = vi.spyOn(ChatMediaStore.prototype, 'read');

beforeEach(() => {
  vi.useFakeTimers();
  read.mockReset().mockReturnValue(new Promise(() => {}));
  AccountVisit.current.next(
    new AccountVisit({ scopeId: 'harbour-ada', accountId: 'ada', serverId: 'harbour' }),
  );
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const picture = (given: Partial<ChatMessage> = {}, media: object = {}) =>
  aMessage({
    hasImage: true,
    canCapture: true,
    media: chatMediaFrom({ id: 5, url: '/whole', thumb_url: '/small', ...media }),
    ...given,
  });
const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000);
const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
const shownTime = () => screen.getByRole('timer').textContent;

function view(message: ChatMessage) {
  const onClose = vi.fn();
  render(<ImageViewer message={message} onSave={() => {}} onClose={onClose} />);
  return onClose;
}

it.each<[string, () => Partial<ChatMessage>, string, number]>([
  ['its time to live', () => ({ photoTtlSeconds: 61 }), '2m', 61],
  ['the moment that the server names', () => ({ photoTtlSeconds: 60, photoExpiresAt: inSeconds(4) }), '4', 4],
])('closes a timed picture once, after %s', async (_what, timing, first, seconds) => {
  const onClose = view(picture({ isTimed: true, ...timing() }));
  expect(shownTime()).toBe(first);
  await pass(seconds - 0.1);
  expect(onClose).not.toHaveBeenCalled();
  await pass(5);
  expect(onClose).toHaveBeenCalledTimes(1);
});

it('leaves one look without a time open, and closes on a refusal with its reason', async () => {
  const oneLook = picture({ isTimed: true }, { protection: 'view_once' });
  const stays = view(oneLook);
  await pass(600);
  expect(stays).not.toHaveBeenCalled();

  read.mockResolvedValue({ bytes: null, refusal: 'alreadyOpened' });
  const closes = view(oneLook);
  await pass(0);
  expect(closes.mock.calls).toEqual([['alreadyOpened']]);
});

it('a bubble neither fetches nor counts anew when a poll brings its message again', async () => {
  const onExpired = vi.fn();
  const bubble = (more: Partial<ChatMessage> = {}) => (
    <PictureInABubble
      message={picture({ isTimed: true, photoTtlSeconds: 30, ...more })}
      onOpen={() => {}}
      onExpired={onExpired}
    />
  );
  const { rerender } = render(bubble());
  await pass(10);
  rerender(bubble());
  expect(shownTime()).toBe('20');

  rerender(bubble({ photoExpiresAt: inSeconds(25) }));
  await pass(24);
  expect([shownTime(), onExpired.mock.calls.length]).toEqual(['1', 0]);
  await pass(10);
  expect(onExpired).toHaveBeenCalledTimes(1);
  expect(read.mock.calls.map(([, variant]) => variant)).toEqual(['thumb']);
});

it.each([
  ['a picture that is refused already', { refused: 'customer_chat_media_expired' }, 'This has gone'],
  ['one look that has no small size', { protection: 'view_once', thumb_url: undefined }, ''],
  [
    'a preview from elsewhere',
    { protection: 'view_once', thumb_url: undefined, preview: 'https://example.org/a,b' },
    '',
  ],
])('a bubble fetches nothing for %s', (_what, media, words) => {
  const { container } = render(
    <PictureInABubble message={picture({}, media)} onOpen={() => {}} onExpired={() => {}} />,
  );
  expect(read).not.toHaveBeenCalled();
  expect([container.textContent, container.querySelector('img')]).toEqual([
    `Open this picture${words}`,
    null,
  ]);
});

it('walks only through pictures that may be fetched unseen and captured', () => {
  const ordinary = picture();
  const others = [
    aMessage(),
    picture({ isTimed: true }),
    picture({ photoExpired: true }),
    picture({ canCapture: false }),
    picture({}, { allow_capture: false }),
    picture({}, { protection: 'view_once' }),
  ];
  expect(picturesToWalk([...others, ordinary])).toEqual([ordinary]);
});
