// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { Subject } from 'rxjs';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountInTest, answerWith } from '../../account/AccountInTest.fixture.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { FakeAnswer } from '../../network/answering.fixture.ts';
import { openPages } from '../../ui/pages/openPages.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { ChannelInvite } from './ChannelInvite.ts';
import { openChannelInvite } from './ChannelInviteScreen.tsx';
import { ChannelInvitesService } from './ChannelInvitesService.ts';
import { pendingChannelJoin } from './pendingChannelJoin.ts';

/**
 * `vi.mock` is moved above the imports, so the function that it hands out has to exist that early
 * as well.
 */
const askToEndTheCall = vi.hoisted(() => vi.fn<(channel: string) => Promise<boolean>>());
vi.mock('../askToEndTheCall.ts', () => ({ askToEndTheCall }));

/** The id of the channel that they are about to join. */
const joined = () => pendingChannelJoin.value?.id ?? null;

afterEach(() => {
  cleanup();
  // A test that fails halfway must not leave a faked clock to the next one.
  vi.useRealTimers();
});

// After status and place, each row says what `joined()` gives and which words are shown. A late
// yes still leads to channel 12, but not once they have gone to channel 11 themselves. A late
// `expired` joins nothing and is told in words.
it.each([
  ['accepted', 'Valley', '12', []],
  ['accepted', 'Gate, chosen since', null, []],
  ['expired', 'Valley', null, ['That invitation has already ended.']],
])('closes when its time is up, and takes a late answer "%s" on %s', async (status, where, ...expected) => {
  const app = await AccountInTest.start();
  const bloc = aQuietChannel(app.store);
  const accept = vi.spyOn(ChannelInvitesService.prototype, 'accept');
  const said: string[] = [];
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation((text) => void said.push(text));
  vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
  // `setTimeout` stays real, because the short wait near the end of this test needs it. The
  // countdown runs on the faked interval and date.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  pendingChannelJoin.next(null);
  const json = { invitation_id: 4, channel_id: 12, expires_in: 2 };
  const closed = openChannelInvite(ChannelInvite.fromJson(json) ?? expect.fail(), app.visit);
  const [page] = openPages.value;
  const { unmount } = render(page?.kind === 'pushed' && page.content);

  act(() => void vi.advanceTimersByTime(1000));
  expect(screen.getByRole('timer').textContent).toBe('This invitation ends in 1s');
  // Asked for before the click, so that the request of this very click is the one held back.
  const asked = app.holdNextAnswer();
  fireEvent.click(screen.getByTestId('invite-join'));
  const answer = await asked;
  // While the "Join" is on its way they cannot say no as well.
  await vi.waitFor(() => expect(screen.getByTestId('invite-decline')).toHaveProperty('disabled', true));
  // The second of the two seconds passes with the request still out: the page closes without its
  // answer.
  act(() => void vi.advanceTimersByTime(1000));
  await closed;
  // From here on no component is left, so the late answer has to be dealt with outside the page.
  unmount();
  if (where.startsWith('Gate')) bloc.goTo('11', 'Gate');

  answer(answerWith({ ...json, status }));
  await accept.mock.results[0]?.value;
  // What follows the answer may take a moment longer than `accept` itself. Without this wait, the
  // rows that expect no join could pass before one had a chance to happen.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([joined(), said]).toEqual(expected);
});

it('can be read for a second where it had ended when it came', async () => {
  const app = await AccountInTest.start();
  vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Without `expires_in` the invitation has 0 seconds left, so it is over from the start. The page
  // still stands for 1000 ms: it is there at 900 and gone 100 later.
  void openChannelInvite(ChannelInvite.fromJson({ invitation_id: 4 }) ?? expect.fail(), app.visit);
  const page = openPages.value.at(-1);
  render(page?.kind === 'pushed' && page.content);
  expect(screen.getByRole('timer').textContent).toBe('This invitation has ended');
  act(() => void vi.advanceTimersByTime(900));
  expect(openPages.value).toContain(page);
  act(() => void vi.advanceTimersByTime(100));
  expect(openPages.value).not.toContain(page);
});

