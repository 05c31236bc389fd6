/*
 * Checks how `AppAlert.tryParse` turns a pushed event into an alert. The first tests cover which
 * key is read from the event itself and which from its `data`. The others cover the title and
 * body: worded from a structured `say` where that can be understood, else from the written text,
 * some of whose known sentences are reworded. Names for people come from the shared
 * `DirectoryNames`, so a test that fills it has to empty it again.
 */
import { expect, it, onTestFinished } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { DirectoryNames } from '../DirectoryNames.ts';
import { AppAlert } from './AppAlert.ts';

/**
 * Gives each event a title and body, so that a case lists only what it is about. A key in `event`
 * overrides them, even with undefined.
 */
const read = (event: object) => AppAlert.tryParse({ title: 'Title', body: 'Body', ...event });

// A title of nothing but spaces counts as missing.
it('is no alert without a title', () => {
  expect([read({ title: undefined }), read({ title: '  ' })]).toEqual([null, null]);
});

// A `message_id`, `scope` or `speak_requested` outside `data` is ignored. For `priority` the one
// in `data` wins, unless it is null. The kind is matched by case, so "SOS" is no emergency, while
// the status of an emergency alert is not. A `channel_id` keeps its spaces, but one of spaces
// alone is null.
it.each([
  [{ kind: 'sos' }, { kind: 'emergency' }],
  [{ kind: 'SOS' }, { kind: 'channel', isInvite: false }],
  [
    { kind: 'invite', data: { invitation_id: '4' } },
    { kind: 'channel', isInvite: true, invitationId: 4 },
  ],
  [
    { message_id: 12, scope: 'team', speak_requested: true },
    { messageId: 0, scope: null, speakRequested: false },
  ],
  [{ data: { message_id: '12', scope: 'team' } }, { messageId: 12, scope: 'team' }],
  [{ priority: 'high', data: { priority: null } }, { priority: 'high' }],
  [{ priority: 'high', data: { priority: 'critical' } }, { priority: 'critical' }],
  [
    { actor_user_id: '42', wake_id: 9, channel_id: ' 7 ' },
    { actorUserId: 42, wakeId: '9', channelId: ' 7 ' },
  ],
  [
    { actor_user_id: 'x', channel_id: ' ', data: [] },
    { actorUserId: null, channelId: null },
  ],
  [{ notice_id: '', data: { notice_id: ' notice-3 ' } }, { noticeId: 'notice-3' }],
  [
    { emergency_alert: { id: '12', status: 'WITHDRAWN' } },
    { emergencyAlert: { id: 12, status: 'withdrawn' } },
  ],
])('looks each key up in its own place: %j', (event, fields) => {
  // Compares only the fields that a case lists; the rest of the alert may be anything.
  expect(read(event)).toMatchObject(fields);
});

// The last three cases lack something that their sentence needs, such as the place, or name a
// platform that has no words. They fall back to the written title and body instead of showing a
// sentence with a hole. Numbers and flags may come as text: "2" and "true" work too.
it.each([
  [{ key: 'sos.near', name: 'Ana', place: 'the quay' }, 'Ana needs help', 'Emergency near the quay.'],
  [{ key: 'sos.field' }, 'Somebody needs help', 'Emergency raised on site.'],
  [{ key: 'call.over' }, 'Call ended', ''],
  [{ key: 'invite', channel: 'Medics' }, 'Join Medics?', 'A colleague would like you to join.'],
  [
    { key: 'update', platform: 'ios', version: '2.1' },
    'A new version of Corvane is ready',
    'The iPhone app 2.1 is ready to install.',
  ],
  [{ key: 'restriction.over', count: '2' }, 'Your restriction is over', 'Some things are back. Tap to see.'],
  [{ key: 'message', scope: 'group', name: 'Ana', what: 'file' }, 'Ana in a group chat', 'Sent a file.'],
  [{ key: 'message', scope: 'private', name: 'Ana', what: 'text' }, 'Ana', 'Body'],
  [
    { key: 'policy', level: 'amber', warned: true, body: 'counts' },
    'A message from your manager',
    'Some things were turned on.',
  ],
  [
    { key: 'policy', level: 'red', body: 'counts', off: 1, on: 2 },
    'Red warning',
    'Some things were turned on or off.',
  ],
  [
    { key: 'account', change: 'team_rank', rank: 3, up: 'true' },
    'Your team moved up',
    'Your team is now rank 3.',
  ],
  [{ key: 'account', change: 'team' }, 'Your team changed', 'You are no longer on a team.'],
  [{ key: 'account', change: 'bio' }, 'Your profile text was not accepted', 'Tap to see why.'],
  [{ key: 'sos.near', name: 'Ana' }, 'Title', 'Body'],
  [{ key: 'update', platform: 'linux', version: '2.1' }, 'Title', 'Body'],
  [{ key: 'account', change: 'role' }, 'Title', 'Body'],
])('tells what a newer server says in its own words: %j', (say, title, body) => {
  // The same `say` must work inside `data` and on the event itself.
  expect(read({ data: { say } })).toMatchObject({ title, body });
  // With one in both places, the event's own wins; for `priority` it is the other way round.
  expect(read({ say, data: { say: { key: 'account.many' } } })).toMatchObject({ title, body });
});

