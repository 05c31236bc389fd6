import { BehaviorSubject, EMPTY } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, type Mock, onTestFinished, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import { LastAnswers } from '../account/requests/LastAnswers.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { OngoingCall } from '../calls/OngoingCall.ts';
import { ChannelBloc } from '../channel/bloc/ChannelBloc.ts';
import type { SocketState } from '../channel/bloc/SocketBloc.ts';
import { GetAllChannelsUseCase } from '../channel/list/GetAllChannelsUseCase.ts';
import type { PermissionStatus } from '../host/channels/permissionsChannel.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { ChannelSelection } from './ChannelSelection.ts';

const channel = (id: number, name: string, canListen = 1) =>
  ChannelEntity.fromRow({ id, name, remote_channel_id: `c${id}`, can_listen: canListen });

let store: SharedPrefsStorageService;
let answer: ChannelEntity[];
let microphone: PermissionStatus;
let channels: ChannelBloc;
let session: {
  state: BehaviorSubject<SocketState>;
  goTo: Mock<(room: string, name: string) => void>;
  leave(): void;
};
let selection: ChannelSelection;
const onJoined = vi.fn();
const openSettings = vi.fn(async () => {});
const endTheCall = vi.fn(async (_channel: string) => true);
const told = () => AppNotifications.instance.showing.value.map(({ message }) => message);
const chosen = () => selection.state.value.channel?.name;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  AppNotifications.instance.hostIsPresent();
  AppNotifications.instance.clear();
  store = await memoryPrefs();
  await store.setStringValue('display_name', 'Ada');
  answer = [channel(1, 'Locked', 0), channel(2, 'Harbour'), channel(3, 'Gate')];
  microphone = 'granted';
  const repository = { getAllChannels: async () => ({ ok: true, value: answer }) as const };
  channels = new ChannelBloc(new GetAllChannelsUseCase(repository), { changes: EMPTY });
  session = {
    state: new BehaviorSubject<SocketState>({ kind: 'SocketInitial' }),
    goTo: vi.fn(() => session.state.next({ kind: 'SocketConnecting', isTheirWish: true })),
    leave: vi.fn(() => session.state.next({ kind: 'LeaveState', isTheirWish: true })),
  };
  const permissions = { status: async () => microphone, request: async () => microphone, openSettings };
  selection = new ChannelSelection({
    store,
    channels,
    session,
    permissions,
    questions: { endTheCall },
    onJoined,
  });
});
afterEach(() => {
  selection.close();
  vi.useRealTimers();
});

async function open(): Promise<void> {
  selection.open();
  await vi.advanceTimersByTimeAsync(0);
}

it('forgets the channel that was left, and no setting of the person', async () => {
  for (const key of ['room_name', 'socket_id', 'sos_timer'] as const) await store.setStringValue(key, '30');
  await store.setBoolValue('whisper', true);
  await open();
  expect(
    (['room_name', 'socket_id', 'sos_timer', 'whisper'] as const).map((key) => store.hasKey(key)),
  ).toEqual([false, false, true, true]);
});

it('begins with the first channel that can be joined, and keeps the choice when the list is read anew', async () => {
  await open();
  expect(chosen()).toBe('Harbour');
  selection.choose(channel(1, 'Locked', 0));
  expect(chosen()).toBe('Harbour');
  expect(told()).toEqual(['Didedido Rarav has not approved PTT access for this channel.']);

  selection.choose(channel(3, 'Gate'));
  answer = [channel(2, 'Gate'), channel(3, 'Harbour')];
  await channels.loadChannels();
  expect(selection.state.value.channel).toMatchObject({ serverChannelId: 'c3', name: 'Harbour' });
  answer = [channel(2, 'Gate')];
  await channels.loadChannels();
  expect(chosen()).toBe('Gate');
  answer = [channel(1, 'Locked', 0)];
  await channels.loadChannels();
  expect(chosen()).toBe('Locked');
});