it('names a guest who asks as one', () => {
  DirectoryNames.instance.rememberAll([{ id: 9, name: 'Amara', handle: '', role: 'Guest' }]);
  onTestFinished(() => DirectoryNames.instance.clear());
  // The inviter's id 9 is the one in the directory, where the role is Guest. No id is given for
  // the invitee, and that name stays as it is.
  const asked = { invitation_id: 4, inviter_id: 9, inviter_name: 'Amara', invitee_name: 'Mei' };
  expect(ChannelInvite.fromJson(asked)).toMatchObject({ inviterName: 'Amara (Guest)', inviteeName: 'Mei' });
});

it('closes at once for a "no", and tells it until the server hears it', async () => {
  const app = await AccountInTest.start();
  aQuietChannel(app.store);
  vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The first four tries fail and the fifth gets through. `json` is set further down, but is not
  // read before a request is out.
  app.answer = () => (app.asked.length < 5 ? { fails: 'ERR_NETWORK' } : answerWith(json));
  const json = { invitation_id: 6, channel_id: 12, expires_in: 60, status: 'declined' };
  const closed = openChannelInvite(ChannelInvite.fromJson(json) ?? expect.fail(), app.visit);
  const page = openPages.value.at(-1);
  render(page?.kind === 'pushed' && page.content);
  fireEvent.click(screen.getByTestId('invite-decline'));
  // No faked time has passed yet, so the page cannot have waited for the tries that follow.
  await closed;
  // The async form lets promises go on between timers, which each new try needs. A minute is more
  // than the five tries take, so a sixth would show up in the list.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(app.asked.map(({ path }) => path)).toEqual(Array(5).fill('/channel-invites/6/decline'));
});

// The words of the title also choose the way out: "stays" presses "Join" again, "pending" settles
// the invitation, "help" makes way, and the remaining row lets the 60 seconds run out.
it.each<[string, FakeAnswer]>([
  ['hands the "Join" over once nothing is pending any more', { fails: 'ERR_NETWORK' }],
  ['hands the "Join" over to make way for a call for help', { fails: 'ERR_NETWORK' }],
  ['hands the "Join" over when its time is up', { fails: 'ERR_NETWORK' }],
  ['stays open for another try', { status: 429 }],
])('%s when no answer came to it: %j', async (way, failure) => {
  const app = await AccountInTest.start();
  aQuietChannel(app.store);
  const said = vi.spyOn(AppNotifications.instance, 'show').mockReturnValue(undefined);
  vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  pendingChannelJoin.next(null);
  // Either of these closes the page from outside when it emits: the first because the invitation
  // is settled, the second because something more urgent needs the room.
  const [isSettled, makeWay] = [new Subject<void>(), new Subject<void>()];
  const json = { invitation_id: 5, channel_id: 12, expires_in: 60 };
  const invite = ChannelInvite.fromJson(json) ?? expect.fail();
  const closed = openChannelInvite(invite, app.visit, isSettled, makeWay);
  const page = openPages.value.at(-1);
  render(page?.kind === 'pushed' && page.content);
  const join = () => fireEvent.click(screen.getByTestId('invite-join'));
  app.answer = () => failure;
  join();
  // With a faked clock, each check of `vi.waitFor` also moves the time on, so whatever waits on a
  // timer gets ahead. The limit of 5 seconds stays far below the 60 of the invitation, which
  // therefore does not run out here.
  await vi.waitFor(() => expect(said).toHaveBeenCalled(), 5_000);
  expect(said.mock.lastCall?.[0]).toContain('No answer came');
  expect(openPages.value).toContain(page);
  await vi.waitFor(() => expect(screen.getByTestId('invite-join')).toHaveProperty('disabled', false));
  // They may leave it at that, and the next page must not join for them.
  expect(Unfinished.of(app.visit).all('unfinished_join')).toEqual([]);
  app.answer = () => answerWith({ ...json, status: 'accepted' });
  if (way.startsWith('stays')) {
    join();
    await vi.waitFor(() => expect(joined()).toBe('12'));
    // This join went through on the page itself, so it closes with nothing to hand over.
    return expect(await closed).toBeUndefined();
  }
  act(() => {
    if (way.includes('pending')) isSettled.next();
    else if (way.includes('help')) makeWay.next();
    else vi.advanceTimersByTime(60_000);
  });
  // The page closes with the unanswered "Join" as its result, so that whoever opened it can carry
  // on with it.
  expect(await closed).toMatchObject({ invitationId: 5, isOvertaken: false });
});

