// @vitest-environment jsdom
import { Dialog } from '@base-ui/react/dialog';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { ChannelRadioDial, type ChannelRadioDialProps } from './ChannelRadioDial.tsx';

// The connect button judges presses by the time between them, so the clock is moved by hand.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * The name also serves as the remote id, so `selectedId` can be given as a plain name.
 */
const named = (...names: string[]) =>
  names.map((name, id) => ChannelEntity.fromRow({ id, name, remote_channel_id: name, can_listen: true }));

const props: ChannelRadioDialProps = {
  channels: named('Harbour', 'Gate', 'Yard'),
  selectedId: 'Gate',
  onSwitchTo: async () => true,
  onPick() {},
  channelJoined: false,
  busy: false,
  mayJoinChannels: true,
  talkAllowed: true,
  onConnect() {},
  onDisconnect() {},
};

it('shows what the channels are now, on the wheel and in the open list', async () => {
  const { rerender } = render(<ChannelRadioDial {...props} />);
  const name = () => screen.getByTestId('ptt-channel-quick-pick').textContent;
  expect(name()).toBe('Gate');
  fireEvent.click(screen.getByTestId('ptt-channel-quick-pick'));
  // The newest modal's content is put into an open dialog of its own, read and taken away again.
  // Each call thus reads what the list would show at that moment.
  const list = () => {
    const modal = openModals.value.at(-1) ?? expect.fail('No list is open.');
    const { container, unmount } = render(<Dialog.Root open>{modal.content}</Dialog.Root>);
    const rows = [...container.querySelectorAll('li')].map((row) => row.textContent);
    unmount();
    return rows;
  };
  expect(list()).toHaveLength(3);
  // The needle stays on the second place.
  rerender(<ChannelRadioDial {...props} channels={named('Harbour', 'Yard')} selectedId="Yard" />);
  // Gate was at index 1 of three, and Yard is at index 1 of two. The dial's item stays 1, so the
  // new name has to come from the new channels. A row's text is its name, its note and its number
  // run together.
  expect([name(), list()]).toEqual(['Yard', ['HarbourListen only1', 'YardListen only2']]);
});

// After a press, the button keeps its old word until it has been left alone for a while, and
// presses in that time do nothing.
it('takes no second press of "Connect" for "Disconnect", and each that is meant for what it shows', () => {
  const done: string[] = [];
  const draw = (channelJoined: boolean) => (
    <ChannelRadioDial
      {...props}
      channelJoined={channelJoined}
      onConnect={() => done.push('on')}
      onDisconnect={() => done.push('off')}
    />
  );
  const button = () => screen.getByTestId('ptt-connect-button');
  const { rerender } = render(draw(false));
  fireEvent.click(button());
  rerender(draw(true));
  // These presses come 100, 500 and 900 ms after the first. The last one still finds "Connect",
  // though the last pause was just 400 ms: each press starts the wait anew.
  for (const pause of [100, 400, 400]) {
    act(() => void vi.advanceTimersByTime(pause));
    expect(button().textContent).toBe('Connect');
    fireEvent.click(button());
  }
  expect(done).toEqual(['on']);
  // 500 ms without a press are enough for the word to change, and from then on a press means what
  // it says.
  act(() => void vi.advanceTimersByTime(500));
  expect(button().textContent).toBe('Disconnect');
  fireEvent.click(button());
  rerender(draw(false));
  act(() => void vi.advanceTimersByTime(500));
  expect(button().textContent).toBe('Connect');
  fireEvent.click(button());
  expect(done).toEqual(['on', 'off', 'on']);

  // A manager's doing shows at once.
  cleanup();
  // Nobody has pressed this newly mounted button, so there is no second press to guard against and
  // no wait.
  render(draw(true)).rerender(draw(false));
  expect(button().textContent).toBe('Connect');
});

// "Hang up" may lie where the connect button appears once the call is over. A press right after
// the end is therefore dropped, and one 1,600 ms later counts.
it('joins no channel by the second tap on a call\'s "Hang up"', () => {
  const onConnect = vi.fn();
  render(<ChannelRadioDial {...props} onConnect={onConnect} />);
  const press = () => fireEvent.click(screen.getByTestId('ptt-connect-button'));
  ActiveCallGuard.instance.connected('7');
  ActiveCallGuard.instance.ended('7');
  press();
  expect(onConnect).not.toHaveBeenCalled();
  act(() => void vi.advanceTimersByTime(1_600));
  press();
  expect(onConnect).toHaveBeenCalledOnce();
});

// The promise that never settles stands for words that are still being said, the settled one for
// words that are just over. In neither case may the button swallow the press.
it.each([
  ['before', new Promise<boolean>(() => {})],
  ['right after', Promise.resolve(true)],
])('takes the first press too %s the app has said aloud where a call has left them', async (_when, words) => {
  const onDisconnect = vi.fn();
  render(<ChannelRadioDial {...props} channelJoined onDisconnect={onDisconnect} />);
  ActiveCallGuard.instance.connected('8');
  ActiveCallGuard.instance.ended('8');
  // Long enough after the call for a press to be meant, so what is left to check is whether the
  // words hold it up again.
  act(() => void vi.advanceTimersByTime(4_000));
  // During a colleague's SOS, that takes up to a minute.
  void ActiveCallGuard.instance.isTold(words);
  // Moves no time, but lets the settled promise's callbacks run before the press.
  await act(() => vi.advanceTimersByTimeAsync(0));
  fireEvent.click(screen.getByTestId('ptt-connect-button'));
  expect(onDisconnect).toHaveBeenCalledOnce();
});
