/*
 * Checks what a person is told, by toast or aloud, as their SOS moves from one state to the next.
 * A single followOwnSos() listens for the whole run, to subjects that the tests push by hand; what
 * it does is read from the toasts showing and from the mocked speech. Since the subjects and the
 * toasts are shared, each test depends on beforeEach and on its own tidying up. Most rules hang on
 * the state before, so the order of the pushes is the test.
 */
import { BehaviorSubject, from, Subject } from 'rxjs';
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { sayOutLoud, sayOverTheMicrophone } from '../../channel/sayOutLoud.ts';
import { OwnSos, type OwnSosKind } from '../../channel/sos/OwnSos.ts';
import type { SosEventSubmissionState } from '../../channel/sos/SosEventSubmissionState.ts';
import type { VoiceWay } from '../../channel/sound/VoiceWay.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { builtIn } from '../../voice/AudioOutputOption.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { followOwnSos } from './followOwnSos.ts';

// Nothing is really spoken, and no action on the SOS is carried out. The mocks only record their
// calls.
vi.mock('../../channel/sayOutLoud.ts');
vi.mock('./ownSosActions.ts');

const ownSos = new BehaviorSubject(OwnSos.none);
const isAlone = new BehaviorSubject(false);
const voiceWay = new BehaviorSubject<VoiceWay>('open');
const sosSubmission = new Subject<SosEventSubmissionState>();
const channel = { sosSubmission, isMyPlaceElsewhere: false, sos: { isOnTheAir: true } };
const becomes = (kind: Exclude<OwnSosKind, 'notSent'>) => ownSos.next({ kind });
/**
 * What is on the screen now, in order: the title where a toast has one, else its message.
 */
const read = () => AppNotifications.instance.showing.value.map(({ title, message }) => title ?? message);

// The services are registered before followOwnSos() runs, so it finds these subjects and not real
// ones. A host is announced as well, for the toasts to show.
beforeAll(() => {
  getIt.lazySingleton(SocketBloc, () => ({ ownSos, isAlone, voiceWay }) as never);
  getIt.lazySingleton(SocketRepository, () => channel as never);
  const [takesLeave, following] = [AppNotifications.instance.hostIsPresent(), followOwnSos()];
  afterAll(() => {
    takesLeave();
    following.unsubscribe();
  });
});
// Signed out and without an SOS. A test that needs somebody signed in has to set a visit itself.
beforeEach(() => {
  AccountVisit.current.next(null);
  ownSos.next(OwnSos.none);
});

it('tells whoever finds the sign-in page that their SOS has stopped, and nobody who signs in after them', () => {
  becomes('live');
  becomes('stopped');
  // Going back to "none" must not take the toast away; only the new visit does.
  ownSos.next(OwnSos.none);
  expect(read()).toEqual(['Your SOS has stopped']);
  AccountVisit.current.next(new AccountVisit({ scopeId: 'mei', accountId: '3', serverId: '' }));
  expect(read()).toEqual([]);
});

// An error from before the SOS is held back while it runs, be it 5 or 60 seconds old. One that
// comes up during the SOS is shown.
it.each([5, 60])('is no time for what went wrong %i s before: it would pass for news of it', (time) => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    AppNotifications.instance.clear();
  });
  // The app is hidden through the minute that follows, and the newer error is still there on
  // return.
  appLifecycle.next('hidden');
  AppNotifications.instance.error('No answer came. Try again.');
  vi.advanceTimersByTime(time * 1000);
  becomes('live');
  AppNotifications.instance.error('You are offline.');
  // They had the phone in their pocket for a while: this is about what they do now.
  vi.advanceTimersByTime(60_000);
  becomes('unconfirmed');
  appLifecycle.next('resumed');
  expect(read()).toEqual(['You are offline.']);
  // Nor for the answer to their press of "End SOS", or for news of the next one.
  becomes('none');
  // Just short of five seconds after the end, the old error must still wait. The next SOS then
  // starts, and the wait begins anew with its end.
  vi.advanceTimersByTime(4_900);
  expect(read()).toEqual(['You are offline.']);
  becomes('live');
  vi.advanceTimersByTime(10_000);
  expect(read()).toEqual([]);
  becomes('none');
  vi.advanceTimersByTime(4_900);
  expect(read()).toEqual([]);
  // 4,900 and 100 make five seconds since the last end: now the held error may show.
  vi.advanceTimersByTime(100);
  expect(read()).toEqual(['No answer came. Try again.']);
});

it('says that an SOS was acknowledged only as long as it is on, and so of its end', () => {
  AccountVisit.current.next(new AccountVisit({ scopeId: 'amara', accountId: '1', serverId: '' }));
  const acknowledged = (type: 'start' | 'end') =>
    sosSubmission.next({ type, status: 'acknowledged', message: type });
  becomes('live');
  acknowledged('start');
  expect(read()).toEqual(['start']);
  becomes('stopped');
  // The answer to the start comes too late, as the SOS has stopped. It is dropped, and the earlier
  // toast is gone too, while the answer to the end still fits.
  acknowledged('start');
  expect(read()).toEqual([]);
  acknowledged('end');
  expect(read()).toEqual(['end']);
  // They call again, or go on calling from another device, and are not to take it for the end of that.
  for (const kind of ['counting', 'sending'] as const) {
    becomes(kind);
    // While counting, neither answer may show. While sending, only the one to an end is tried, as
    // that would sound like the end of the new call.
    for (const type of ['start', 'end'] as const)
      if (kind === 'counting' || type === 'end') acknowledged(type);
    expect(read()).toEqual([]);
  }
  becomes('none');
  // The same person is calling from another device, so "end" would be wrong although this one is
  // at "none".
  channel.isMyPlaceElsewhere = true;
  acknowledged('end');
  expect(read()).toEqual([]);
  channel.isMyPlaceElsewhere = false;
});

