// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { ChatMediaStore, type MediaAnswer } from '../../media/fetching/ChatMediaStore.ts';
import { chatMediaFrom } from '../../messages/ChatMedia.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { PictureInABubble } from '../bubbles/media/PictureInABubble.tsx';
import { ImageViewer } from './ImageViewer.tsx';
import { picturesToWalk } from './picturesToWalk.ts';

/**
 * On the prototype, so that it stands in for the reading of whichever store a component gets.
 */
const read = vi.spyOn(ChatMediaStore.prototype, 'read');
let visit: AccountVisit;

beforeEach(() => {
  // The clock is replaced before the visit is made, so that timers started by it would be under
  // the test's control too.
  vi.useFakeTimers();
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:picture');
  // By default an answer never comes: a picture stays on its way until a test says otherwise.
  read.mockReset().mockReturnValue(new Promise(() => {}));
  visit = new AccountVisit({ scopeId: 'harbour-ada', accountId: 'ada', serverId: 'harbour' });
  AccountVisit.current.next(visit);
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * `media` changes single fields of the picture's media, while a `media` inside `given` would
 * replace it whole, being spread last.
 */
const picture = (given: Partial<ChatMessage> = {}, media: object = {}) =>
  aMessage({
    hasImage: true,
    canCapture: true,
    media: chatMediaFrom({ id: 5, url: '/whole', thumb_url: '/small', ...media }),
    ...given,
  });
/**
 * The fake timers replace `Date` as well, so this moment moves closer only as `pass` is called.
 */
const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000);
const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
const shownTime = () => screen.getByRole('timer').textContent;
/**
 * jsdom loads no pictures by itself, so the event that tells of a drawn one is fired by hand.
 */
const load = () => fireEvent.load(screen.getByRole('img', { name: /^Picture from/ }));

function answerLater(): (answer: MediaAnswer) => void {
  let give: (answer: MediaAnswer) => void = () => {};
  // A promise runs its executor at once, so `give` is the real resolver before this function
  // returns.
  read.mockReturnValue(new Promise((resolve) => (give = resolve)));
  return (answer) => give(answer);
}

function view(message: ChatMessage) {
  const onClose = vi.fn();
  render(<ImageViewer message={message} onSave={() => {}} onClose={onClose} />);
  return onClose;
}

it('closes a timed picture once, when it was on screen for its time, however long it took to arrive', async () => {
  const arrives = answerLater();
  const onClose = view(picture({ isTimed: true, photoTtlSeconds: 61 }));
  await pass(90);
  // More than the 61 seconds have passed, yet nothing has closed, because the picture hasn't been
  // drawn. The ring still shows the full time, rounded up to two minutes.
  expect([shownTime(), onClose.mock.calls]).toEqual(['2m', []]);
  arrives({ bytes: new Blob(['a picture']), refusal: null });
  await pass(0);
  load();
  await pass(60.9);
  // Counted from the load, 0.1 of the 61 seconds is left, and it is shown rounded up as 1.
  expect([shownTime(), onClose.mock.calls]).toEqual(['1', []]);
  // Well past the end, so that a second call would show.
  await pass(5);
  expect(onClose).toHaveBeenCalledTimes(1);
});

it('closes a timed picture at the moment that the server names', async () => {
  // The named moment is 4 seconds away and wins over the 60. It needs no load event: the clock
  // runs while the picture is still on its way.
  const onClose = view(picture({ isTimed: true, photoTtlSeconds: 60, photoExpiresAt: inSeconds(4) }));
  expect(shownTime()).toBe('4');
  await pass(3.9);
  expect(onClose).not.toHaveBeenCalled();
  await pass(5);
  expect(onClose).toHaveBeenCalledTimes(1);
});

it('leaves one look without a time open, and closes on a refusal with its reason', async () => {
  const oneLook = picture({ isTimed: true }, { protection: 'view_once' });
  const stays = view(oneLook);
  await pass(600);
  expect(stays).not.toHaveBeenCalled();

  // The first viewer keeps its unanswered request; only requests from now on are refused.
  read.mockResolvedValue({ bytes: null, refusal: 'alreadyOpened' });
  const closes = view(oneLook);
  await pass(0);
  expect(closes.mock.calls).toEqual([['alreadyOpened']]);
});

it('a bubble counts only to a moment that the server names, and fetches once for all polls', async () => {
  const onExpired = vi.fn();
  const bubble = (more: Partial<ChatMessage> = {}) => (
    <PictureInABubble
      message={picture({ isTimed: true, photoTtlSeconds: 30, ...more })}
      onOpen={() => {}}
      onExpired={onExpired}
    />
  );
  const { rerender } = render(bubble());
  await pass(40);
  rerender(bubble());
  // After 40 seconds a time of 30 is still shown in full: without a named moment the bubble
  // displays the time but doesn't count it down.
  expect([shownTime(), onExpired.mock.calls]).toEqual(['30', []]);

  // The same picture now comes with a moment 25 seconds ahead, so after 24 of them 1 is left.
  rerender(bubble({ photoExpiresAt: inSeconds(25) }));
  await pass(24);
  expect([shownTime(), onExpired.mock.calls.length]).toEqual(['1', 0]);
  await pass(10);
  expect(onExpired).toHaveBeenCalledTimes(1);
  // Each draw was given a new message object, as a poll would give it, and still there was one
  // request, for the small size.
  expect(read.mock.calls.map(([, variant]) => variant)).toEqual(['thumb']);
});

it('a picture that a gap in the network has cost is asked for again, ever less often', async () => {
  read.mockImplementation(async () => ({ bytes: null, refusal: 'couldNotLoad' }));
  const onExpired = vi.fn();
  render(<PictureInABubble message={picture({ isTimed: true })} onOpen={() => {}} onExpired={onExpired} />);
  const tries = [];
  for (let answers = 0; answers < 7; answers++) {
    await pass(5);
    // Noted before the flush, so a try that a flush sets off appears in the next round.
    tries.push(read.mock.calls.length);
    await act(() => WaitingToSend.of(visit).flush());
  }
  // The first, third and sixth flush lead to a new try, so the wait grows from one flush to two
  // and then three.
  expect(tries).toEqual([1, 2, 2, 3, 3, 3, 4]);
  expect(onExpired).toHaveBeenCalledTimes(1);

  read.mockResolvedValue({ bytes: new Blob(['a picture']), refusal: null });
  // Together with the flush that ended the loop, five have passed since the last try, enough for a
  // wait of four.
  for (let answers = 0; answers < 4; answers++) await act(() => WaitingToSend.of(visit).flush());
  expect(screen.queryByText('Could not load it')).toBeNull();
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
  // The text is the button's label followed by the words of the case, and there must be no image,
  // not even the preview from elsewhere.
  expect([container.textContent, container.querySelector('img')]).toEqual([
    `Open this picture${words}`,
    null,
  ]);
});

it('walks only through pictures that may be fetched unseen and captured', () => {
  const ordinary = picture();
  // Each of these breaks one rule: no picture, timed, expired, capture forbidden by the message,
  // capture forbidden by its media, and a single look.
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
