// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { ChannelRadioDial } from './ChannelRadioDial.tsx';

it('leaves the space bar to talking after a click on Connect, and the focus to whoever uses the keyboard', () => {
  const onConnect = vi.fn();
  render(
    <ChannelRadioDial
      channels={[ChannelEntity.fromRow({ id: 1, name: 'Harbour', remote_channel_id: 'c1', can_listen: 1 })]}
      selectedName="Harbour"
      onSwitchTo={vi.fn()}
      onPick={vi.fn()}
      channelJoined={false}
      busy={false}
      mayJoinChannels
      talkAllowed
      onConnect={onConnect}
      onDisconnect={vi.fn()}
    />,
  );
  const button = screen.getByRole('button', { name: 'Connect' });
  button.focus();
  fireEvent.click(button, { detail: 0 });
  expect(document.activeElement).toBe(button);
  fireEvent.click(button, { detail: 1 });
  expect(document.activeElement).toBe(document.body);
  expect(onConnect).toHaveBeenCalledTimes(2);
});