it('names whoever calls for help by their id, whatever they have typed, and says of a guest that they are one', () => {
  DirectoryNames.instance.rememberAll([{ id: 4, name: 'Ana', handle: '', role: 'Guest' }]);
  // The directory is one instance for the whole program. Clearing it here happens even when an
  // expectation fails, so Ana doesn't leak into later tests.
  onTestFinished(() => DirectoryNames.instance.clear());
  const say = { key: 'sos.field', name: 'Control Room' };
  // Id 4 is in the directory, so "Control Room" gives way to Ana with her role. Id 5 isn't, and
  // the typed name is all there is.
  const titles = [4, 5].map((actor_user_id) => read({ say, actor_user_id })?.title);
  expect(titles).toEqual(['Ana (Guest) needs help', 'Control Room needs help']);
  // Here the name is the news itself, so it must be told as sent, although the directory still
  // calls this person Ana.
  const renamed = { key: 'account', change: 'name', name: 'Bea' };
  expect(read({ say: renamed, actor_user_id: 4 })?.body).toContain('Bea');
});

// Each case gives the kind, the title and text as written, and then the title and body expected. A
// sentence that is only partly like a known one stays as it is: "Emergency near" names no place.
it.each([
  [
    'sos',
    'Ana needs help',
    'Location was off. Last seen at the quay',
    'Ana needs help',
    'Location off. Last seen near the quay.',
  ],
  ['sos', 'Ana needs help', 'Emergency near', 'Ana needs help', 'Emergency near'],
  ['sos', 'Help', 'Emergency raised from the field', 'Help', 'Emergency raised from the field'],
  ['call', 'Ana', 'is calling you', 'Ana', 'Calling you now'],
  ['invite', 'Join Medics?', 'Ana is asking you to join', 'Join Medics?', 'Ana would like you to join.'],
  [
    'update',
    'A new version of Corvane',
    'The Mac app 2.1 is ready to install.',
    'A new version of Corvane is ready',
    'The Mac app 2.1 is ready to install.',
  ],
  [
    'broadcast',
    'Your restriction has ended',
    'What you can do is back as it was.',
    'Your restriction is over',
    'Everything is back as it was.',
  ],
  [
    'message',
    'A colleague in your team chat',
    'Sent a video',
    'A colleague in your team chat',
    'Sent a video.',
  ],
  ['message', 'System', 'Table 4', 'Automatic message', 'Table 4'],
])('knows the sentences of an older server: %s, %s, %s', (kind, written, text, title, body) => {
  // An unknown key in `say` must not stop the written sentences from being recognised.
  expect(read({ kind, title: written, body: text, say: { key: 'unheard of' } })).toMatchObject({
    title,
    body,
  });
});

it('names the system that wrote', () => {
  // The name in `data` wins over the event's own, and is shown without its outer spaces.
  expect(read({ say: { key: 'system' }, system_name: 'Old', data: { system_name: ' Till ' } })?.title).toBe(
    'Till',
  );
});
