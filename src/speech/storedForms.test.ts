/*
 * Checks what speech keeps between runs: stored items, marks of what was said, learned languages
 * and settings. Tests that need a store ask memoryPrefs() for one of their own, while the item
 * below serves several tests and is spread into new objects, not changed.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { LanguagesLearned } from './LanguagesLearned.ts';
import { SaidMarks } from './SaidMarks.ts';
import { SpeechItem } from './SpeechItem.ts';
import { SpeechSettings } from './SpeechSettings.ts';

const item = SpeechItem.of({ key: 'k', text: 'Go', level: 'high', kind: 'message', expires: new Date(5000) });

it('reads stored items, also those of older versions', () => {
  const { system, ...older } = SpeechItem.toJson(item);
  expect(SpeechItem.fromJson({ ...older, system })).toEqual(item);
  // The older form says `operator` where `system` is now expected. The gap of 2.7 is cut to 2, not
  // rounded, and a text for `repeats` leaves the item's own value.
  expect(SpeechItem.fromJson({ ...older, operator: true, scope: 'team', repeats: '2', gap: 2.7 })).toEqual({
    ...item,
    ...{ system: true, scope: 'team', gap: 2 },
  });
  // One bad field costs the whole item: 'High' is not taken for 'high'.
  for (const damage of [{ level: 'High' }, { expires: '' }, { language: 7 }]) {
    expect(SpeechItem.fromJson({ ...older, ...damage })).toBeNull();
  }
});

it('keeps the last forty marks, and never lowers how far a conversation was read', async () => {
  const said = new SaidMarks(await memoryPrefs(), 'amara');
  // These are m0 to m40, one more than is kept, so m0 drops out and m1 is the oldest left.
  const saidMarks = Array.from({ length: 41 }, (_, index) => `m${index}`);
  await said.writeDownThatItWasSaid({ ...item, markKey: 'tts_read_up_to_team', markId: 50, saidMarks });
  // The lower 40 comes last and still must not replace 50.
  await said.writeDownThatItWasSaid({ ...item, markKey: 'tts_read_up_to_team', markId: 40 });
  expect([said.readUpTo('tts_read_up_to_team'), said.alreadySaid('m0'), said.alreadySaid('m1')]).toEqual([
    50,
    false,
    true,
  ]);
});

it('remembers the languages for twelve hours', async () => {
  // Registered first, so that the moved clock is put right even if an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  const learned = new LanguagesLearned(await memoryPrefs());
  const languages = [{ tag: 'fa-IR', state: 'needsDownload' }] as const;
  await learned.rememberWhatItSaid(languages);
  expect(learned.whatItSaidIsStillFresh).toBe(true);
  // Twelve hours are 43,200,000 ms, and this is one second more. The languages are then stale, but
  // still handed out.
  vi.setSystemTime(Date.now() + 43_201_000);
  expect([learned.whatItSaidIsStillFresh, learned.whatItSaidLastTime]).toEqual([false, languages]);
});

it('leaves the notices as they were when operator alerts are switched', async () => {
  const store = await memoryPrefs();
  await store.setBoolValue('tts_velmora_enabled', false);
  const settings = new SpeechSettings(store);
  await settings.setOperatorAlertsEnabled(true);
  expect([settings.operatorAlertsEnabled, settings.noticesEnabled]).toEqual([true, false]);
});

it.each([
  [false, 5, 'botsOnly'],
  [true, 2, 'everyMessage'],
])(
  'turns to machines once a system sends alerts; the person has chosen: %s',
  async (hasChosen, scopes, filter) => {
    const store = await memoryPrefs();
    const settings = new SpeechSettings(store);
    // Switching the group on counts as a choice and keeps everyMessage later; false leaves it
    // open, and the connected system turns the filter to botsOnly.
    await settings.setAutoplay('group', hasChosen);
    expect(settings.chatSpeechSettings.messageFilter).toBe('everyMessage');
    await store.setStringValue('connected_system', '{"connected":true,"features":["operator_alerts"]}');
    const { autoplayScopes, messageFilter } = settings.chatSpeechSettings;
    expect([autoplayScopes.size, messageFilter]).toEqual([scopes, filter]);
    await settings.setAutoplay('team', false);
    expect(settings.isReading('team')).toBe(false);
  },
);
