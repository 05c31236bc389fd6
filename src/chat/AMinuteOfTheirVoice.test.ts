/*
 * Follows a recording made after a call for help from the first question for the microphone to the
 * last try at sending it. The helpers build a visit, a microphone for tests and a mocked upload,
 * and collect the outcomes in order. Tests then move the clock and disturb one thing: the guest's
 * time, the microphone, a call, the account or the server. What they compare is mainly the
 * uploads, the outcomes and the list of voices under way.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { GuestPass } from '../account/guests/GuestPass.ts';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { microphoneInTest } from '../media/voice/recording/microphoneInTest.fixture.ts';
import { AMinuteOfTheirVoice } from './AMinuteOfTheirVoice.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { voicesUnderWay } from './voicesUnderWay.ts';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/**
 * Starts nothing yet, so a test can change the microphone or the upload before it calls begin().
 * By default the upload succeeds.
 */
function callForHelp() {
  const microphone = microphoneInTest();
  const visit = new AccountVisit({ scopeId: 'harbour-ada', accountId: 'ada', serverId: 'harbour' });
  const upload = vi.spyOn(CustomerChatService.prototype, 'attachSosVoice');
  upload.mockResolvedValue({ kind: 'ok', value: undefined });
  const callIsUp = new Subject<void>();
  const minute = new AMinuteOfTheirVoice(visit, callIsUp);
  const outcomes: string[] = [];
  minute.outcome.subscribe((outcome) => outcomes.push(outcome));
  return { microphone, visit, upload, callIsUp, minute, outcomes };
}

/**
 * Brings a recording for message 7 under way. Number 0 is below the smallest valid id, and 8 comes
 * while 7 is still beginning, so both are turned down without disturbing it.
 */
async function afterACallForHelp() {
  const made = callForHelp();
  const { minute } = made;
  const began = Promise.all([minute.begin(0), minute.begin(7), minute.begin(8)]);
  // The recorder is running at the end of these 500 ms, and the lengths expected below count from
  // there: 12 300 ms later the voice lasts 12 300 ms.
  await pass(500);
  expect(await began).toEqual([false, true, false]);
  expect(voicesUnderWay.value).toEqual([7]);
  return made;
}

it('ends by itself after a minute, and sends once', async () => {
  const { microphone, upload, minute, outcomes } = await afterACallForHelp();
  await pass(30_000);
  // soFar moves in ticks of 200 ms, and 150 of them make exactly 30 000.
  expect([minute.soFar.value, minute.howLoud.value]).toEqual([30_000, 0.5]);
  await pass(30_000);
  // The timer has already ended the recording at 60 000 ms. stopEarly() then finds no minute and
  // returns, so there is no second upload.
  void minute.stopEarly();
  await pass(1000);
  expect(upload.mock.calls).toMatchObject([[7, { durationMs: 60_000, levels: '4'.repeat(56) }]]);
  expect([microphone.isOpen(), minute.isRecording.value, outcomes]).toEqual([false, false, ['sent']]);
});

// The length is the larger of the time left less 10 s and half the time left, at most a minute.
// With 40 s left that is 30 s; with 8 s left the first would be negative, so half counts, 4 s.
it.each([
  [40_000, 30_000],
  [8_000, 4_000],
])(
  'sends what a guest says while the server still takes it: %i ms before their time is up',
  async (...row) => {
    const [left, durationMs] = row;
    const guest_visit = { seconds_left: left / 1000 };
    // Must be set before the recording begins, because the length is worked out once, at that
    // moment.
    GuestVisit.live.next(GuestPass.fromLogin({ guest: true, guest_visit }));
    onTestFinished(() => GuestVisit.live.next(null));
    const { upload, minute, outcomes } = await afterACallForHelp();
    await pass(left - 1_000);
    expect([upload.mock.calls, outcomes]).toMatchObject([[[7, { durationMs: minute.lasts }]], ['sent']]);
    // Half a second goes by before the length is worked out, so it comes out a little below the
    // row's number.
    expect(Math.abs(minute.lasts - durationMs)).toBeLessThan(1_000);
  },
);

type Made = ReturnType<typeof callForHelp>;

it.each<[string, (made: Made) => void]>([
  ['the microphone went', ({ microphone }) => microphone.unplug()],
  ['they spoke to somebody on a call', ({ callIsUp }) => callIsUp.next()],
])('sends what was said until %s', async (_, end) => {
  const made = await afterACallForHelp();
  await pass(12_300);
  end(made);
  // No time is advanced before this check: the recorder is put away in the same go as the event,
  // and only the file is waited for.
  expect(made.microphone.isOpen()).toBe(false);
  await pass(1000);
  expect(made.upload.mock.calls).toMatchObject([[7, { durationMs: 12_300 }]]);
  expect(made.outcomes).toEqual(['sent']);
});

