/*
 * Checks that what was pressed but not finished is found again by a later visit of the same
 * account, and by nobody else. The first test drives `Unfinished` directly through switches of
 * account. The second goes by way of `Outbox` and kills the page while requests hang.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { Outbox } from '../../chat/outbox/Outbox.ts';
import { AccountInTest, answerWith } from '../AccountInTest.fixture.ts';
import { Unfinished } from './Unfinished.ts';

let account: AccountInTest;
beforeEach(async () => {
  account = await AccountInTest.start();
});

const unfinished = () => Unfinished.of(account.visit);
const cutOff = () =>
  unfinished()
    .take('chat_unsent')
    .map(({ id, what }) => [id, what.text]);

it('gives each visit once what an earlier one has left, and nobody what is done or of another account', async () => {
  for (const id of ['done', 'left']) await unfinished().keep('chat_unsent', id, { text: 'Rope' });
  await unfinished().drop('chat_unsent', 'done');
  // `Unfinished` notes the stored keys at its first use, before `keep` wrote these, so a visit
  // doesn't take its own.
  expect(cutOff()).toEqual([]);
  const seen = [];
  // `take` leaves the row in the store, so without a `drop` ada's second visit finds `left` again.
  for (const who of ['ben', 'ada', 'ada']) {
    await account.switchTo(who);
    seen.push([cutOff(), cutOff()]);
  }
  const left = [['left', 'Rope']];
  expect(seen).toEqual([
    [[], []],
    [left, []],
    [left, []],
  ]);
});

it('lets a text go on under its key when the page is killed before its answer, as often as that happens', async () => {
  const written = { text: 'Left ankle', reply: null, isPrepared: false, writtenAfter: 0 };
  void Outbox.of(account.visit, { scope: 'private', peer: 2 }).send(written);
  account.answer = () => new Promise(() => {});
  await vi.waitFor(() => expect(account.asked).toHaveLength(1));
  await account.killThePage();
  await vi.waitFor(() => expect(account.asked).toHaveLength(2));
  // Set before the kill, so that the third request gets an answer.
  account.answer = () => answerWith({});
  await account.killThePage();
  await vi.waitFor(() => expect(account.store.keys().join()).not.toContain('chat_unsent'));
  expect(new Set(account.asked.map(({ body }) => body.client_key)).size).toBe(1);
  expect(account.asked).toHaveLength(3);
});
