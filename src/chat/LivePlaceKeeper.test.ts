import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { LocationInTest } from '../host/LocationInTest.fixture.ts';
import { LivePlaceKeeper } from './LivePlaceKeeper.ts';

let chat: AccountInTest;
let location: LocationInTest;
let keeper: LivePlaceKeeper;
const team = { scope: 'team' } as const;
const here = { latitude: 54.3, longitude: 10.1 };

beforeEach(async () => {
  vi.useFakeTimers();
  chat = await AccountInTest.start();
  chat.answer = () => answerWith({ sharing: true });
  location = new LocationInTest();
  location.now = here;
  keeper = LivePlaceKeeper.of(chat.visit);
});
afterEach(() => void vi.useRealTimers());

async function reportedNext(): Promise<unknown[]> {
  await vi.advanceTimersByTimeAsync(10_000);
  return chat.asked.splice(0).map(({ body }) => body.message_id);
}

it('stops only the shares of the conversation that was loaded, and all with the account', async () => {
  keeper.keepOnly(team, [1, 2, 0]);
  keeper.keepOnly({ scope: 'branch' }, [3]);
  keeper.keepOnly(team, [2]);
  expect(await reportedNext()).toEqual([2, 3]);
  await chat.switchTo('ben');
  keeper.keep(team, 4);
  await reportedNext();
  expect(location.searches).toHaveLength(2);
});

it('goes on without a position or a network, until the server says that the share has ended', async () => {
  keeper.keep(team, 1);
  location.now = 'switchedOff';
  expect(await reportedNext()).toEqual([]);
  location.now = here;
  for (const answer of [noNetwork, answerWith({ sharing: false })]) {
    chat.answer = () => answer;
    expect(await reportedNext()).toEqual([1]);
  }
  expect(await reportedNext()).toEqual([]);
});
