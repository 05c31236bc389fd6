/*
 * Plays out how calls and a talk channel take turns on one phone, and what the person is shown or
 * told in between. Tests set the server's view in `here.call`, swap the hooks of the shared
 * `OneVoicePath`, and move time on with `here.pass`. They then look at what `here.held()` reports,
 * at the calls made to `callServiceChannel`, and at toasts and spoken words. The recurring concern
 * is the gap between two services: the call's own must outlast the call until the way back to the
 * channel has been settled. Much of the state lives in singletons, so a test that changes one puts
 * it back.
 */
import { from } from 'rxjs';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { speakCuesWith } from '../channel/sayOutLoud.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { callServiceChannel, type OngoingCallNotice } from '../host/channels/callServiceChannel.ts';
import { ThePhoneIsLocked } from '../host/ThePhoneIsLocked.ts';
import { Connectivity } from '../network/Connectivity.ts';
import { getIt } from '../services.ts';
import { mayTakeTheVoiceFromACall } from '../talk/mayTakeTheVoiceFromACall.ts';
import { AppNotifications, type ToastData, visibleFor } from '../ui/toasts/AppNotifications.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';
import { agreeToEndTheCall } from './agreeToEndTheCall.ts';
import { CallFlow } from './CallFlow.ts';
import { CallLauncher } from './CallLauncher.ts';
import { CallNotifications } from './notices/CallNotifications.ts';
import { IncomingCallWatch } from './notices/IncomingCallWatch.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';
import { onTheValleyChannel } from './onTheValleyChannel.fixture.ts';
import { CallState } from './records/CallState.ts';
import { callsInTest, wireCall } from './screen/CallsInTest.fixture.ts';
import { callQuestions } from './screen/callQuestions.tsx';

let here: Awaited<ReturnType<typeof callsInTest>>;
// Tests overwrite `here.call` and `here.api` as they go, so none may inherit the fixture of the
// one before.
beforeEach(async () => {
  here = await callsInTest();
});

/** On a locked phone, in a call for which they have left their channel. */
async function inThePocket() {
  const { locked } = ThePhoneIsLocked.instance;
  locked.next(true);
  // The lock is a shared subject; left at true, it would follow into later tests.
  onTestFinished(() => locked.next(false));
  const pocket = { isBack: (_is = true) => {}, stopCall: vi.spyOn(callServiceChannel, 'stopCall') };
  // The way back stays open until the test calls `isBack`, with false for a way back that failed.
  // Another call of `comeBackTo` puts a new resolver in place, so `isBack` answers the latest one;
  // before the first it does nothing.
  const comeBackTo = () => new Promise<boolean>((resolve) => (pocket.isBack = (is = true) => resolve(is)));
  OneVoicePath.instance.hooks = { ...onTheValleyChannel, comeBackTo };
  here.call = wireCall('answered');
  here.open(false);
  await here.pass(0);
  // Makes sure that the call really has the voice; otherwise a later "free" would prove nothing.
  expect(here.held()).toEqual(['microphone', 'inCall']);
  return pocket;
}

it.each<[string, () => unknown]>([
  ["the phone's notice", () => void OngoingCall.instance.hangUp()],
  [
    'the other side',
    () => {
      // Here nothing is pressed on this phone: it has to learn of the end from the server's
      // answer, within the 2500 ms that follow.
      here.call = wireCall('ended');
    },
  ],
])(
  "is kept awake until the channel's own service runs, after a call that was ended by %s",
  async (_who, end) => {
    const pocket = await inThePocket();
    end();
    await here.pass(2500);
    // The voice is given up at once, but the service stays, because `comeBackTo` has not been
    // answered yet.
    expect([here.held(), pocket.stopCall.mock.calls.length]).toEqual([['free'], 0]);
    pocket.isBack();
    await here.pass(0);
    expect(pocket.stopCall).toHaveBeenCalledOnce();
  },
);

it('leaves the notice to the next call that is up before the channel is back', async () => {
  const { stopCall } = await inThePocket();
  void OngoingCall.instance.hangUp();
  // Another id and another room make this a second call, not the first one coming back.
  here.call = wireCall('answered', { call_id: '8', rtc_room: 'call-8' });
  here.open(false);
  await here.pass(4000);
  // The way back was never answered, and the service now belongs to call 8, so stopping it would
  // take the notice from a running call.
  expect([OngoingCall.instance.callId, stopCall.mock.calls.length]).toEqual(['8', 0]);
});

