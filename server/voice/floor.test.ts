/*
 * Plays the push-to-talk floor through real connections: who gets it, who is told, and what ends a
 * talk. Amara and jonas share one channel and one server throughout, and mei only reads the
 * directory. Tests press and release through the helpers and then compare the answers with the
 * events that the other side hears. Ranks, names and permissions are changed in the organisation
 * itself, and reach the connected members through `tellWhatChanged`, called directly or by the
 * service's timer.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { AppInTest } from '../account/AppInTest.fixture.ts';
import { personCalled } from '../organisation/people.ts';
import { PracticeServer } from '../PracticeServer.ts';
import { MemberInTest } from './MemberInTest.fixture.ts';

let server: PracticeServer;
let amara: MemberInTest;
let jonas: MemberInTest;
let mei: AppInTest;

beforeAll(async () => {
  server = await PracticeServer.start({ port: 0 });
  amara = await MemberInTest.join(server, 'amara');
  jonas = await MemberInTest.join(server, 'jonas');
  mei = new AppInTest(server);
  await mei.signIn('mei');
});
afterAll(() => server.stop());
afterEach(async () => {
  await Promise.all([release(amara), release(jonas)]);
  amara.forget();
  jonas.forget();
});

/**
 * Shared by both speakers, so that no two presses carry the same `request_id`.
 */
let presses = 0;
const press = (member: MemberInTest) => {
  presses += 1;
  return member.ask('user-pushed-ptt-button', { request_id: `floor-${presses}`, action: 'press' });
};
/**
 * Names the latest press, whoever made it, unless `named` overrides the id or adds a `floor_id`.
 */
const release = (member: MemberInTest, named: object = {}) =>
  member.ask('user-released-ptt-button', { request_id: `floor-${presses}`, ...named });

describe('a press while somebody speaks', () => {
  const team = (rank: number) => ({ name: 'Team', rank });

  // Each row gives the speaker first, then the one who presses. A team's rank counts a
  // hundredfold, so 1 in team 4 makes 401 and beats 9 in team 3 with 309, and 10 without a team
  // loses to 101.
  it.each([
    ['a higher rank', { rank: 5, team: null }, { rank: 6, team: null }, { status: 'granted' }],
    ['the same rank', { rank: 5, team: null }, { rank: 5, team: null }, { status: 'busy' }],
    ['a lower rank', { rank: 5, team: null }, { rank: 4, team: null }, { status: 'busy', because: 'person' }],
    ['a higher team', { rank: 9, team: team(3) }, { rank: 1, team: team(4) }, { status: 'granted' }],
    [
      'a lower team',
      { rank: 1, team: team(4) },
      { rank: 9, team: team(3) },
      { status: 'busy', because: 'team' },
    ],
    ['no team', { rank: 1, team: team(1) }, { rank: 10, team: null }, { status: 'busy', because: 'team' }],
  ])('by %s', async (_who, speaker, other, expected) => {
    Object.assign(personCalled(server.organisation, 'amara'), speaker);
    Object.assign(personCalled(server.organisation, 'jonas'), other);
    // Members carry their priority with them, and this refreshes it from the changed records at
    // once instead of waiting up to 200 ms for the timer.
    server.signaling.tellWhatChanged();

    expect(await press(amara)).toMatchObject({ status: 'granted' });
    const answer = await press(jonas);
    expect(answer).toMatchObject(expected);
    // `toMatchObject` would overlook a `because` that the row does not expect, as with equal
    // ranks, so its absence is checked here.
    expect(answer.because).toBe('because' in expected ? expected.because : undefined);
    // Who "speaks first" in the directory is who may cut in here.
    const directory: { handle: string; speaking_rank: number }[] = (await mei.ask('/members', {})).data
      .branch;
    const speaksAt = (handle: string) =>
      directory.find((one) => one.handle === handle)?.speaking_rank ?? expect.fail();
    // The comparison is strict, as it is on the floor: with 5 against 5 neither stands higher, and
    // the press must be busy.
    expect(speaksAt('jonas') > speaksAt('amara')).toBe(answer.status === 'granted');
    if (answer.status === 'busy') {
      const holder_priority = (speaker.team?.rank ?? 0) * 100 + speaker.rank;
      expect(answer).toMatchObject({ socket_id: amara.id, speaker_name: 'amara', holder_priority });
    } else {
      // Whoever is cut off learns from this event who took over.
      expect(await amara.hears('ptt-floor-taken')).toMatchObject({ name: 'jonas', room: '11' });
    }
  });
});

