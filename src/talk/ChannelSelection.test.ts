/*
 * Drives a `ChannelSelection` over a real `ChannelBloc` whose repository returns whatever `answer`
 * holds at that moment, so a test changes the list by assigning `answer` and loading again. Toasts
 * and `pendingChannelJoin` are shared between tests, so the setup clears both. Each test begins
 * once the first list has arrived and `Harbour` is chosen.
 */
import { EMPTY } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { ChannelBloc } from '../channel/bloc/ChannelBloc.ts';
import { GetAllChannelsUseCase } from '../channel/list/GetAllChannelsUseCase.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { ChannelSelection } from './ChannelSelection.ts';

const channel = (id: number, name: string, canListen = 1) =>
  ChannelEntity.fromRow({ id, name, remote_channel_id: `c${id}`, can_listen: canListen });

let store: SharedPrefsStorageService;
let answer: ChannelEntity[];
let channels: ChannelBloc;
let selection: ChannelSelection;
const onChosen = vi.fn();
const told = () => AppNotifications.instance.showing.value.map(({ message }) => message);
const chosen = () => selection.state.value.channel?.name;

beforeEach(async () => {
  vi.clearAllMocks();
  AppNotifications.instance.hostIsPresent();
  AppNotifications.instance.clear();
  pendingChannelJoin.next(null);
  store = await memoryPrefs();
  await store.setStringValue('display_name', 'Ada');
  answer = [channel(1, 'Locked', 0), channel(2, 'Harbour'), channel(3, 'Gate')];
  const repository = { getAllChannels: async () => ({ ok: true, value: answer }) as const };
  channels = new ChannelBloc(new GetAllChannelsUseCase(repository), { changes: EMPTY });
  selection = new ChannelSelection({ store, channels, onChosen });
  selection.open();
  // `open` doesn't wait for the list. The first entry can't be joined, so the second is the one to
  // wait for.
  await vi.waitFor(() => expect(chosen()).toBe('Harbour'));
});
afterEach(() => selection.close());

it('begins with the first channel that can be joined, and keeps the choice when the list is read anew', async () => {
  expect(chosen()).toBe('Harbour');
  selection.choose(channel(1, 'Locked', 0));
  expect(chosen()).toBe('Harbour');
  expect(told()).toEqual(['Didedido Rarav has not approved PTT access for this channel.']);

  selection.choose(channel(3, 'Gate'));
  // The names are swapped: c3 was `Gate` and is now `Harbour`. Only a match by server id keeps the
  // right channel.
  answer = [channel(2, 'Gate'), channel(3, 'Harbour')];
  await channels.loadChannels();
  expect(selection.state.value.channel).toMatchObject({ serverChannelId: 'c3', name: 'Harbour' });
  // The chosen c3 is gone, so the first channel that can be joined takes its place.
  answer = [channel(2, 'Gate')];
  await channels.loadChannels();
  expect(chosen()).toBe('Gate');
  // With nothing to join, the first of the list is still shown.
  answer = [channel(1, 'Locked', 0)];
  await channels.loadChannels();
  expect(chosen()).toBe('Locked');
});

it('hands the channel over to whatever leads people onto one, and the name to the channel', () => {
  selection.setName('  ');
  // A blank name is refused before anything is handed over.
  expect([selection.join(), pendingChannelJoin.value]).toEqual(['name', null]);
  expect(told()).toEqual(['You must choose a name.']);
  selection.setName(' Ada L. ');
  expect([selection.join(), pendingChannelJoin.value]).toEqual([null, { id: 'c2' }]);
  // `join` doesn't wait for its write, so the store has to give the trimmed name at once.
  expect(store.getStringValue('display_name')).toBe('Ada L.');
  expect(onChosen).toHaveBeenCalledOnce();
});