it('is kept awake while the next call rings before the channel is back, and then until it is', async () => {
  const updateCall = vi.spyOn(callServiceChannel, 'updateCall');
  const startCall = vi.spyOn(callServiceChannel, 'startCall');
  const pocket = await inThePocket();
  void OngoingCall.instance.hangUp();
  await here.pass(400);
  here.call = wireCall('ringing', { call_id: '8', peer_name: 'Ada' });
  const next = CallFlow.begin(CallState.fromJson(here.call) ?? expect.unreachable(), { incoming: true });
  // The first way back fails while call 8 rings. That settles the wait, yet the ring still needs
  // the service.
  pocket.isBack(false);
  await here.pass(10_000);
  expect(pocket.stopCall).not.toHaveBeenCalled();
  // It doesn't matter whether the notice was started or updated, so the arguments of both are put
  // into one list.
  expect([...startCall.mock.calls, ...updateCall.mock.calls].flat()).toContainEqual({
    callId: '8',
    title: 'Ada',
    line: 'Incoming call',
    muted: false,
  });
  // With the ring over unanswered, the way back is open again, and the service has to wait for a
  // second answer.
  void next.step('ringsNoMore');
  await here.pass(1000);
  expect(pocket.stopCall).not.toHaveBeenCalled();
  pocket.isBack();
  await here.pass(0);
  expect(pocket.stopCall).toHaveBeenCalledOnce();
});

it.each([
  ['the caller has given up', 'cancelled', 'none'],
  ['the caller has heard nobody, and hung up', 'ended', 'wifi'],
] as const)(
  'tells of a missed call where "Answer" was pressed on a dead line, and %s',
  async (_what, status, network) => {
    // The line is dead in both cases, but with "wifi" the phone still believes that it has a
    // network.
    vi.spyOn(Connectivity, 'current').mockReturnValue(network);
    appLifecycle.next('hidden');
    IncomingCallWatch.of(here.api.visit).start(here.api.visit);
    await here.pass(0);
    // Kept so that the line can come back to life after 9 s of failed answers.
    const { answer } = here.api;
    here.api.answer = () => noNetwork;
    CallNotifications.instance.pressed.next({ action: 'answer', callId: '7' });
    await here.pass(9000);
    here.call = wireCall(status);
    here.api.answer = answer;
    await here.pass(6000);
    // Comparing the whole shade also proves that no ringing notice was left beside the missed
    // call.
    expect([here.held(), [...here.shade.values()].map(({ title }) => title)]).toEqual([
      ['free'],
      ['Missed call from Mei'],
    ]);
  },
);

it('is kept awake from "Answer" on, before the channel is left, and until that has come to nothing', async () => {
  // One list for the service and the channel, since it is their order that counts.
  const services: string[] = [];
  vi.spyOn(callServiceChannel, 'startCall').mockImplementation(async ({ line }) => {
    services.push(`call begins: ${line}`);
  });
  vi.spyOn(callServiceChannel, 'stopCall').mockImplementation(async () => void services.push('call ends'));
  vi.spyOn(callQuestions, 'leaveToAnswer').mockResolvedValue(true);
  OneVoicePath.instance.hooks = {
    ...onTheValleyChannel,
    leaveTheChannel: () => services.push('channel is left'),
  };
  const flow = here.open(true);
  await here.pass(0);
  // A ring alone changes nothing while they are still on their channel.
  expect(services).toEqual([]);
  here.api.answer = () => noNetwork;
  void flow.answer();
  await here.pass(22_000);
  // The service has to come first: were the channel left before it, there would be a moment with
  // neither to keep the app awake.
  expect(services).toEqual(['call begins: Connecting…', 'channel is left']);
  await here.pass(60_000);
  // After 82 s in all the answer has been given up. The first two entries are cut off, so exactly
  // one stop may follow.
  expect([flow.stage, services.slice(2)]).toEqual(['putAside', ['call ends']]);
});