// Each row says what happens while the question for the microphone is open. The limit lies between
// 110 and 130 s. Sleep moves the clock without firing timers, so the time since the question is
// compared as well. A call closes the attempt before there is a minute to send.
it.each<[string, boolean, (made: Made) => unknown]>([
  ['while colleagues expect their voice', true, () => pass(110_000)],
  ['later', false, () => pass(130_000)],
  // Meanwhile no timer runs.
  ['after the phone has slept', false, () => vi.setSystemTime(Date.now() + 600_000)],
  ['on a call that they have answered since', false, ({ callIsUp }) => callIsUp.next()],
])('records whoever allows the microphone %s: %s', async (_, records, meanwhile) => {
  const made = callForHelp();
  const answer = new Subject<'granted'>();
  made.microphone.status.mockResolvedValue('denied');
  vi.spyOn(PlatformPermissions, 'request').mockReturnValue(firstValueFrom(answer));
  const began = made.minute.begin(7);
  // Lets begin() get as far as asking for the permission, so that what follows happens while the
  // question is open.
  await pass(1);
  await meanwhile(made);
  answer.next('granted');
  await pass(1000);
  expect([await began, made.microphone.isOpen()]).toEqual([records, records]);
  // More than a full minute, so a recording that did begin has ended by itself and been uploaded
  // once.
  await pass(61_000);
  expect(made.upload).toHaveBeenCalledTimes(Number(records));
});

// Three ways to the same outcome: a refusal comes back from the upload, a missing file ends it
// before any upload, and the end of the visit puts the recorder away in mid-recording.
it.each<[string, (made: Made) => unknown]>([
  ['the server refuses', ({ upload }) => upload.mockResolvedValue({ kind: 'refused', why: 'other' })],
  ['no file came of it', ({ microphone }) => Object.assign(microphone, { canEncode: false })],
  ['the account goes', ({ visit }) => visit.end()],
])('tells that the voice did not go when %s', async (_, spoil) => {
  const made = await afterACallForHelp();
  spoil(made);
  await pass(61_000);
  expect([made.microphone.isOpen(), made.outcomes]).toEqual([false, ['notSent']]);
  expect(voicesUnderWay.value).toEqual([]);
});

it('keeps nobody waiting for a server in trouble, and sends it again until something is decided', async () => {
  const page = new EventTarget();
  for (const name of ['addEventListener', 'removeEventListener'] as const) {
    // The methods are bound because an EventTarget's methods need it as their receiver, while the
    // code under test calls them on globalThis.
    vi.stubGlobal(name, page[name].bind(page));
  }
  onTestFinished(() => void vi.unstubAllGlobals());
  // dispatchEvent() gives false when a listener prevented the default, hence the negation. Without
  // cancelable, preventDefault() would do nothing and this would always be false.
  const asksBeforeItGoes = () => !page.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  const { visit, upload, outcomes } = await afterACallForHelp();
  upload.mockResolvedValue({ kind: 'unavailable', cooldownSeconds: 0 });
  await pass(61_000);
  // The first failed try already frees whoever waits, so the list is empty although the voice has
  // not gone.
  expect([outcomes, voicesUnderWay.value]).toEqual([['later'], []]);
  expect(asksBeforeItGoes()).toBe(true);
  // By the line that comes back, the phone sets its clock right.
  vi.setSystemTime(Date.now() + 3_600_000);
  // The ten minutes for trying are measured with performance.now(), so a clock that jumps an hour
  // ahead does not use them up.
  await pass(20_000);
  upload.mockResolvedValue({ kind: 'ok', value: undefined });
  await pass(20_000);
  expect(outcomes).toEqual(['later', 'sent']);
  expect(asksBeforeItGoes()).toBe(false);
  // Every try gives the same message number and file, so the set holds one entry.
  expect(new Set(upload.mock.calls.map(([messageId, { file }]) => [messageId, file].join())).size).toBe(1);
  visit.end();
  await pass(60_000);
  expect(outcomes).toHaveLength(2);

  for (const [mayHaveArrived, outcome] of [
    [false, 'notSent'],
    [true, 'unsure'],
  ] as const) {
    const another = await afterACallForHelp();
    another.upload.mockResolvedValue({ kind: 'offline' });
    // Only the first try may have arrived. The later ones fail plainly, yet the outcome stays
    // "unsure", since they cannot show that the first was lost.
    if (mayHaveArrived) another.upload.mockResolvedValueOnce({ kind: 'offline', mayHaveArrived });
    // 671 s cover the minute of recording and the ten minutes of trying.
    await pass(11 * 61_000);
    expect(another.outcomes).toEqual(['later', outcome]);
  }
});
