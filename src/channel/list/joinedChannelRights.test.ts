/*
 * Checks what somebody may do on the channel they are on, and where they go once it is gone. The
 * first table fills an in-memory store and reads the talk and whisper rights back from it. The
 * second builds channel rows from short strings and asks which one is picked.
 */
import { expect, it } from 'vitest';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { memoryPrefs, type StoredInTest, storeAll } from '../../storage/memoryBackends.fixture.ts';
import { channelToMoveToWhenTakenOff } from './channelToMoveToWhenTakenOff.ts';
import { mayWhisperOnJoinedChannel } from './joinedChannelRights.ts';
import { mayTalkHere } from './mayTalkHere.ts';

const channel = (channel_id: string, name: string, can_speak: boolean, can_whisper = can_speak) => ({
  channel_id,
  name,
  permissions: { can_listen: true, can_speak, can_whisper },
});

/** Whether somebody on "harbour" may talk and whisper there. */
async function rights(channels: object[] | null, stored: StoredInTest = {}) {
  const store = await memoryPrefs();
  // A case's own keys are spread last, so they replace the defaults, as the blank `room_name`
  // does.
  await storeAll(store, {
    active_server_id: 'local_mock',
    room_name: 'harbour',
    active_channel_id: 'harbour',
    active_channel_name: 'Harbour',
    customer_channel_cache: channels ? JSON.stringify({ policy_revision: 1, channels }) : 'nonsense',
    ...stored,
  });
  return [mayTalkHere(store), mayWhisperOnJoinedChannel(store)];
}

// Each pair expected is talk, then whisper. With only "gate" listed, neither id nor name matches,
// so whispering falls back to allowed while talking does not. After the swap, "harbour" is found
// by its id before the name "Harbour" can lead to "gate".
it.each([
  ['the channel allows both', [channel('harbour', 'Harbour', true)], {}, [true, true]],
  ['it allows listening only', [channel('harbour', 'Harbour', false)], {}, [false, false]],
  ['it allows whispers only', [channel('harbour', 'Harbour', false, true)], {}, [false, true]],
  ['their list has lost the channel', [channel('gate', 'Gate', false)], {}, [false, true]],
  ['the list is damaged', null, {}, [true, true]],
  ['they are on no channel', [channel('harbour', 'Harbour', true)], { room_name: ' ' }, [false, false]],
  [
    'the account has lost both',
    [channel('harbour', 'Harbour', true)],
    { app_permissions: '{"ptt":false,"whisper":false}' },
    [false, false],
  ],
  ['only its name is left', [channel('new', 'Harbour', false)], {}, [false, false]],
  [
    'two channels have swapped their names',
    [channel('gate', 'Harbour', false), channel('harbour', 'Gate', true)],
    {},
    [true, true],
  ],
])('tells what somebody may do when %s', async (_when, channels, stored, expected) => {
  expect(await rights(channels, stored)).toEqual(expected);
});

it.each([
  ['the one of its name, though nobody may talk there', ['g1 Gate', 'h2 Harbour listen'], 'h2'],
  ['one to talk on', ['c1 Closed none', 'w1 Weather listen', 'g1 Gate', 'y1 Yard'], 'g1'],
  ['one to listen to, where there is no other', ['c1 Closed none', 'w1 Weather listen'], 'w1'],
  ['nothing where none is open', ['c1 Closed none'], undefined],
])('whoever has lost their channel gets %s', (_what, channels, expected) => {
  const list = channels.map((channel, id) => {
    // Id, name and an optional right: "g1 Gate" may be talked on, "w1 Weather listen" only heard,
    // "c1 Closed none" neither.
    const [remote_channel_id, name, may = 'talk'] = channel.split(' ');
    return ChannelEntity.fromRow({
      id,
      name,
      remote_channel_id,
      can_listen: may !== 'none',
      can_speak: may === 'talk',
    });
  });
  // The spaces around the name show that it is trimmed before comparing. Null becomes undefined
  // through `?.`, which is what the last case expects.
  expect(channelToMoveToWhenTakenOff(list, ' Harbour ')?.serverChannelId).toBe(expected);
});