it('is kept awake from the press on a call of their own on, before the channel is left', async () => {
  const services: string[] = [];
  vi.spyOn(callServiceChannel, 'startCall').mockImplementation(async ({ title, line }) => {
    services.push(`${title}: ${line}`);
  });
  vi.spyOn(callServiceChannel, 'stopCall').mockImplementation(async () => void services.push('call ends'));
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  vi.spyOn(callQuestions, 'leaveToCall').mockResolvedValue(true);
  OneVoicePath.instance.hooks = {
    ...onTheValleyChannel,
    leaveTheChannel: () => services.push('channel is left'),
  };
  // Holds back the server's answer to the placing. What it resolves to is the function that
  // delivers that answer later.
  const placing = here.api.holdNextAnswer();
  void CallLauncher.confirmAndCall('Mei', 3);
  await here.pass(9000);
  // Both steps were taken while the server had not yet said a word about the call.
  expect(services).toEqual(['Mei: Calling…', 'channel is left']);
  (await placing)(answerWith(here.call));
  await here.pass(9000);
  // Still two entries: the server's answer neither starts the service again nor stops it.
  expect([OngoingCall.instance.flow?.stage, services.length]).toEqual(['calling', 2]);
});

it('leaves room on a dead line for the word that they have hung up', async () => {
  here.call = wireCall('answered');
  here.open(false);
  await here.pass(0);
  // Opening the call may have asked already, so the count is taken from here.
  const before = here.asked('state');
  // A request that never settles, unlike `noNetwork`, keeps its connection busy.
  here.api.answer = () => new Promise(() => {});
  await here.pass(9900);
  // Asking once a second regardless would come to about nine open requests in 9.9 s. Four at most
  // leaves a connection for hanging up.
  expect(here.asked('state') - before).toBeLessThanOrEqual(4);
});

it.each([
  ["the channel's own service runs", 2000, true],
  ['nothing has led back to one for a while', 5000, false],
])(
  'keeps the notice of a call that was killed with its run of the app until %s',
  async (_what, after, runs) => {
    const stopCall = vi.spyOn(callServiceChannel, 'stopCall');
    const talkService = PttSessionServiceController.instance;
    // The subject is shared, and the first case leaves it at true.
    onTestFinished(() => talkService.runs.next(false));
    // A new object knows of no call, just as after a restart of the app.
    new OngoingCall().startListening();
    // Stops 1 ms short of the limit. In the first case the service runs from 1999 ms on and the
    // notice is gone by 2000; in the second, false changes nothing and the wait itself ends at
    // 5000.
    await here.pass(after - 1);
    expect(stopCall).not.toHaveBeenCalled();
    talkService.runs.next(runs);
    await here.pass(1);
    expect(stopCall).toHaveBeenCalledOnce();
  },
);

it.each([
  ['the notice of a call that was killed with its run of the app', 'Mei 00:02', 'Ada Incoming call'],
  ['none where there is no such notice', '', ''],
])('has %s while it rings right after a start', async (_which, before, whileItRings) => {
  // What the phone shows at the moment; empty for no notice.
  const phone = { notice: before };
  const shows = async ({ title, line }: OngoingCallNotice) => {
    phone.notice = `${title} ${line}`;
  };
  vi.spyOn(callServiceChannel, 'startCall').mockImplementation(shows);
  // An update changes a notice that is there but creates none, which is why the second case stays
  // empty while it rings.
  vi.spyOn(callServiceChannel, 'updateCall').mockImplementation(
    async (call) => void (phone.notice && shows(call)),
  );
  vi.spyOn(callServiceChannel, 'stopCall').mockImplementation(async () => {
    phone.notice = '';
  });
  here.call = wireCall('ringing', { call_id: '8', peer_name: 'Ada' });
  const started = new OngoingCall();
  const next = here.open(true);
  // Of the call before: it was pressed while nothing ran.
  vi.spyOn(callServiceChannel, 'consumePendingAction').mockImplementation(async () => {
    // The new call is taken while the old press is still being read. "mute" therefore arrives when
    // call 8 is already there, and must not be applied to it.
    started.take(next);
    return 'mute';
  });
  started.startListening();
  await here.pass(20_000);
  expect([next.stage, started.muted.value, phone.notice]).toEqual(['ringing', false, whileItRings]);

  // Only the getter is faked, so the notice can be checked for this stage without answering.
  const answering = vi.spyOn(next, 'stage', 'get').mockReturnValue('answering');
  started.show(next);
  // Holds for both cases: from answering on there has to be a notice, even where the ring had
  // none.
  expect(phone.notice).toBe('Ada Connecting…');
  await started.free(next);
  expect(phone.notice).toBe('');
  answering.mockRestore();
});