describe('joining', () => {
  beforeEach(open);

  it('joins by the name and the channel that were chosen', async () => {
    selection.setName(' Ada L. ');
    await selection.join();
    expect(await selection.join()).toBe(null);
    expect(session.goTo).toHaveBeenCalledExactlyOnceWith('c2', 'Ada L.');
    expect(store.getStringValue('active_channel_name')).toBe('Harbour');
    await vi.advanceTimersByTimeAsync(11_000);
    session.state.next({ kind: 'SocketJoining', displayName: 'Ada L.' });
    await vi.advanceTimersByTimeAsync(11_000);
    expect(selection.state.value.isJoining).toBe(true);
    session.state.next({ kind: 'SocketJoinedRoom', joined: true });
    expect(onJoined).toHaveBeenCalledOnce();
    await vi.advanceTimersByTimeAsync(20_000);
    expect(told()).toEqual([]);
  });

  it('ends a call first, if they want that', async () => {
    const hangUp = vi.spyOn(OngoingCall.instance, 'hangUp').mockResolvedValue();
    onTestFinished(() => ActiveCallGuard.instance.reset());
    ActiveCallGuard.instance.connected('7');
    endTheCall.mockResolvedValueOnce(false);
    await selection.join();
    expect([session.goTo, hangUp].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
    expect(selection.state.value.isJoining).toBe(false);
    await selection.join();
    expect([session.goTo, hangUp].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
    expect(endTheCall).toHaveBeenCalledWith('Harbour');
  });

  it('waits for a server that is only slow to let them in', async () => {
    await selection.join();
    await vi.advanceTimersByTimeAsync(9_000);
    LastAnswers.of(null).cameAt = Date.now();
    await vi.advanceTimersByTimeAsync(14_000);
    expect(selection.state.value.isJoining).toBe(true);
    await vi.advanceTimersByTimeAsync(1_000);
    expect(told()).toEqual(['Joining channel timed out. Please try again.']);
    LastAnswers.of(null).cameAt = Number.NEGATIVE_INFINITY;
  });

  it('gives up after 12 s', async () => {
    await selection.join();
    await vi.advanceTimersByTimeAsync(12_000);
    expect(told()).toEqual(['Joining channel timed out. Please try again.']);
    expect(selection.state.value).toMatchObject({ isJoining: false, name: 'Ada' });
  });

  it.each<[string, SocketState[]]>([
    ['connection', []],
    ['join', [{ kind: 'SocketJoining', displayName: 'Ada' }]],
  ])('leaves no %s behind that nobody will go on with', async (_what, comesTo) => {
    const joinAsFar = async () => {
      await selection.join();
      for (const state of comesTo) session.state.next(state);
    };
    await joinAsFar();
    await vi.advanceTimersByTimeAsync(12_000);
    expect(session.state.value.kind).toBe('LeaveState');
    await joinAsFar();
    selection.close();
    expect(session.leave).toHaveBeenCalledTimes(2);
    expect(told()).toEqual(['Joining channel timed out. Please try again.']);
  });

  it('says why it failed, and only to somebody who wanted to join', async () => {
    session.state.next({ kind: 'LeaveState', isTheirWish: true });
    expect(told()).toEqual([]);
    await selection.join();
    session.state.next({ kind: 'SocketReconnecting' });
    await selection.join();
    session.state.next({ kind: 'SocketError', message: 'The channel is closed.' });
    expect(told()).toEqual(['Could not join channel. Please try again.', 'The channel is closed.']);
    expect(selection.state.value.isJoining).toBe(false);
  });

  it.each([
    ['no name', () => selection.setName('  '), 'name', 'You must choose a name.'],
    [
      'a blocked microphone',
      () => {
        microphone = 'permanentlyDenied';
      },
      'microphone',
      'Microphone access is blocked. Please enable it from app settings.',
    ],
    [
      'a refused microphone',
      () => {
        microphone = 'denied';
      },
      'microphone',
      'Microphone permission is required to proceed.',
    ],
  ])('is refused with %s', async (_what, change, missing, words) => {
    change();
    expect(await selection.join()).toBe(missing);
    expect(told()).toEqual([words]);
    expect(session.goTo).not.toHaveBeenCalled();
    AppNotifications.instance.showing.value[0]?.action?.run();
    expect(openSettings).toHaveBeenCalledTimes(words.includes('settings') ? 1 : 0);
  });
});
