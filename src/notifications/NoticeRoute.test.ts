/*
 * Pins down how a route is written into a notification's payload and read back, where each kind of
 * alert leads, and which conversation settles a notification when it is read. The tables build
 * their expected routes with the local `to`, which starts from a 'nowhere' route and sets the
 * target last, so it also takes the chat targets that the type of `NoticeRoute.to` shuts out.
 */
import { expect, it } from 'vitest';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { NoticeRoute, type NoticeTarget } from './NoticeRoute.ts';

/**
 * Both reach their helpers through `NoticeRoute` and not through `this`, so they work when taken
 * off the object.
 */
const { encode, decode } = NoticeRoute;

/** As they are stored, also by earlier versions. */
const to = (target: NoticeTarget, details: Partial<NoticeRoute> = {}): NoticeRoute => ({
  ...NoticeRoute.to('nowhere', details),
  target,
});

it('comes back from its payload, which holds only what is set', () => {
  const full = to('chatSection', {
    notice: 'n',
    person: 2,
    name: 'Ana',
    scope: 'group',
    channel: '7',
    alert: '9',
    inNoChat: true,
    system: true,
    at: 5,
    group: 3,
    acct: 's:1',
    invite: 4,
  });
  expect(decode(encode(full))).toEqual(full);
  // Numbers are written only above 0 and other values only when truthy, so person 0, at -1 and the
  // empty channel all drop out.
  expect(encode(to('nowhere', { person: 0, at: -1, channel: '' }))).toBe('{"to":"nowhere"}');
  // Unknown words do no harm: the target falls back to 'nowhere' and the scope to null, while 5.9
  // is cut to 5.
  expect(decode('{"to":"the moon","at":5.9,"scope":"all"}')).toEqual(to('nowhere', { at: 5 }));
});

// A value of the wrong type spoils the whole payload, unlike an unknown word: the "5" given as a
// string yields null, not a route without its place.
it.each([null, '', '17', '[]', '{"to"', 'invite|4|7', '{"to":"notices","at":"5"}'])(
  'finds no route in %j',
  (payload) => {
    expect(decode(payload)).toBeNull();
  },
);

// For a broadcast the order of the checks decides: the second one has a report code and
// `aboutAccount`, and the code wins. Message 5 with neither scope nor sender leads to the branch
// chat without `at`, because no conversation can be made out to open it in.
it.each([
  [
    { kind: 'channel', channelId: '7', isInvite: true, invitationId: 4 },
    to('talkScreen', { channel: '7', invite: 4 }),
  ],
  [{ kind: 'broadcast', noticeId: 'notice-3', reportCode: 'R' }, to('notices', { notice: 'notice-3' })],
  [{ kind: 'broadcast', scope: 'team', reportCode: 'R', aboutAccount: true }, to('reports')],
  [{ kind: 'broadcast', aboutAccount: true }, to('accountRights')],
  [
    { kind: 'broadcast', scope: 'team', messageId: 5, channelId: '7' },
    to('chatSection', { scope: 'team', at: 5 }),
  ],
  [
    { kind: 'emergency', channelId: '7', caller: 'Ana', actorUserId: 2 },
    to('talkScreen', { channel: '7', person: 2, name: 'Ana' }),
  ],
  [{ kind: 'emergency', scope: 'team', messageId: 5 }, to('chatSection', { scope: 'team', at: 5 })],
  [
    { kind: 'message', scope: 'group', groupId: 3 },
    to('chatSection', { scope: 'group', group: 3, inNoChat: true }),
  ],
  [
    { kind: 'message', scope: 'private' },
    to('privateChat', { scope: 'private', system: true, name: 'Ana', inNoChat: true }),
  ],
  [{ kind: 'message', messageId: 5 }, to('chatSection', { scope: 'branch' })],
  [
    { kind: 'message', actorUserId: 2, messageId: 5 },
    to('privateChat', { scope: 'private', person: 2, name: 'Ana', at: 5 }),
  ],
] as const)('leads from the alert %j to its place', (alert, route) => {
  expect(NoticeRoute.forAlert(AppAlert.of({ title: 'Ana', wakeId: '9', ...alert }))).toEqual({
    ...route,
    alert: '9',
  });
});

it.each<[ConversationId, NoticeRoute]>([
  [{ scope: 'channel', channelId: '7' }, to('chatSection', { scope: 'channel', channel: '7', at: 5 })],
  [{ scope: 'group', groupId: 3 }, to('chatSection', { scope: 'group', group: 3, at: 5 })],
  [{ scope: 'team', name: 'Valley' }, to('chatSection', { scope: 'team', at: 5 })],
  [{ scope: 'private', peer: 2 }, to('privateChat', { scope: 'private', person: 2, at: 5 })],
  [{ scope: 'private', peer: 'system' }, to('privateChat', { scope: 'private', system: true, at: 5 })],
])('leads into %j and nowhere else', (conversation, route) => {
  expect(NoticeRoute.forConversation(conversation, { at: 5 })).toEqual(route);
  // A group's route isn't settled even by its own conversation.
  expect(NoticeRoute.isAbout(route, conversation)).toBe(conversation.scope !== 'group');
});

// A channel route without a channel id matches channel '7', while one for '8' doesn't. `system`
// outranks `person`, and a talk screen is no chat, whatever its scope.
it.each([
  [to('privateChat', { person: 2 }), { scope: 'private', peer: 2 }, true],
  [to('privateChat', { person: 2 }), { scope: 'private', peer: 3 }, false],
  [to('privateChat', { person: 2, system: true }), { scope: 'private', peer: 2 }, false],
  [to('privateChat'), { scope: 'private', peer: 'system' }, true],
  [to('chatSection', { scope: 'channel' }), { scope: 'channel', channelId: '7' }, true],
  [to('chatSection', { scope: 'channel', channel: '8' }), { scope: 'channel', channelId: '7' }, false],
  [to('chatSection', { scope: 'team' }), { scope: 'branch' }, false],
  [to('talkScreen', { scope: 'team' }), { scope: 'team' }, false],
] as const)('knows which conversation it is about (%#)', (route, conversation, isAbout) => {
  expect(NoticeRoute.isAbout(route, conversation)).toBe(isAbout);
});
