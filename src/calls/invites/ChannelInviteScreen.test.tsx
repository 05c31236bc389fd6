// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith } from '../../account/AccountInTest.fixture.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import type { FakeAnswer } from '../../network/answering.fixture.ts';
import { openPages } from '../../ui/pages/openPages.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChannelInvite } from './ChannelInvite.ts';
import { openChannelInvite } from './ChannelInviteScreen.tsx';
import { pendingChannelJoin } from './pendingChannelJoin.ts';

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it.each([
  ['accepted', '12', []],
  ['expired', null, ['That invitation has already ended.']],
])('closes when its time is up, and still takes a late answer "%s"', async (status, ...expected) => {
  const app = await AccountInTest.start();
  aQuietChannel(app.store);
  const said: string[] = [];
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation((text) => void said.push(text));
  vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  pendingChannelJoin.next(null);
  const json = { invitation_id: 4, channel_id: 12, expires_in: 2 };
  const closed = openChannelInvite(ChannelInvite.fromJson(json) ?? expect.fail(), app.visit);
  const [page] = openPages.value;
  const { unmount } = render(page?.kind === 'pushed' && page.content);

  act(() => void vi.advanceTimersByTime(1000));
  expect(screen.getByRole('timer').textContent).toBe('This invitation ends in 1s');
  const asked = app.holdNextAnswer();
  fireEvent.click(screen.getByTestId('invite-join'));
  const answer = await asked;
  expect(screen.getByTestId('invite-decline')).toHaveProperty('disabled', true);
  act(() => void vi.advanceTimersByTime(1000));
  await closed;
  unmount();

  answer(answerWith({ ...json, status }));
  await vi.waitFor(() => expect([pendingChannelJoin.value, said]).toEqual(expected));
});

it('closes at once for a "no", and tells it until the server hears it', async () => {
  const app = await AccountInTest.start();
  aQuietChannel(app.store);
  vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  app.answer = () => (app.asked.length < 5 ? { fails: 'ERR_NETWORK' } : answerWith(json));
  const json = { invitation_id: 6, channel_id: 12, expires_in: 60, status: 'declined' };
  const closed = openChannelInvite(ChannelInvite.fromJson(json) ?? expect.fail(), app.visit);
  const page = openPages.value.at(-1);
  render(page?.kind === 'pushed' && page.content);
  fireEvent.click(screen.getByTestId('invite-decline'));
  await closed;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(app.asked.map(({ path }) => path)).toEqual(Array(5).fill('/channel-invites/6/decline'));
});

it.each<FakeAnswer>([{ fails: 'ERR_NETWORK' }, { status: 429 }])(
  'stays open for another try when the answer did not get through: %j',
  async (failure) => {
    const app = await AccountInTest.start();
    aQuietChannel(app.store);
    const said = vi.spyOn(AppNotifications.instance, 'show').mockReturnValue(undefined);
    vi.spyOn(AudioPlayerHelper, 'playChannelInvite').mockResolvedValue();
    pendingChannelJoin.next(null);
    const json = { invitation_id: 5, channel_id: 12, expires_in: 60 };
    void openChannelInvite(ChannelInvite.fromJson(json) ?? expect.fail(), app.visit);
    const page = openPages.value.at(-1);
    render(page?.kind === 'pushed' && page.content);
    const join = async (answer: FakeAnswer) => {
      const asked = app.holdNextAnswer();
      fireEvent.click(screen.getByTestId('invite-join'));
      (await asked)(answer);
    };
    await join(failure);
    await vi.waitFor(() => expect(said.mock.lastCall?.[0]).toContain('did not reach'));
    expect(openPages.value).toContain(page);
    await vi.waitFor(() => expect(screen.getByTestId('invite-join')).toHaveProperty('disabled', false));
    await join(answerWith({ ...json, status: 'accepted' }));
    await vi.waitFor(() => expect(pendingChannelJoin.value).toBe('12'));
  },
);
