/*
 * Checks how the two channel state holders deal with slow, failed and overtaken answers. Both ask
 * through a real `GetAllChannelsUseCase` whose source never answers by itself: each question waits
 * in a list until the test answers it by its index. That makes the order of answers a choice of
 * the test, and the length of the list shows how often the server was asked.
 */
import { Subject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { Result } from '../../account/failure.ts';
import type { LiveStateAction, LiveStateChange } from '../../account/LiveStateChange.ts';
import { GetAllChannelsUseCase } from '../list/GetAllChannelsUseCase.ts';
import { ChannelBloc } from './ChannelBloc.ts';
import { ChannelListBloc } from './ChannelListBloc.ts';

/**
 * The id is the position in the list, so the same name has another id when it stands elsewhere.
 */
const named = (...names: string[]) => names.map((name, id) => ChannelEntity.fromRow({ id, name }));
const refused = { ok: false, failure: { kind: 'NetworkFailure', message: 'No network.' } } as const;

/** Channels that answer each question when the test says so. */
function channelsThatWait() {
  const questions: ((answer: Result<ChannelEntity[]>) => void)[] = [];
  const useCase = new GetAllChannelsUseCase({
    getAllChannels: () => new Promise((resolve) => questions.push(resolve)),
  });
  async function answer(question: number, with_: string[] | typeof refused): Promise<void> {
    questions[question]?.(Array.isArray(with_) ? { ok: true, value: named(...with_) } : with_);
    // A timer runs only after the pending promise callbacks, so the state has settled when
    // `answer` returns.
    await new Promise((resolve) => setTimeout(resolve));
  }
  return { useCase, questions, answer };
}

it('ChannelBloc follows the server, and keeps the shown list when a refresh fails', async () => {
  const { useCase, questions, answer } = channelsThatWait();
  const changes = new Subject<LiveStateChange>();
  const hear = (action: LiveStateAction) =>
    changes.next({
      action,
      channelId: null,
      event: { name: 'live:message', eventId: '', sequence: 1, accountId: null, channelId: null, data: {} },
    });
  const bloc = new ChannelBloc(useCase, { changes });

  // Not awaited: it can't finish before question 0 is answered below.
  void bloc.loadChannels();
  expect(bloc.state.value.kind).toBe('ChannelLoading');
  await answer(0, refused);
  expect(bloc.state.value).toEqual({ kind: 'ChannelError', message: 'No network.' });

  hear('messageArrived');
  hear('channelGained');
  // One question from the first load and one from `channelGained`. `messageArrived` changes no
  // channels and asks nothing.
  expect(questions).toHaveLength(2);
  await answer(1, ['Harbour']);
  hear('channelLost');
  await answer(2, refused);
  expect(bloc.state.value).toEqual({ kind: 'ChannelLoaded', channels: named('Harbour') });

  hear('refillNeeded');
  await answer(3, []);
  expect(bloc.state.value.kind).toBe('ChannelEmpty');
  bloc.close();
  hear('refillNeeded');
  // Still the four from before: the load, the gain, the loss and the first refill. After `close` a
  // change asks no more.
  expect(questions).toHaveLength(4);
});

it('ChannelListBloc keeps its channels through a failure, and never takes an older answer for a newer one', async () => {
  const { useCase, answer } = channelsThatWait();
  const bloc = new ChannelListBloc(useCase, async () => []);
  void bloc.loadChannelList();
  await answer(0, ['Harbour']);
  void bloc.loadChannelList();
  await answer(1, refused);
  // The list reports the failure under another kind than the `NetworkFailure` that came in, with
  // the message unchanged.
  const failure = { kind: 'DatabaseFailure', message: 'No network.' };
  expect(bloc.state.value).toEqual({ isLoading: false, channels: named('Harbour'), failure });

  void bloc.loadChannelList();
  void bloc.loadChannelList();
  expect(bloc.state.value).toEqual({ isLoading: true, channels: named('Harbour'), failure: null });
  // The later question, 3, is answered first. When 2 follows with two channels, its answer is
  // dropped, and Gate alone stays.
  await answer(3, ['Gate']);
  await answer(2, ['Harbour', 'Gate']);
  expect(bloc.state.value).toEqual({ isLoading: false, channels: named('Gate'), failure: null });
});

it('ChannelListBloc shows the stored channels while the server takes long, and not after it refused them', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { useCase, questions } = channelsThatWait();
  const bloc = new ChannelListBloc(useCase, async () => named('Harbour'));
  void bloc.loadChannelList();
  // 2900 ms is just short of the wait and 3100 ms just past it, so the stored channels appear
  // between the two, while loading goes on.
  await vi.advanceTimersByTimeAsync(2900);
  expect(bloc.state.value).toEqual({ isLoading: true, channels: [], failure: null });
  await vi.advanceTimersByTimeAsync(200);
  expect(bloc.state.value).toEqual({ isLoading: true, channels: named('Harbour'), failure: null });
  // Answered directly, since `answer` waits for a real timer and would hang while the clock is
  // faked. Advancing by 0 ms lets the promise callbacks run instead.
  questions[0]?.(refused);
  await vi.advanceTimersByTimeAsync(0);
  // Stored channels give way to a refusal, unlike those in the test before, which the server
  // itself had sent.
  expect(bloc.state.value).toMatchObject({ isLoading: false, channels: [] });
});
