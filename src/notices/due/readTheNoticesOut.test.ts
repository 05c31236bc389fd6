/*
 * Checks which notices are chosen for the voice, how they are worded and which options go with
 * them. The first two tests give `readTheNoticesOut` a mock in place of the speech service and
 * look at the arguments of its last call. The last two use the service from `speechInTest` under
 * fake timers: they hold the air, change settings or stop notices while words are waiting, and
 * then look at what was heard.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { SaidMarks } from '../../speech/SaidMarks.ts';
import { pass, speechInTest } from '../../speech/SpeechInTest.fixture.ts';
import { ANoticeThatWasStopped } from '../ANoticeThatWasStopped.ts';
import { aNotice } from '../aNotice.fixture.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { readTheNoticesOut } from './readTheNoticesOut.ts';

/**
 * Gives the arguments of the last call to the voice, or undefined where nothing was to be said.
 * Notice 9 counts as heard in each case.
 */
async function askedToSay(...notices: Partial<NoticeItemEntity>[]) {
  const marks = new SaidMarks(await signedInPrefs(), 'own');
  await marks.noteSaidOnce('notice:9');
  const speakNotification = vi.fn();
  // The case's own fields are spread last, so that one can turn `speakRequested` off again.
  const all = notices.map((notice) => aNotice({ speakRequested: true, ...notice }));
  await readTheNoticesOut(all, { speakNotification, readsNoticesOf: () => true }, marks);
  return speakNotification.mock.lastCall;
}

it.each([
  ['Ready?', 'We go at six.', 'Ready? We go at six.'],
  ['Gate  closed!', 'gate closed, use the lane.', 'gate closed, use the lane.'],
  ['Gate', 'Gates are closed.', 'Gate. Gates are closed.'],
  ['در', 'درها بسته', 'در. درها بسته'],
  ['Drill', '', 'Drill.'],
])('reads "%s" with "%s"', async (title, description, words) => {
  expect((await askedToSay({ title, description }))?.[0].text).toBe(`Channel notice. ${words}`);
});

it('leaves out what was heard or does not ask for it, and is as urgent as the most urgent of the rest', async () => {
  const leftOut = [{ uniqueId: ' notice- 9 ' }, { speakRequested: false }];
  expect(await askedToSay(...leftOut)).toBeUndefined();
  const first = { uniqueId: 'notice-7', serverSpeech: true };
  // The text comes from notice-7, the first that is left, while `critical` comes from the second:
  // the words and the urgency may belong to different notices.
  expect(await askedToSay(...leftOut, first, { priority: 'critical' })).toEqual([
    { source: 'channelNotice', text: 'Channel notice. Drill. There is 1 more unread notice.' },
    {
      isSystem: false,
      noticeIds: ['notice-7', 'notice-1'],
      priority: 'critical',
      expiresAt: null,
      serverSpeech: 'news/7',
    },
  ]);
});

it('reads what the person listens to, and what they may not silence', async () => {
  vi.useFakeTimers();
  // Runs also after a failed expectation, so the fake clock can't leak into the next test.
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks());
  const store = await signedInPrefs();
  const { air, heard, tts } = speechInTest(store);
  const { settings } = tts;
  // Each round gets ids of its own, so nothing remembered about an earlier notice decides a later
  // round.
  let lastId = 0;
  const come = async () => {
    const [gate, storm] = [{ title: 'Gate' }, { title: 'Storm', systemName: 'Harbour Watch' }].map((one) =>
      aNotice({ ...one, uniqueId: `notice-${++lastId}`, speakRequested: true }),
    );
    // Not awaited, because the words may be waiting for time that passes only when `pass` moves
    // the fake clock.
    if (gate && storm) void readTheNoticesOut([gate, storm], tts, new SaidMarks(store, 'own'));
    await pass(5000);
    // Empties the list as it returns it, so each round sees just its own sentences.
    return heard.splice(0);
  };
  expect(await come()).toEqual(['Channel notice. Gate. There is 1 more unread notice.']);

  air.hold('call', 'microphoneOpen');
  await come();
  // Turned off while the words wait for the air: they are dropped. Storm is not read instead,
  // since Gate is not over, and that alone would start a second reading.
  await settings.setNoticesEnabled(false);
  air.hold('call', null);
  await pass(5000);
  expect(heard).toEqual([]);

  // Gate is now filtered out before the count, so Storm comes first and no others are mentioned.
  expect(await come()).toEqual(['Channel notice. Storm.']);
  await settings.setOperatorAlertsEnabled(false);
  expect(await come()).toEqual([]);
  await settings.setNoticesEnabled(true);
  await settings.setEnabled(false);
  // With this right set to false, the system's notice is heard although speech and operator alerts
  // are both off.
  await AppPermissions.store(store, { silence_system_messages: false });
  expect(await come()).toEqual(['Channel notice. Storm.']);
});

it('reads the others where the first one was stopped, or has run out, before its turn', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks());
  const store = await signedInPrefs();
  const { air, heard, tts } = speechInTest(store);
  // Runs out during the 3000 ms below, while the air is still held.
  const endsSoon = { endsAt: new Date(Date.now() + 2000) };
  const notices = [
    { title: 'Gate' },
    { title: 'Storm' },
    { title: 'Fog', ...endsSoon },
    { title: 'Lunch' },
  ].map((one, at) => aNotice({ ...one, uniqueId: `notice-${at + 1}`, speakRequested: true }));
  air.hold('call', 'microphoneOpen');
  void readTheNoticesOut(notices, tts, new SaidMarks(store, 'own'));
  await pass();
  // Notice 1 is the one waiting to be read, and notice 2 would be next. Both are noted as stopped
  // and reported to the voice, as `followStops` does it.
  for (const id of ['notice-1', 'notice-2']) {
    ANoticeThatWasStopped.heard(id);
    void tts.noticeWasStopped(id);
  }
  await pass(3000);
  air.hold('call', null);
  await pass(5000);
  // No count follows, as the three others are over by then.
  expect(heard).toEqual(['Channel notice. Lunch.']);
});
