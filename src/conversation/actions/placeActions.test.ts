/*
 * Checks two things about live places: an opened page follows the sender until it closes, and a
 * failed stop leaves a card that goes only when it should. Both run against a thread in test whose
 * polls and timers are moved by hand, so each step must be let through before its result is looked
 * at.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { LivePlaceKeeper } from '../../chat/LivePlaceKeeper.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { livePlaceFrom } from '../../messages/LivePlace.ts';
import { openPlace } from '../../places/page/openPlace.tsx';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { answered, nextPoll, threadsInTest } from '../thread/threadsInTest.fixture.ts';
import { openPlaceOf, stopOrSay } from './placeActions.ts';

// The real page is not opened; the test reads the place that was handed to it.
vi.mock('../../places/page/openPlace.tsx');

it.each([
  ['the latest', null],
  // As a quote or the search leads there.
  ['old', 7],
])(
  'keeps the page of a live place where its sender goes, although it covers %s messages',
  async (_, anchor) => {
    const { open, server, history, window, everythingIsOld } = await threadsInTest();
    if (anchor) everythingIsOld();
    // A place still shared has 900 seconds left, an ended one 0; the id stays 7, so each is the
    // same message told anew.
    const shareAt = (latitude: number, sharing = true) =>
      aMessage({
        id: 7,
        liveLocation: livePlaceFrom({ sharing, seconds_left: sharing ? 900 : 0, latitude, longitude: 10 }),
      });
    server.says = [shareAt(60)];
    const thread = open();
    await answered();
    // Loads the messages around number 7, so the thread no longer shows the latest ones.
    if (anchor) await thread.loading.showAround(anchor);
    let close = () => {};
    // The page counts as open for as long as this promise is pending, so `close` stands for the
    // person leaving it.
    vi.mocked(openPlace).mockReturnValue(new Promise((closed) => (close = closed)));
    const message = thread.state.value.messages[0] ?? expect.fail();
    const opened = openPlaceOf(thread, message, { latitude: 60, longitude: 10 });
    const { place } = vi.mocked(openPlace).mock.calls[0]?.[0] ?? expect.fail();
    expect(place.value).toMatchObject({ latitude: 60, sharing: true });

    // The page now covers the conversation, and the place must still be kept up to date.
    thread.inFront.next(false);
    server.says = [shareAt(60.02)];
    await nextPoll();
    expect(place.value).toMatchObject({ latitude: 60.02, sharing: true });
    server.says = [shareAt(60.03, false)];
    await nextPoll();
    expect(place.value).toMatchObject({ latitude: 60.03, sharing: false });
    // This one comes without coordinates, so the page must keep the last known 60.03 and 10 and
    // only learn that sharing was stopped.
    const withheld = livePlaceFrom({ sharing: false, stopped: true });
    server.says = [aMessage({ id: 7, liveLocation: withheld })];
    await nextPoll();
    expect(place.value).toMatchObject({ latitude: 60.03, longitude: 10, stopped: true });

    close();
    await opened;
    // Counts both ways of asking the server; once the page is closed, another poll must add
    // nothing.
    const asked = () => history.mock.calls.length + window.mock.calls.length;
    const before = asked();
    await nextPoll();
    expect(asked()).toBe(before);
  },
);

it.each([
  ['goes once it has been', [1], 0],
  ['stays for one of another device, which is asked for only once', [2], 1],
])('the card that says that a live place could not be stopped %s', async (_what, messageIds, left) => {
  const toasts = AppNotifications.instance;
  // The card needs a host to be shown, and the host is taken away again when the test ends.
  onTestFinished(toasts.hostIsPresent());
  const { visit } = await threadsInTest();
  const places = LivePlaceKeeper.of(visit);
  // Message 1 is a share that this device began itself, while message 2 in the other case is
  // unknown to the keeper.
  places.sent(places.begin({ scope: 'team' }, 900, 'a'), 1);
  const stop = vi.spyOn(CustomerChatService.prototype, 'stopSharing').mockResolvedValue({ kind: 'offline' });
  expect(await stopOrSay(visit, messageIds)).toBe(false);
  expect(toasts.showing.value).toHaveLength(1);
  // From here stopping would succeed. Within ten seconds the own share is stopped and its card
  // goes, but nobody tries again for the other, so its card stays.
  stop.mockResolvedValue({ kind: 'ok', value: undefined });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(toasts.showing.value).toHaveLength(left);
  // The notifications are one shared instance, so a card left here would reach the next case.
  toasts.clear();
});