// The columns are the state before "live", how long it lasts in ms, the one output there is, and
// how often something is said. 15,000 is just long enough for a break, 14,000 is not.
it.each([
  ['into a headset', 'waiting', 0, builtIn('bluetooth'), 1],
  ['never out of a loudspeaker', 'waiting', 0, builtIn('speaker'), 0],
  ['not to somebody who was told nothing else', 'sending', 0, builtIn('bluetooth'), 0],
  ['also after a longer break', 'unconfirmed', 15_000, builtIn('bluetooth'), 1],
  ['not after a short one, of which they heard nothing', 'unconfirmed', 14_000, builtIn('bluetooth'), 0],
] as const)(
  'tells whoever heard that nobody may know when they are heard, %s',
  async (_how, before, lasts, output, times) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    vi.spyOn(AudioRouteController.instance, 'availableOutputs').mockResolvedValue([output]);
    vi.mocked(sayOverTheMicrophone).mockClear();
    becomes('sending');
    becomes(before);
    vi.advanceTimersByTime(lasts);
    becomes('live');
    // Ending and going live again must add no second message, so the count covers both times.
    becomes('none');
    becomes('live');
    // No time passes, but the promise with the outputs gets to settle, and only then can anything
    // be said.
    await vi.advanceTimersByTimeAsync(0);
    expect(sayOverTheMicrophone).toHaveBeenCalledTimes(times);
  },
);

it('tells whoever waited with a headset whether they can speak, and when that changes', async () => {
  vi.useFakeTimers();
  vi.spyOn(AudioRouteController.instance, 'availableOutputs').mockResolvedValue([builtIn('bluetooth')]);
  const said = vi.mocked(sayOverTheMicrophone).mockClear();
  onTestFinished(() => {
    vi.useRealTimers();
    isAlone.next(false);
    voiceWay.next('open');
  });
  for (const alone of [false, true]) {
    isAlone.next(alone);
    becomes('waiting');
    becomes('live');
    await vi.advanceTimersByTimeAsync(0);
  }
  // Takes the recorded calls out as it reads them, so each check sees only what was said since the
  // last one.
  const heard = () => said.mock.calls.splice(0).map(([key]) => key);
  expect(heard()).toEqual(['sos.confirmedAloud', 'sos.alone']);

  isAlone.next(false);
  // Live, but with no word yet on whether the voice gets through: nothing may be said until that
  // is known.
  voiceWay.next('closed');
  becomes('waiting');
  becomes('live');
  await vi.advanceTimersByTimeAsync(1_900);
  expect(heard()).toEqual([]);
  const takenBack: string[] = [];
  // From here on the mock also follows "until" and notes when a sentence is called off, which the
  // plain mock would not show.
  said.mockImplementation(async (key, { until } = {}) => {
    from(until ?? []).subscribe(() => takenBack.push(key));
    return true;
  });
  // Six changes give three sentences: two say what is wrong, the last that they can speak. The
  // "refused" after it adds none.
  for (const way of ['noMicrophone', 'refused', 'blocked', 'opening', 'open', 'refused'] as const) {
    voiceWay.next(way);
    await vi.advanceTimersByTimeAsync(1_900);
  }
  expect(heard()).toEqual(['sos.noMicrophoneHint', 'sos.noVoiceHint', 'sos.confirmedAloud']);
  // Else the last one would wait behind them, and be forgotten.
  expect(takenBack.slice(0, 2)).toEqual(['sos.noMicrophoneHint', 'sos.noVoiceHint']);
});

// Only the step from "counting" to "none" is a cancelling. From "sending" it is an end, and no
// such toast may show.
it('says that an SOS was taken back, until the next one counts down', () => {
  AccountVisit.current.next(new AccountVisit({ scopeId: 'amara', accountId: '1', serverId: '' }));
  becomes('counting');
  becomes('none');
  expect(read()).toEqual(['SOS cancelled.']);
  becomes('counting');
  expect(read()).toEqual([]);
  becomes('sending');
  becomes('none');
  expect(read()).toEqual([]);
});

it('leaves no notification of an SOS that was ended in another way than by its headset', () => {
  AccountVisit.current.next(new AccountVisit({ scopeId: 'amara', accountId: '1', serverId: '' }));
  const clear = vi.spyOn(SystemNotices.instance, 'clearOwnSos').mockResolvedValue();
  becomes('counting');
  becomes('live');
  // Going live must leave the notification alone, as it is still about this SOS. It is cleared
  // once, at the end.
  expect(clear).not.toHaveBeenCalled();
  becomes('none');
  expect(clear).toHaveBeenCalledOnce();
});

it('tells whoever doesn’t look that nobody hears their SOS any more, once a break is no short one', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const said = vi.mocked(sayOutLoud).mockClear();
  voiceWay.next('closed');
  // The first break is over after 14 seconds, when the loop goes live again, and stays
  // unmentioned. The second lasts a minute and is told once.
  for (const lasts of [14_000, 60_000]) {
    becomes('live');
    becomes('unconfirmed');
    vi.advanceTimersByTime(lasts);
  }
  // Not that it may never have got out.
  expect(said.mock.calls).toEqual([['sos.unconfirmedHint', expect.anything()]]);
});