describe('whoever has left their channel for a call', () => {
  const onNone = 'You are on no channel now. Open the app to go back to Valley.';
  const spoken: string[] = [];
  const comeBackTo = vi.fn(async () => true);
  const isOnAChannel = vi.fn(() => true);
  // A whole call, from open to 1 s after hanging up. Tests that count seconds have to add that
  // last one.
  const hasACall = async (lasts = 0) => {
    here.call = wireCall('answered');
    here.open(false);
    await here.pass(lasts);
    // The hook for leaving does nothing here, so the test itself says that they are on no channel
    // any more.
    isOnAChannel.mockReturnValue(false);
    void OngoingCall.instance.hangUp();
    await here.pass(1000);
  };
  const lookAway = async () => {
    // Coming into view first makes the "hidden" after it a fresh look away, also when this runs
    // twice in a row.
    appLifecycle.next('resumed');
    appLifecycle.next('hidden');
    await here.pass(0);
  };

  beforeEach(() => {
    // Emptied in place, because the tests compare this very array.
    spoken.length = 0;
    // A reset drops the counted calls and the answers of the test before, so the usual answer has
    // to be given again.
    comeBackTo.mockReset().mockResolvedValue(true);
    isOnAChannel.mockReset().mockReturnValue(true);
    OneVoicePath.instance.hooks = { ...onTheValleyChannel, isOnAChannel, comeBackTo };
    speakCuesWith(async (words) => spoken.push(words));
    // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
    return () => speakCuesWith(null);
  });

  it.each([1, 2])(
    'is brought back as soon as they do not look, also after calls in a row (%i)',
    async (calls) => {
      for (let call = 0; call < calls; call++) await hasACall();
      await here.pass(20_000);
      // While they look at the app, the choice is theirs, even for 20 s.
      expect(comeBackTo).not.toHaveBeenCalled();
      await lookAway();
      // One way back, also after two calls, and nothing is spoken when it succeeds.
      expect([comeBackTo.mock.calls, spoken]).toEqual([[[{ id: '11', name: 'Valley' }]], []]);
    },
  );

  it('is not brought back while their next call is being placed, but as soon as that has come to nothing', async () => {
    await hasACall();
    vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
    const placing = here.api.holdNextAnswer();
    void CallLauncher.confirmAndCall('Mei', 3);
    await here.pass(0);
    await lookAway();
    expect(comeBackTo).not.toHaveBeenCalled();
    // The placing fails. They are still looking away, so the way back has to start without another
    // change of the lifecycle.
    (await placing)(noNetwork);
    await here.pass(0);
    expect(comeBackTo).toHaveBeenCalledOnce();
  });

  it('is kept awake from the next ring on: the phone may be put away unanswered', async () => {
    await hasACall();
    const startCall = vi.spyOn(callServiceChannel, 'startCall');
    const stopCall = vi.spyOn(callServiceChannel, 'stopCall');
    here.call = wireCall('ringing', { call_id: '8' });
    const next = here.open(true);
    // With the channel already left, no other service is running, so the ring itself has to start
    // one.
    expect(startCall).toHaveBeenCalledOnce();
    await lookAway();
    let isBack = () => {};
    comeBackTo.mockReturnValue(new Promise((resolve) => (isBack = () => resolve(true))));
    void next.step('ringsNoMore');
    await here.pass(1000);
    // The way back has been asked for but not answered, and the service bridges that time.
    expect([comeBackTo.mock.calls.length, stopCall.mock.calls.length]).toEqual([1, 0]);
    isBack();
    await here.pass(0);
    expect(stopCall).toHaveBeenCalledOnce();
  });

  it('is not asked whether they go back while they are on the next call, but after it', async () => {
    await hasACall();
    isOnAChannel.mockReturnValue(false);
    here.call = wireCall('answered', { call_id: '8' });
    const next = here.open(false);
    await here.pass(0);
    // A question about the channel would be in the way during a call.
    expect(here.told()).not.toContain('Go back to Valley?');
    void next.hangUp();
    await here.pass(0);
    expect(here.told()).toContain('Go back to Valley?');
  });

  it('reads who needed help there as they left', async () => {
    const mei = { room: '11', name: 'Mei', socketId: 's-mei', latitude: null, longitude: null };
    const { sosCalls } = getIt.get(SocketBloc);
    sosCalls.next([mei]);
    // Leaving empties the list of calls for help, so the names have to be read before this hook
    // runs.
    const leaveTheChannel = () => sosCalls.next([]);
    OneVoicePath.instance.hooks = { ...onTheValleyChannel, isOnAChannel, leaveTheChannel };
    const toasts = AppNotifications.instance;
    const offers = () => toasts.showing.value.map((toast) => [toast.message, visibleFor(toast, false)]);
    await hasACall();
    expect(offers()).toEqual([['Mei needed help on Valley. Go back?', 8000]]);
    // On a small phone there is one place, and whoever tries another channel reads why that doesn't take them.
    onTestFinished(toasts.showAtMost(1));
    // The key is what lets `takeBack` remove this toast again further down.
    toasts.error('The channel could not be joined.', { dedupeKey: 'why' });
    expect(here.told()).toEqual(['The channel could not be joined.']);
    toasts.takeBack('why');
    // On the way back, they are called again.
    isOnAChannel.mockReturnValue(true);
    await hasACall();
    // The list is empty by now, so Mei's name was kept from the first time they left.
    expect(offers()).toEqual([['Mei needed help on Valley. Go back?', 8000]]);
    // Drops what was kept. The next leaving reads the empty list, and the offer names nobody.
    OneVoicePath.instance.forgetTheChannelLeft();
    isOnAChannel.mockReturnValue(true);
    await hasACall();
    expect(offers()).toEqual([['Go back to Valley?', 8000]]);
  });

  it.each<[string, (offer: ToastData) => unknown, string[]]>([
    ['has let the offer pass', () => {}, ['nobodyAnswers']],
    ['has said yes', ({ action }) => action?.run(), ['goBackTo']],
    ['has put it away', ({ news }) => news?.wasPutAway?.(), ['giveUpTheChannel']],
  ])('is led where they belong once the card has gone, who %s', async (_who, answer, then) => {
    const done: string[] = [];
    const note = (what: string) => () => void done.push(what);
    OneVoicePath.instance.hooks = {
      ...onTheValleyChannel,
      isOnAChannel,
      comeBackTo,
      goBackTo: note('goBackTo'),
      nobodyAnswers: note('nobodyAnswers'),
      giveUpTheChannel: note('giveUpTheChannel'),
    };
    await hasACall();
    const toasts = AppNotifications.instance;
    const [offer] = toasts.showing.value;
    // Narrows the type, and gives a clearer failure than an undefined toast would.
    if (!offer) return expect.fail('Nothing is offered.');
    answer(offer);
    // The card goes after the answer, so what happens on its removal must already take that answer
    // into account.
    toasts.remove(offer.id);
    await lookAway();
    expect(done).toEqual(then);
    // Looking away still leads back after a yes or no answer at all, but not once the channel has
    // been given up.
    expect(comeBackTo).toHaveBeenCalledTimes(then[0] === 'giveUpTheChannel' ? 0 : 1);
  });

  it('is led back 8 s after the call where a call for help has the place of the offer, and after each call anew', async () => {
    const nobodyAnswers = vi.fn();
    OneVoicePath.instance.hooks = { ...onTheValleyChannel, isOnAChannel, nobodyAnswers };
    const toasts = AppNotifications.instance;
    await hasACall();
    toasts.critical('Mei needs help', 'sos');
    expect(here.told()).toEqual(['Go back to Valley?', 'Mei needs help']);
    // Well past 8 s, but with two places the offer is still on show.
    await here.pass(10_000);
    // They can still answer it.
    expect(nobodyAnswers).not.toHaveBeenCalled();
    onTestFinished(toasts.showAtMost(1));
    // With one place the call for help pushes the offer out. The 8 s are long over, so nobody is
    // waited for any longer.
    expect([here.told(), nobodyAnswers.mock.calls.length]).toEqual([['Mei needs help'], 1]);

    await hasACall();
    await here.pass(5000);
    // This call begins 6 s after the one before was hung up, so that one's 8 s never run out.
    await hasACall(10_000);
    // 1 s inside `hasACall` and 6.9 s here make 7.9 s since the last call; the 100 ms below
    // complete the eight.
    await here.pass(6900);
    expect(nobodyAnswers).toHaveBeenCalledOnce();
    await here.pass(100);
    expect(nobodyAnswers.mock.calls).toEqual(Array(2).fill([{ id: '11', name: 'Valley' }]));
  });

  it('no longer reads that they have left it once they are back', async () => {
    await hasACall();
    expect(here.told()).toEqual(['Go back to Valley?']);
    OneVoicePath.instance.forgetTheChannelLeft();
    expect(here.told()).toEqual([]);
  });

  it('hears once that they are on none where nothing leads back', async () => {
    comeBackTo.mockResolvedValue(false);
    await hasACall();
    await lookAway();
    await lookAway();
    // Each look away tries again, but the sentence is not repeated.
    expect([comeBackTo.mock.calls.length, spoken]).toEqual([2, [onNone]]);
  });

  it('hears nothing of it while the next call rings, and hears it no more once one does', async () => {
    const over = vi.fn();
    speakCuesWith(async (words, { until }) => {
      spoken.push(words);
      // `until` ends the spoken words. An emission from it is counted as the moment they are cut
      // off.
      from(until ?? []).subscribe(over);
    });
    let isTold = () => {};
    comeBackTo.mockReturnValue(new Promise((answer) => (isTold = () => answer(false))));
    await hasACall();
    await lookAway();
    // The ring comes between the question and its answer, so the failure becomes known at a time
    // when nothing may be said.
    ActiveCallGuard.instance.ringing('8');
    isTold();
    await here.pass(0);
    expect(spoken).toEqual([]);
    comeBackTo.mockResolvedValue(false);
    ActiveCallGuard.instance.ended('8');
    await here.pass(0);
    // The news was put off, not lost: it is spoken when the ring ends, and nothing has cut it
    // short yet.
    expect([spoken, over.mock.calls.length]).toEqual([[onNone], 0]);
    // The next ring makes `until` emit, which silences the sentence if it is still being spoken.
    ActiveCallGuard.instance.ringing('9');
    expect(over).toHaveBeenCalledOnce();
  });
});

