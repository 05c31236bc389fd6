/*
 * Drives the call routes of a running practice server through the apps of amara (id 1) and jonas
 * (id 2), with voice members where the room matters. The verbs act for colleagues directly on the
 * server. Time only takes effect when an app asks, so each test asks again before it looks at a
 * result. Every test gets its own server, which lets it change settings and permissions freely.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppInTest } from '../account/AppInTest.fixture.ts';
import { personCalled } from '../organisation/people.ts';
import { PracticeServer } from '../PracticeServer.ts';
import { admissionFor, MemberInTest } from '../voice/MemberInTest.fixture.ts';
import {
  colleagueAnswers,
  colleagueCalls,
  colleagueDeclines,
  colleagueHangsUp,
  nobodyAnswers,
} from './verbs.fixture.ts';

let server: PracticeServer;
let amara: AppInTest;
let jonas: AppInTest;

beforeEach(async () => {
  // Port 0 lets the system pick a free one.
  server = await PracticeServer.start({ port: 0 });
  [amara, jonas] = [new AppInTest(server), new AppInTest(server)];
  await Promise.all([amara.signIn('amara'), jonas.signIn('jonas')]);
});
afterEach(() => server.stop());

/**
 * Gives only the data of an answer. Tests that expect a refusal use the app's own ask and read its
 * code.
 */
const ask = async (app: AppInTest, path: string, body = {}) => (await app.ask(`/calls/${path}`, body)).data;
const person = (handle: string) => personCalled(server.organisation, handle);

it('lets only the two into the room, and the one who is rung hear only once they have answered', async () => {
  const { call_id: id } = await ask(amara, 'start', { callee_user_id: 2 });
  expect((await ask(jonas, 'incoming')).call).toMatchObject({ call_id: id, status: 'ringing', peer_id: 1 });
  expect((await ask(amara, 'incoming')).call).toBeNull();
  // The caller is joined already, so answering changes nothing and the call still rings.
  expect((await ask(amara, `${id}/answer`)).status).toBe('ringing');
  expect(await admissionFor(server, 'mei', id)).toBeUndefined();
  const mei = new AppInTest(server);
  await mei.signIn('mei');
  // The call exists, but mei has no part in it and gets the same code as for an unknown id.
  expect((await mei.ask(`/calls/${id}/end`, {})).code).toBe('customer_call_not_found');

  const [caller, callee] = [
    await MemberInTest.join(server, 'amara', id),
    await MemberInTest.join(server, 'jonas', id),
  ];
  const voice = await caller.speak();
  expect(await callee.listen(voice)).toMatchObject({ error: 'listening_not_allowed' });
  await ask(jonas, `${id}/answer`);
  expect(await callee.listen(voice)).toMatchObject({ producerId: voice });

  // What jonas reports about the link comes back to amara as peer_link.
  await ask(jonas, `${id}/state`, { link: { quality: 'weak' } });
  callee.socket.disconnect();
  // Without this wait amara could ask while jonas still counts as being in the room. That jonas
  // was there before has been noted during the requests above.
  await caller.hears('peer-disconnected');
  expect(await ask(amara, `${id}/state`)).toMatchObject({
    status: 'answered',
    peer_link: 'weak',
    peer_reconnecting: true,
  });

  await ask(amara, `${id}/end`);
  expect((await ask(jonas, `${id}/state`)).status).toBe('ended');
  // The room stays open for five seconds after the end, so the wait has to be longer than that.
  await vi.waitFor(() => expect(caller.socket.connected).toBe(false), 9000);
});

