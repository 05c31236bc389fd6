import { expect, it, vi } from 'vitest';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { SaidMarks } from '../../speech/SaidMarks.ts';
import { aNotice } from '../aNotice.fixture.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { readTheNoticesOut } from './readTheNoticesOut.ts';

async function askedToSay(...notices: Partial<NoticeItemEntity>[]) {
  const marks = new SaidMarks(await signedInPrefs(), 'own');
  await marks.noteSaidOnce('notice:9');
  const speakNotification = vi.fn();
  const all = notices.map((notice) => aNotice({ speakRequested: true, ...notice }));
  await readTheNoticesOut(all, { speakNotification }, marks);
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
  expect(await askedToSay(...leftOut, first, { priority: 'critical' })).toEqual([
    { source: 'channelNotice', text: 'Channel notice. Drill. There is 1 more unread notice.' },
    { noticeIds: ['notice-7', 'notice-1'], priority: 'critical', expiresAt: null, serverSpeech: 'news/7' },
  ]);
});