it('asks whoever is on a call before anybody reads that they join, and once', async () => {
  const app = await AccountInTest.start();
  aQuietChannel(app.store);
  vi.spyOn(AppNotifications.instance, 'show').mockReturnValue(undefined);
  vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
  const hangUp = vi.spyOn(OngoingCall.instance, 'hangUp').mockResolvedValue();
  ActiveCallGuard.instance.connected('7');
  onTestFinished(() => ActiveCallGuard.instance.reset());
  pendingChannelJoin.next(null);
  const json = { invitation_id: 5, channel_id: 12, channel_name: 'Valley team', expires_in: 60 };
  void openChannelInvite(ChannelInvite.fromJson(json) ?? expect.fail(), app.visit);
  const page = openPages.value.at(-1);
  render(page?.kind === 'pushed' && page.content);
  const join = () => fireEvent.click(screen.getByTestId('invite-join'));
  // They refuse to end the call at first, and agree at the second press.
  askToEndTheCall.mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  await act(async () => join());
  expect(askToEndTheCall).toHaveBeenCalledExactlyOnceWith('Valley team');
  // After the refusal nothing has been sent and the call goes on, so nobody reads of a join that
  // does not happen.
  expect([app.asked, hangUp.mock.calls]).toEqual([[], []]);
  expect(openPages.value).toContain(page);

  let isHeard = false;
  // The first request after their yes is turned away, which must not cost them the call: it goes
  // on until there is a channel to join.
  app.answer = () => (isHeard ? answerWith({ ...json, status: 'accepted' }) : { status: 429 });
  join();
  await vi.waitFor(() => expect(app.asked).not.toEqual([]));
  await vi.waitFor(() => expect(screen.getByTestId('invite-join')).toHaveProperty('disabled', false), 5_000);
  expect(hangUp).not.toHaveBeenCalled();
  isHeard = true;
  join();
  await vi.waitFor(() => expect(joined()).toBe('12'));
  // The join that is handed on brings the end of the call with it, and the call is hung up when
  // that is asked for.
  pendingChannelJoin.value?.endTheCall?.();
  // "Join" was pressed three times, but the question came twice: the yes from the second press
  // still holds for the third.
  expect([hangUp.mock.calls.length, askToEndTheCall.mock.calls.length]).toEqual([1, 2]);
});

it('lets nobody read that somebody joins whose way onto channels is closed', async () => {
  const app = await AccountInTest.start();
  aQuietChannel(app.store);
  // With this right taken away, the press is refused on the device: no request goes out, they are
  // told why, and the page stays open.
  await AppPermissions.store(app.store, { channel_join: false });
  const said = vi.spyOn(AppNotifications.instance, 'show').mockReturnValue(undefined);
  vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
  const json = { invitation_id: 5, channel_id: 12, expires_in: 60 };
  void openChannelInvite(ChannelInvite.fromJson(json) ?? expect.fail(), app.visit);
  const page = openPages.value.at(-1);
  render(page?.kind === 'pushed' && page.content);
  await act(async () => fireEvent.click(screen.getByTestId('invite-join')));
  expect([app.asked, said.mock.lastCall?.[0]]).toEqual([
    [],
    'You cannot join a channel. Ask your manager if you need to.',
  ]);
  expect(openPages.value).toContain(page);
});