it('keeps every ending in the history and in the conversation', async () => {
  const endings = [
    () => colleagueDeclines(server, 'jonas', 'Driving'),
    () => nobodyAnswers(server),
    () => colleagueHangsUp(server, 'amara'),
    () => {
      // With no silence allowed, the caller is dropped by the very request that asks for the
      // state. This ending stands last because the setting stays.
      colleagueAnswers(server, 'jonas');
      server.organisation.calls.silenceSeconds = 0;
    },
  ];
  const statuses = [];
  const inTheList = [];
  for (const end of endings) {
    const { call_id } = await ask(amara, 'start', { callee_user_id: 2 });
    end();
    statuses.push((await ask(amara, `${call_id}/state`)).status);
    const { conversations } = (await jonas.ask('/chat/conversations', {})).data;
    inTheList.push(conversations.find(({ user_id }: { user_id: number }) => user_id === 1).last_message);
  }
  expect(statuses).toEqual(['declined', 'missed', 'cancelled', 'dropped']);
  // The list speaks to jonas, for whom a call that amara cancelled is a missed one.
  expect(inTheList).toEqual(['Call', 'Missed call', 'Missed call', 'Call']);

  // Four calls on pages of three: the oldest, which was declined, is left for the second page.
  server.organisation.calls.pageSize = 3;
  const first = await ask(jonas, 'history');
  expect(first.calls).toMatchObject([{ outcome: 'completed' }, { outcome: 'missed' }, { outcome: 'missed' }]);
  expect(await ask(jonas, 'history', { before_id: first.next_before_id })).toMatchObject({
    calls: [{ outcome: 'declined', decline_reason: 'Driving', outgoing: false }],
    has_more: false,
  });
  const { data } = await jonas.ask('/chat/history', { scope: 'private', recipient_user_id: 1 });
  // Cards hold the outcome for the caller, so "cancelled" stays apart from "missed" here, unlike
  // in the history of jonas. They also run oldest first.
  expect(data.messages.slice(-4)).toMatchObject(
    ['declined', 'missed', 'cancelled', 'completed'].map((outcome) => ({
      call: { outcome },
      rights: { forward: false },
    })),
  );
});

it('goes on with a group call for as long as two are on it, or one and somebody who is rung', async () => {
  // Nobody is rung for 9, and the call starts with the other three.
  const { group_room: id, peers } = await ask(amara, 'group/start', { callee_user_ids: [2, 3, 4, 9] });
  expect(peers).toHaveLength(3);
  await ask(jonas, `${id}/answer`);
  colleagueDeclines(server, 'mei');
  // It has ended for amara alone: jonas is on it and one more still rings.
  expect((await ask(amara, `${id}/end`)).status).toBe('ended');
  expect(await ask(jonas, `${id}/state`)).toMatchObject({
    status: 'answered',
    participants: [
      { state: 'left', is_host: true },
      { state: 'joined', is_self: true },
      { state: 'declined' },
      { state: 'ringing' },
    ],
  });
  // Once the last one stops ringing, jonas would be alone, which ends the call.
  nobodyAnswers(server);
  expect((await ask(jonas, `${id}/state`)).status).toBe('ended');
  expect((await ask(amara, 'group/start-conversation', { scope: 'team' })).peers).toContainEqual(
    expect.objectContaining({ user_id: 2 }),
  );
});

it('says why a call does not start', async () => {
  const refusal = async (path: string, body: object) => (await amara.ask(`/calls/${path}`, body)).code;
  const call = (callee_user_id: number) => refusal('start', { callee_user_id });
  const callGroup = (...callee_user_ids: number[]) => refusal('group/start', { callee_user_ids });
  // Each line here makes somebody unreachable for a different reason: being on a call, having
  // blocked amara, lacking the right to answer, or being on a channel.
  colleagueCalls(server, 'mei', 'diego');
  server.organisation.chat.blocked[6] = [1];
  person('leila').permissions.call_answer = false;
  person('jonas').profile.acceptsCallsOnChannel = false;
  const onTheChannel = await MemberInTest.join(server, 'jonas');

  for (const id of [1, 9, 14]) expect(await call(id)).toBe('customer_call_bad_callee');
  for (const id of [3, 4, 6, 7]) expect(await call(id)).toBe('customer_call_callee_unavailable');
  expect(await call(2)).toBe('customer_call_not_while_on_channel');
  // The caller's own id is taken out and 5 counts once, which leaves one.
  expect(await callGroup(1, 5, 5)).toBe('customer_group_call_needs_two');
  expect(await callGroup(2, 3, 7)).toBe('customer_group_call_no_reachable');
  // A private conversation would need a recipient, and that field isn't passed on.
  expect(await refusal('group/start-conversation', { scope: 'private' })).toBe('customer_call_scope_unknown');
  await onTheChannel.ask('ptt-leave-channel');
  // No code means that the call started, which is why the next attempt finds one active.
  expect(await call(2)).toBeUndefined();
  expect(await call(5)).toBe('customer_call_already_active');
  // That call still goes on, so these codes also show that rights are checked before it.
  Object.assign(person('amara').permissions, { call_start: false, group_call: false });
  expect([await call(5), await callGroup(5, 8)]).toEqual([
    'customer_call_placing_off',
    'customer_group_call_off',
  ]);
});
