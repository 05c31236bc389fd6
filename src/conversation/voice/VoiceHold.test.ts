/*
 * Drives VoiceHold without any button, against a microphone, a clock and an account made for
 * tests. Each test starts a hold, lets time pass and ends it in some way, then compares what was
 * sent, what the toasts said and whether the microphone closed. Sound begins 500 ms after the
 * start, so the expected lengths are that much shorter than the time that passed.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { sayWhatWasCutOff } from '../../account/visit/sayIfCutOff.ts';
import '../../ui/texts/homeTexts.ts';
import { microphoneInTest } from '../../media/voice/recording/microphoneInTest.fixture.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { type SpokenMessage, VoiceHold } from './VoiceHold.ts';
import { whenItWasSaid } from './whenItWasSaid.ts';

let visit: AccountVisit;

// Each test gets a fresh account; its visit is kept for the test that ends the page.
beforeEach(async () => {
  ({ visit } = await AccountInTest.start());
});

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

function holdTheButton() {
  const microphone = microphoneInTest();
  const sent: SpokenMessage[] = [];
  // The spy records the calls and still lets them through.
  const toast = vi.spyOn(AppNotifications.instance, 'show');
  const hold = new VoiceHold((spoken) => sent.push(spoken));
  return { microphone, sent, toast, hold };
}

it('sends what was said with its length and shape, also after sliding away and back', async () => {
  const { microphone, sent, hold } = holdTheButton();
  void hold.start();
  await pass(1500);
  microphone.loudness = 60;
  // Cancelling begins beyond a distance of 90: 91 sets it, and exactly 90 takes it back.
  hold.movedAway(91);
  expect(hold.recording.value).toEqual({ seconds: 1, cancelling: true, isHeld: true });
  hold.movedAway(90);
  await pass(1000);
  void hold.letGo();
  expect(microphone.isOpen()).toBe(false);

  // The next hold does not disturb the file that is being finished.
  void hold.start();
  await pass(100);
  // 1000 ms were quiet and 1000 loud, so the 56 levels split into 28 of '0' and 28 of '9'. Sliding
  // away did not interrupt the recording.
  expect(sent).toMatchObject([{ durationMs: 2000, levels: '0'.repeat(28) + '9'.repeat(28) }]);
  expect(sent[0]?.file.name).toMatch(/^said-\d+\.m4a$/);
});

it('lets the next start say that a voice note may not have arrived whose page ended before it was a file', async () => {
  const { sent, toast, hold } = holdTheButton();
  void hold.start();
  await pass(3000);
  void hold.letGo();
  // No time passes after letting go, so the visit ends before the file is ready. The new visit is
  // built from the ended one, and finds there what was cut off.
  visit.end();
  sayWhatWasCutOff(new AccountVisit(visit));
  expect([sent, toast.mock.calls[0]?.[0]]).toEqual([[], 'This may not have arrived: a voice note.']);
});

type Held = ReturnType<typeof holdTheButton>;

// Each row gives the time before the end, the end itself and the words of the toast, null for
// none. At 200 ms the microphone is still opening, at 450 no sound has come, and 1400 leaves 900
// ms, which is too short to send.
it.each<[string, number, (held: Held) => unknown, RegExp | null]>([
  ['let go while the microphone opens', 200, ({ hold }) => hold.letGo(), null],
  ['let go before the first sound', 450, ({ hold }) => hold.letGo(), null],
  ['let go after 0.9 seconds', 1400, ({ hold }) => hold.letGo(), null],
  ['let go far away', 3000, ({ hold }) => [hold.movedAway(91), hold.letGo()], null],
  ['robbed of its microphone', 3000, ({ microphone }) => microphone.unplug(), /was not sent/],
  ['cut off by the end of the session', 3000, () => AccountVisit.current.next(null), /was not sent/],
  [
    'not made into a file',
    3000,
    ({ hold, microphone }) => [Object.assign(microphone, { canEncode: false }), hold.letGo()],
    /could not be recorded/,
  ],
])('closes the microphone and sends nothing when it is %s', async (_, after, end, words) => {
  const held = holdTheButton();
  void held.hold.start();
  await pass(after);
  end(held);
  await pass(2000);
  expect([held.microphone.isOpen(), held.hold.recording.value, held.sent]).toEqual([false, null, []]);
  // Without a toast the joined text is empty, which /^$/ demands; a row with null therefore fails
  // on any message.
  expect(held.toast.mock.calls.map(([text]) => text).join()).toMatch(words ?? /^$/);
});

// The first round ends with a press and sends 2500 ms; the ten seconds after leaving add nothing.
// The second is dropped and yields the single toast instead.
it('keeps for a second press what was said without a finger, and tells of it where none can come', async () => {
  const { microphone, sent, toast, hold } = holdTheButton();
  for (const end of [() => hold.letGo(), () => hold.drop()]) {
    void hold.start({ isHeld: false });
    await pass(3000);
    hold.leave();
    expect(microphone.isOpen()).toBe(false);
    await pass(10_000);
    void end();
    await pass(200);
  }
  expect(sent).toMatchObject([{ durationMs: 2500 }]);
  expect(toast.mock.calls.map(([text]) => text)).toEqual([expect.stringMatching(/was not sent/)]);
});

it('opens no microphone when the finger has left to answer the question for it', async () => {
  const { microphone, hold } = holdTheButton();
  const answer = new Subject<'granted'>();
  microphone.status.mockResolvedValue('denied');
  // firstValueFrom subscribes right here, before the answer is given. A Subject repeats nothing to
  // latecomers, so a later subscription would miss it.
  vi.spyOn(PlatformPermissions, 'request').mockReturnValue(firstValueFrom(answer));
  void hold.start();
  await pass(100);
  hold.cancel();
  // The permission arrives after the cancel, and must not revive the hold.
  answer.next('granted');
  await pass(2000);
  expect([microphone.isOpen(), hold.recording.value]).toEqual([false, null]);
});

// Months count from 0, so 2 is March. Seen from 00:10 on the 30th, 23:59 on the 29th is 11 minutes
// ago and yet yesterday, while a note 24 hours and 11 minutes old already gets its date. A null
// time gives an empty text.
it('names the day of a note by the calendar', () => {
  const times = [
    new Date(2026, 2, 30, 0, 5),
    new Date(2026, 2, 29, 23, 59),
    new Date(2026, 2, 28, 23, 59),
    null,
  ];
  expect(times.map((at) => whenItWasSaid(at, new Date(2026, 2, 30, 0, 10)))).toEqual([
    'at 00:05',
    'yesterday at 23:59',
    'on 2026/03/28',
    '',
  ]);
});
