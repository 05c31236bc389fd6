/*
 * Sends requests over a session with a scripted service, and checks how each ends and which
 * notices come of it. `service.answers` sets the reply to an event by its name, `silence` leaves a
 * request waiting, and `pass` moves the clock on by seconds.
 */
import { expect, it, vi } from 'vitest';
import { noAnswer } from './Requests.ts';
import { sessionInTest, silence } from './SessionInTest.fixture.ts';
import { timeInTest } from './timeInTest.fixture.ts';

const pass = timeInTest();

it('ends every request within ten seconds, and still hands on what comes later', async () => {
  const { service, session } = await sessionInTest();
  const { requests, connection } = session;
  expect(await requests.socketRequestWithTimeout('anything', {})).toBe(false);

  await connection.connect();
  expect(await requests.socketRequestWithTimeout('anything', {})).toBe(true);
  // An acknowledgement of null says nothing: the yes-or-no form takes it for a failure, the other
  // form hands the null on.
  service.answers.empty = () => null;
  expect(await requests.socketRequestWithTimeout('empty', {})).toBe(false);
  expect(await requests.socketRequestResponseWithTimeout('empty', {})).toBeNull();

  service.answers.slow = () => silence;
  const taken = vi.fn();
  const slow = requests.socketRequestWithTimeout('slow', {}, taken);
  const answer = requests.socketRequestResponseWithTimeout('slow', {});
  await pass(10);
  expect(await slow).toBe(false);
  expect(await answer).toBe(noAnswer);
  // Both promises settled after ten seconds. The callback still gets the late answer, and giving
  // up has not called it before.
  service.held[0]?.({ late: true });
  expect(taken.mock.calls).toEqual([[{ late: true }]]);
});

it('tells of a bad connection only when it is one, and then every five minutes', async () => {
  const { service, session, events, store } = await sessionInTest();
  const told = vi.fn();
  events.guardrailNotice.subscribe(told);
  await session.connection.connect();
  service.answers.slow = () => silence;
  const fail = async (times: number) => {
    for (let each = 0; each < times; each++) {
      void session.requests.socketRequestWithTimeout('slow', {});
      await pass(10);
    }
  };
  await fail(2);
  expect(told).not.toHaveBeenCalled();
  // Every failure takes ten seconds. Two of them, 20 seconds, tell nothing. By 220 seconds there
  // has been one notice, and by 370 the five minutes since it are over, so a second has come.
  await fail(20);
  expect(told.mock.calls).toEqual([
    [
      {
        text: 'Low connectivity detected. Corvane is reducing retry pressure.',
        quality: 'lowConnectivity',
        aboutConnection: true,
      },
    ],
  ]);
  await fail(15);
  expect(told).toHaveBeenCalledTimes(2);

  await store.setBoolValue('connection_warnings', false);
  await fail(40);
  session.joining.disconnect();
  expect(told).toHaveBeenCalledTimes(2);
});

it('takes no event that an older service leaves without an answer for a bad connection', async () => {
  const { service, session, events } = await sessionInTest();
  const told = vi.fn();
  events.guardrailNotice.subscribe(told);
  await session.connection.connect();
  service.answers.unknown = () => silence;
  // All nine note how many answers there were before them, which is none. The known event is then
  // answered while they wait, so they run out without being recorded as failures.
  for (let each = 0; each < 9; each++) void session.requests.socketRequestWithTimeout('unknown', {});
  await session.requests.socketRequestWithTimeout('known', {});
  await pass(10);
  expect([told.mock.calls, session.guardrails.quality]).toEqual([[], 'online']);
});

it('says once in two minutes that the organisation does not allow something, and does nothing', async () => {
  const { service, session, events, store } = await sessionInTest();
  await session.connection.connect();
  await store.setStringValue('active_server_id', 'somewhere');
  // A refusal is none.
  await store.setBoolValue('connection_warnings', false);
  const told: string[] = [];
  events.guardrailNotice.subscribe(({ text }) => told.push(text));
  expect(await session.stay.messages.message('socket-1', 'Hello')).toBe(false);
  expect(await session.stay.messages.privateMessage('Hello', 'ada')).toBe(false);
  // The private message was refused within two minutes of the first notice and added none. After
  // 120 seconds the refused join may tell again, which makes two.
  await pass(120);
  await session.joining.joinRoom('harbour', 'Kim');
  expect(service.sent).toEqual([]);
  expect(told).toEqual(Array(2).fill('This feature is disabled by Customer policy.'));
});
