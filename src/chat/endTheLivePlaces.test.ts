/*
 * Checks what people are told when their live places end, and that the server hears of the end
 * even after a change of account, a lost network or a killed page. The tests start a place through
 * LivePlaceKeeper, end it, and then look either at the toasts or at the paths that were asked for.
 * Where the keeper has to try later, fake timers pass the time.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { LocationInTest } from '../host/LocationInTest.fixture.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { endTheLivePlaces } from './endTheLivePlaces.ts';
import { LivePlaceKeeper } from './LivePlaceKeeper.ts';
import { chat } from './start.ts';

afterEach(() => vi.restoreAllMocks());

function shareFrom(visit: AccountVisit): void {
  const places = LivePlaceKeeper.of(visit);
  places.sent(places.begin({ scope: 'team' }, 900, 'a'), 5);
}

it('tells whoever shares where they are what came of it, also when their account has gone before the answer', async () => {
  const account = await AccountInTest.start();
  const show = vi.spyOn(AppNotifications.instance, 'show').mockReturnValue();
  // Takes the calls out of the list while reading them, so each check sees what was said since the
  // one before.
  const said = () => show.mock.calls.splice(0).map(([, options]) => options?.type);
  const share = () => shareFrom(account.visit);
  await endTheLivePlaces();
  expect(said()).toEqual([]);

  share();
  const asked = account.holdNextAnswer();
  const ending = endTheLivePlaces();
  const answer = await asked;
  // The account changes between the request and its answer. The answer itself is a success, but it
  // comes too late for the visit that asked, so a warning is expected.
  await account.switchTo('ben');
  answer(answerWith({}));
  await ending;
  expect(said()).toEqual(['warning']);

  // `share` reads the visit anew, so this place belongs to the account that is signed in now.
  share();
  await endTheLivePlaces();
  expect(said()).toEqual(['info']);
});

it('tells the next one on a shared phone nothing of it hours later', async () => {
  vi.useFakeTimers();
  const toasts = AppNotifications.instance;
  const leaves = toasts.hostIsPresent();
  onTestFinished(() => {
    leaves();
    appLifecycle.next('resumed');
    vi.useRealTimers();
  });
  const account = await AccountInTest.start();
  shareFrom(account.visit);
  account.answer = () => noNetwork;
  appLifecycle.next('hidden');
  // Ends without a network while the app is hidden. The warning from this must not turn up when
  // the next person resumes the app two hours later.
  await endTheLivePlaces();
  toasts.clear();
  await account.switchTo('ben');
  await vi.advanceTimersByTimeAsync(2 * 3_600_000);
  appLifecycle.next('resumed');
  expect(toasts.showing.value).toEqual([]);
});

it('ends those without a name, too, and all of whoever was signing out when the page was killed', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const account = await AccountInTest.start();
  const live = { mine: true, live_location: { sharing: true, seconds_left: 900 } };
  account.answer = (path) => answerWith(path === 'history' ? { messages: [{ id: 5, ...live }] } : {});
  for (const signsOut of [
    endTheLivePlaces,
    () => chat.forget?.({ ...account.visit, why: 'signedOut', wasInForce: true }, account.store),
  ]) {
    // `sent` is not called, so the keeper has no message id for this place. It has to find message
    // 5 in the history before it can stop it.
    LivePlaceKeeper.of(account.visit).begin({ scope: 'team' }, 900, 'a');
    await signsOut();
    await account.killThePage();
    // Called for its effect: the keeper of the reloaded page has to take up by itself what the old
    // one left unfinished.
    LivePlaceKeeper.of(account.visit);
    // Forgets the requests made while signing out, so that the check sees what came after the page
    // was killed.
    account.asked.length = 0;
    await vi.advanceTimersByTimeAsync(20_000);
    expect(account.asked.map(({ path }) => path)).toEqual(['history', 'live-location/stop']);
  }
});

it('sends no place for one that ended without a network, and tells the server so once the account is back', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const account = await AccountInTest.start();
  // There is a position to report, so its absence from the requests shows that the ended place is
  // really left alone.
  new LocationInTest().now = { latitude: 54.3, longitude: 10.1 };
  shareFrom(account.visit);
  account.answer = () => noNetwork;
  await endTheLivePlaces();
  await account.switchTo('ben');
  await account.switchTo('ada');
  account.answer = () => answerWith({});
  account.asked.length = 0;
  const keeper = LivePlaceKeeper.of(account.visit);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(account.asked.map(({ path }) => path)).toEqual(['live-location/stop']);
  expect(keeper.running).toEqual([]);
});
