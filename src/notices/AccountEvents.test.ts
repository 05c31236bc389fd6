/*
 * Follows one account from its first event, through the person seeing it, to a newer event that
 * lights the mark again.
 */
import { expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { OwnProfileSignal } from '../account/profile/OwnProfileSignal.ts';
import { AccountEvents } from './AccountEvents.ts';

it('lights the news mark for what happened to the account, until the person has seen it', async () => {
  const ada = await AccountInTest.start();
  ada.answer = () => answerWith({ events: [{ id: 4, kind: 'warning', said: 'Keep the channel free' }] });
  const happened = AccountEvents.of(ada.visit);
  happened.start(ada.visit);
  await vi.waitFor(() => expect(happened.hasUnseen.value).toBe(true));
  await happened.noteSeen();
  expect(happened.hasUnseen.value).toBe(false);

  ada.answer = () => noNetwork;
  happened.refresh();
  ada.answer = () => answerWith({ events: [{ id: 5, kind: 'rank' }, { id: 4 }] });
  // Asks anew at once; switchMap drops the refresh's answer if it is still on its way.
  OwnProfileSignal.changed();
  // The mark is set before `latest` is, so it is settled once both events are there.
  await vi.waitFor(() => expect(happened.latest.value).toHaveLength(2));
  expect(happened.hasUnseen.value).toBe(true);
});
