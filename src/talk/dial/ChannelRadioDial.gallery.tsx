/*
 * Shows the dial in the states that a person can meet, with a small parent that really switches
 * and joins. `Example` keeps the selected channel and whether it is joined, and each entry of
 * `page` overrides the props that it is about.
 */
import { useState } from 'react';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { ChannelRadioDial, type ChannelRadioDialProps } from './ChannelRadioDial.tsx';

const names = ['Harbour', 'Gate 4', 'Night watch', 'Management', 'Everybody on the eastern quay'];
/**
 * The ids run from `c0`, which is the one that `Example` starts with.
 */
const channels = names.map((name, index) =>
  ChannelEntity.fromRow({
    id: index + 1,
    name,
    remote_channel_id: `c${index}`,
    can_listen: name !== 'Management',
  }),
);

/**
 * The order of the props matters. Those of the example come after the defaults and win over them,
 * but `channelJoined` comes last: the prop is just its starting value, and the connect button
 * changes the state from there.
 */
function Example(props: Partial<ChannelRadioDialProps>) {
  const [selectedId, select] = useState('c0');
  const [channelJoined, join] = useState(props.channelJoined ?? false);
  return (
    <div style={{ maxWidth: 480, margin: '0 auto' }}>
      <ChannelRadioDial
        channels={channels}
        selectedId={selectedId}
        onSwitchTo={async (channel) => {
          // The selection has to change before `true` is returned, or the dial would be led back
          // to the old channel. Without an id the answer is `false`, and the wheel swings back.
          const id = ChannelEntity.pttChannelId(channel);
          if (id) select(id);
          return id !== null;
        }}
        onPick={select}
        busy={false}
        mayJoinChannels
        talkAllowed
        onConnect={() => join(true)}
        onDisconnect={() => join(false)}
        {...props}
        channelJoined={channelJoined}
      />
    </div>
  );
}

export const page: GalleryPage = {
  title: 'Channel dial',
  about: 'Chooses the channel: by turning the wheel, or by its name. Nobody gets onto Management here.',
  examples: {
    Ready: () => <Example />,
    'On a channel': () => <Example channelJoined />,
    'On the way': () => <Example busy />,
    'One channel': () => <Example channels={channels.slice(0, 1)} />,
    'May not join channels': () => <Example mayJoinChannels={false} />,
    'Talking is off': () => <Example talkAllowed={false} />,
  },
};
