/*
 * Checks the list of notices and account events from merging to wording, and the store that keeps
 * the events. Entries are made by `oneList` and passed through `lookOf` and `whenAndWho`, so the
 * tables show the words as a person reads them. All times are counted from one fixed moment, which
 * also serves as the present.
 */
import '../../ui/texts/homeTexts.ts';
import { expect, it } from 'vitest';
import { AccountEvent } from '../../account/profile/AccountEvent.ts';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { aNotice } from '../aNotice.fixture.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { WhatHappenedStore } from '../store/WhatHappenedStore.ts';
import { lookOf } from './lookOf.ts';
import { oneList } from './oneList.ts';
import { whenAndWho } from './whenAndWho.ts';

/**
 * Months count from 0, so this is 5 March, 09:07 in local time.
 */
const at = new Date(2031, 2, 5, 9, 7);
const after = (minutes: number) => new Date(at.getTime() + minutes * 60_000);
/**
 * Starts from an event read from an empty object, so a case names just the fields it is about.
 */
const event = (more: Partial<AccountEvent>) => ({ ...AccountEvent.fromJson({}), ...more });

it('lists the newest first, those without a time last, and nothing twice', () => {
  // The picture event is dropped because a notice titled 'Your picture' came at the same time.
  // Event 4 is there twice and the first one stays: with the later time it would have led the
  // list.
  const events = [
    event({ id: 2 }),
    event({ id: 1 }),
    event({ id: 3, kind: 'picture', at }),
    event({ id: 4, at }),
    event({ id: 4, at: after(9) }),
    event({ id: 5, at: after(1) }),
  ];
  // At equal times the notice stands before event 4. Those without a time come as 1, 2, although
  // they were given as 2, 1.
  expect(oneList(events, [aNotice({ title: 'Your picture', receivedAt: at })]).map(({ key }) => key)).toEqual(
    ['decision:5', 'news:notice-1', 'decision:4', 'decision:1', 'decision:2'],
  );
});

// Each row holds the event, then the expected label, title and body. The kind 'constructor' is a
// name that plain objects inherit, so a careless lookup by kind would find something; it must be
// worded like an unknown kind.
it.each<[Partial<AccountEvent>, string, string, string]>([
  [
    { kind: 'rights', said: 'Map', why: 'Removed' },
    'TURNED OFF',
    'Something was turned off for you',
    'Map\nRemoved',
  ],
  [{ kind: 'right', said: 'Map' }, 'TURNED ON', 'Something was turned on for you', 'Map'],
  [
    { kind: 'right', why: 'taken away', severity: 'red' },
    'RED WARNING',
    'Something was turned off for you',
    'taken away',
  ],
  [
    { kind: 'report_answer', said: 'Fixed', why: 'bus' },
    'YOUR REPORT',
    'An answer to your report',
    'You reported: bus\n\nFixed',
  ],
  [{ kind: 'warning', severity: 'black' }, 'BLACK WARNING', 'A word from your manager', ''],
  [{ kind: 'constructor', severity: 'emergency' }, 'YOUR ACCOUNT', 'Your account changed', ''],
])('words the event %j', (happened, ...words) => {
  expect(oneList([event(happened)], []).map((one) => [lookOf(one).label, one.title, one.body])).toEqual([
    words,
  ]);
});

// The time left is rounded down: half a minute gives 0 minutes, 1410 minutes are 23.5 hours and
// give 23, and 3000 minutes are 50 hours and give 2 days. An end at this very moment counts as
// finished.
it.each<[Partial<NoticeItemEntity>, string, string]>([
  [{ severity: 'Red', endsAt: after(0.5) }, 'NOTICE', 'From your manager - stops in 0 minutes'],
  [
    { severity: 'warning', origin: 'branch', endsAt: after(1410) },
    'ORANGE WARNING',
    'From your north depot - stops in 23 hours',
  ],
  [
    { severity: 'emergency', origin: 'central', endsAt: after(3000) },
    'RED WARNING',
    'From Corvane - stops in 2 days',
  ],
  [{ author: 'Ines', systemName: 'Rota', endsAt: at }, 'NOTICE', 'From Ines · via Rota - finished'],
])('words the notice %j', (notice, label, about) => {
  const shown = oneList([], [aNotice({ ...notice, receivedAt: at })]).map((entry) => [
    lookOf(entry).label,
    whenAndWho(entry, 'North Depot', at.getTime()),
  ]);
  expect(shown).toEqual([[label, `5 Mar, 09:07  ·  ${about}`]]);
});

it('keeps the latest events, and how far they were seen, for their own account only', async () => {
  const store = await signedInPrefs();
  const [own, another] = [new WhatHappenedStore(store, 'own'), new WhatHappenedStore(store, 'another')];
  // Ids run from 130 down to 1, so the newest stands first.
  const events = Array.from({ length: 130 }, (_, index) => event({ id: 130 - index, at }));
  await own.keep(events);
  await another.noteSeen(500);
  // The first 120 stay, which are ids 130 to 11. The other account's 500 would cover all of them,
  // yet these still count as unseen.
  expect([own.kept, another.kept, own.hasUnseen]).toEqual([events.slice(0, 120), [], true]);
  await own.noteSeen(130);
  // A lower id must not move the mark back. If 7 replaced 130, the kept events would be unseen
  // again.
  await own.noteSeen(7);
  expect(own.hasUnseen).toBe(false);
});