describe('whoever has agreed to end a call for a channel', () => {
  const placeACall = () =>
    CallFlow.begin(CallState.toBePlaced({ peer_id: 3, peer_name: 'Mei' }), { incoming: false });

  it('is not called back by it, though the server has named it only since', async () => {
    const flow = placeACall();
    // Agreeing ends nothing yet; it gives back the function that does.
    const end = await agreeToEndTheCall('Valley', async () => true);
    // The call gets its id after the agreement, so the ending has to hold on to the call itself
    // and not to the id it had then.
    await flow.place((calls) => calls.start(3));
    expect(flow.callId).toBe('7');
    end?.();
    expect(here.held()).toEqual(['free']);
  });

  it('is asked about the next one, too, and keeps the channel to go back to until then', async () => {
    const forget = vi.spyOn(OneVoicePath.instance, 'forgetTheChannelLeft');
    placeACall();
    const endTheCall = vi.fn(async () => true);
    // A second call begins while the first question is open. The yes was for the first, so it
    // can't count for this one.
    endTheCall.mockImplementationOnce(async () => placeACall() !== null);
    // Says yes only if the channel left has not been forgotten by the time of the second question.
    endTheCall.mockImplementationOnce(async () => forget.mock.calls.length === 0);
    expect(await mayTakeTheVoiceFromACall('Valley', { endTheCall })).toBe(true);
    expect([endTheCall.mock.calls.length, here.held()]).toEqual([2, ['free']]);
  });

  it('is asked no more where they call for help meanwhile: nobody hears them before they are there', async () => {
    placeACall();
    const endTheCall = vi.fn(async () => true);
    endTheCall.mockImplementationOnce(async () => {
      placeACall();
      // Their own call for help is waiting to go out, and a second question would delay it.
      getIt.get(SocketBloc).ownSos.next({ kind: 'waiting' });
      return true;
    });
    expect(await mayTakeTheVoiceFromACall('Valley', { endTheCall })).toBe(true);
    // Asked once, yet the voice is free: the second call was ended as well.
    expect([endTheCall.mock.calls.length, here.held()]).toEqual([1, ['free']]);
  });
});