it('tells everybody else who speaks and who stops, and counts the talks', async () => {
  const { floor_id, floor_generation } = await press(amara);
  expect(await jonas.hears('user-pushed-ptt-button')).toMatchObject({
    socket_id: amara.id,
    floor_generation,
  });
  expect(await jonas.ask('ptt-sync-state')).toMatchObject({
    floor_holder: { socket_id: amara.id, floor_generation },
  });

  expect(await release(amara, { floor_id })).toEqual({ status: 'released' });
  expect(await jonas.hears('user-released-ptt-button')).toMatchObject({ name: 'amara', floor_generation });
  // The generation goes up by one with the next talk, so a client can tell news of an old talk
  // from that of the current one.
  expect((await press(jonas)).floor_generation).toBe(floor_generation + 1);
  expect(amara.events).not.toContain('user-released-ptt-button');
});

it('takes a late release for the press that it names, not for a newer one', async () => {
  const first = await press(amara);
  // Built before the second press, while the counter still stands at the first one: say `floor-7`,
  // when the next press becomes `floor-8`.
  const late = { request_id: `floor-${presses}` };
  await press(amara);
  // The `request_id` sent here is that of the newer press, yet the older `floor_id` is enough to
  // make the release count for nothing.
  expect(await release(amara, { floor_id: first.floor_id })).toEqual({ status: 'idle' });
  expect(await release(amara, late)).toEqual({ status: 'idle' });
  expect(await release(amara)).toEqual({ status: 'released' });
});

it('refuses whoever may not talk, and silences them if they already do', async () => {
  await press(jonas);
  // Nothing calls `tellWhatChanged` here. The timer notices the lost right within a fraction of a
  // second, and `keepWithinRights` ends the talk.
  personCalled(server.organisation, 'jonas').permissions.ptt = false;
  expect(await jonas.hears('ptt-floor-denied')).toMatchObject({ reason_code: 'ptt_not_allowed' });
  expect(await amara.hears('user-released-ptt-button')).toMatchObject({ socket_id: jonas.id });
  expect(await press(jonas)).toMatchObject({ status: 'denied', reason_code: 'ptt_not_allowed' });
  // Gives the right back, since the next test expects jonas to be granted the floor.
  personCalled(server.organisation, 'jonas').permissions = {};
});

it('frees the floor when a talk has lasted too long, and when the speaker is gone', async () => {
  // Set before the press, so that the talk runs out after 50 ms without any release.
  server.signaling.longestTalk = 50;
  await press(amara);
  expect(await amara.hears('ptt-floor-released')).toMatchObject({ reason_code: 'floor_time_limit' });
  expect(await jonas.hears('user-released-ptt-button')).toMatchObject({ socket_id: amara.id });
  // Without this, talks in the tests below would also end after 50 ms.
  server.signaling.longestTalk = 60_000;

  // A third member takes the loss of the connection, so amara and jonas stay connected for the
  // tests that follow.
  const leila = await MemberInTest.join(server, 'leila');
  await press(leila);
  server.signaling.hangUp(personCalled(server.organisation, 'leila'));
  expect(await jonas.hears('user-released-ptt-button')).toMatchObject({ name: 'leila' });
  expect(await press(jonas)).toMatchObject({ status: 'granted' });
});

it('lets somebody go on speaking from another device of theirs', async () => {
  const phone = await MemberInTest.join(server, 'amara');
  await press(amara);
  // Both devices have the same priority, which would be busy for two different people; here the
  // floor moves because the person is the same.
  expect(await press(phone)).toMatchObject({ status: 'granted' });
  expect(await amara.hears('ptt-floor-released')).toMatchObject({ socket_id: amara.id });
  // `afterEach` releases only for amara and jonas. Closing the phone makes the service take it off
  // the channel.
  phone.socket.close();
});

it('tells of a speaker by the name that they have now', async () => {
  // The new name stays in the shared organisation, while the table of ranks expects `speaker_name`
  // to be `amara`, so this has to run after it.
  personCalled(server.organisation, 'amara').name = 'Amara of the Valley';
  server.signaling.tellWhatChanged();
  await press(amara);
  expect(await jonas.hears('user-pushed-ptt-button')).toMatchObject({ name: 'Amara of the Valley' });
});
