/*
 * Checks how raw server JSON becomes messages, and what is then derived from them: sender lines,
 * combined rights, quotes, captions and the place of a search hit. Most cases go through the read
 * helper, which supplies an id and fails the test if nothing comes back. Two tests change state
 * that outlives a message, the server clock and the remembered names, and set it back before they
 * end.
 */
import { expect, it, onTestFinished } from 'vitest';
import { ServerClock } from '../account/requests/ServerClock.ts';
import '../ui/texts/homeTexts.ts';
import { captionOf } from './ChatEntry.ts';
import { aMessage } from './ChatMessage.fixture.ts';
import { namedBySystem, readChatMessage, readChatMessages } from './ChatMessage.ts';
import { DirectoryNames } from './DirectoryNames.ts';
import { isGoingOn } from './EmergencyAlertMark.ts';
import { isInSystemThread, readFoundMessage } from './FoundMessage.ts';
import { messageRightsFrom, rightsAcross } from './MessageRights.ts';
import { quotedPreview } from './QuotedMessage.ts';

/**
 * The given fields are spread last, so a case can replace the id as well.
 */
const read = (json: object) => readChatMessage({ id: 7, ...json }) ?? expect.fail('It cannot be read.');

// Flags count only as JSON booleans: the text 'true' does not make a message mine, and the text
// 'false' does not forbid screenshots. One longitude out of range empties both coordinates. The
// long file name has 204 characters and keeps 100 at the front and 99 at the end around the
// ellipsis, 200 in all, so its extension survives.
it.each([
  [{}, { sender: 'Member', origin: 'person', body: '', status: 'sent', at: null, allowScreenshot: true }],
  [{ mine: true, read: true }, { status: 'read' }],
  [
    { read: true, mine: 'true' },
    { status: 'sent', mine: false },
  ],
  [
    { allow_screenshot: 'false', allow_download: false },
    { allowScreenshot: true, allowDownload: false },
  ],
  [
    { body: ' \nCORVANE-SOS\nAna', quoted_text: '[e:1f600]' },
    { body: 'Asked for help', quotedText: '😀' },
  ],
  [
    { language: ' FA_IR ', priority: ' HIGH ' },
    { language: 'fa-IR', priority: 'high' },
  ],
  [
    { language: 'f', priority: 2, at: 'yesterday' },
    { language: null, priority: 'normal', at: null },
  ],
  [
    { reply_to: { id: 0 }, contact: { user_id: 0 }, call: { call_id: '' } },
    { replyTo: null, contact: null, call: null },
  ],
  [
    { rights: { edit: true, copy: false, pin: null } },
    { rights: { edit: true, copy: false, pin: true, delete: false } },
  ],
  [
    { media: { url: '/a', protection: 'view_once' } },
    { media: { kind: 'image', thumbUrl: '/a', protection: 'viewOnce' } },
  ],
  [{ attachment: { kind: 'Image' } }, { attachment: null }],
  [
    { attachment: { kind: 'file', bytes: '12', width: 1.5, name: 'rota\u202efdp.html\u2069' } },
    { attachment: { bytes: 12, width: 0, canDownload: true, name: 'rotafdp.html' } },
  ],
  [
    { attachment: { kind: 'file', name: `${'x'.repeat(200)}.exe` } },
    { attachment: { name: `${'x'.repeat(100)}…${'x'.repeat(95)}.exe` } },
  ],
  [
    { sos: { latitude: 46.5, longitude: 8, position_source: 'last_known' } },
    { sos: { latitude: 46.5, longitude: 8, live: false } },
  ],
  [
    { live_location: { latitude: 46.5, longitude: 1e300 } },
    { liveLocation: { latitude: null, longitude: null } },
  ],
  [
    { reactions: [{ emoji: '' }, 3, { emoji: '👍', count: 2, people: [{ user_id: 4 }, { name: 'No id' }] }] },
    { reactions: [{ emoji: '👍', count: 2, people: [{ id: 4 }] }] },
  ],
])('reads %j', (json, expected) => {
  // Compares only the fields a row names, so the defaults of the others go unchecked there.
  expect(read(json)).toMatchObject(expected);
});

it('skips a message whose id, rights or protection would have to be guessed, and keeps the others', () => {
  const broken = [
    { id: null },
    { id: '7' },
    { image_w: '12' },
    { rights: [] },
    { rights: { forward: 'no' } },
  ];
  // Each one has the valid id 7 unless its own fault replaces it, so that fault alone must be what
  // gets it skipped.
  const list = [...broken, { media: { protection: 1 } }].map((json) => ({ id: 7, ...json }));
  expect(readChatMessages([{ id: 1 }, ...list, 'text', { id: 2 }]).map(({ id }) => id)).toEqual([1, 2]);
});

it('lets only a system speak as one', () => {
  // The id arrives as a text and is still read as 3, while the colour -1 lies below the least
  // allowed value, 0, and becomes null.
  const claims = {
    ...{ sender: 'Bot', author: ' Ana ', system_name: 'Dispatch', system_id: '3', system_colour: -1 },
    ...{ topic: ' Order ', emergency_alert: { id: '12', status: 'paused', ends_at: '2026-03-05T10:00:00Z' } },
  };
  const system = read({ ...claims, origin: 'system' });
  expect(system).toMatchObject({
    sender: 'Ana · via Dispatch',
    systemId: 3,
    systemColour: null,
    topic: 'order',
  });
  // A blank author counts as none, which leaves the system's name without "via".
  expect(read({ ...claims, origin: 'system', author: ' ' }).sender).toBe('Dispatch');
  const mark = system.emergencyAlert ?? expect.fail('No mark.');
  // The alert ends at 10:00, so a minute before it is still going on, although its status is
  // paused.
  expect(['09:59', '10:01'].map((time) => isGoingOn(mark, new Date(`2026-03-05T${time}Z`)))).toEqual([
    true,
    false,
  ]);
  // On a device whose clock is an hour fast.
  ServerClock.heard(null, new Date(Date.now() - 3_600_000).toUTCString());
  // The server's time was heard as an hour behind the device's, so 10:59 here is about 09:59
  // there, before the end at 10:00.
  expect(isGoingOn(mark, new Date('2026-03-05T10:59Z'))).toBe(true);
  // The clock is shared by the whole module, so the hour's difference must not reach later tests.
  ServerClock.heard(null, new Date().toUTCString());

  // A missing origin counts as a person and 'System' with a capital as unknown; in both cases the
  // system fields are read from an empty object, whatever the message claims.
  for (const origin of [undefined, 'person', 'System']) {
    const message = read({ ...claims, origin });
    expect(message).toMatchObject({ sender: 'Bot', systemId: null, topic: null, emergencyAlert: null });
    expect(namedBySystem(message)).toBe(false);
  }
});

it('offers on several messages only what each of them allows', () => {
  const sos = messageRightsFrom({ see_sos: true, delete: true, forward: false });
  expect(rightsAcross([sos])).toEqual(sos);
  // Seeing an SOS is a right for a single message, so two that both allow it still give false.
  expect(rightsAcross([sos, sos]).seeSos).toBe(false);
  // Rights read from null allow copying but not deleting, so one such message takes delete away
  // from the selection.
  expect(rightsAcross([sos, messageRightsFrom(null)])).toMatchObject({
    copy: true,
    delete: false,
    forward: false,
  });
  // With nothing selected, a plain "all of them allow it" would be true for every right.
  expect(Object.values(rightsAcross([]))).not.toContain(true);
});

// The kind 'constructor' is also a property every plain object inherits, and must not be taken for
// a label. The mountain takes two UTF-16 units, so 200 of them have a length of 400 and still stay
// whole: the limit counts characters, not units.
it.each([
  [{ deleted: true, kind: 'sos', body: 'Secret' }, 'Message deleted'],
  [{ kind: 'sos', body: 'Here' }, 'Asked for help'],
  [{ kind: 'image', body: ' The ridge ' }, 'The ridge'],
  [{ kind: 'image', body: ' ' }, 'Photo'],
  [{ kind: 'voice' }, 'Voice message'],
  [{ kind: 'call' }, 'Call'],
  [{ kind: 'contact', body: 'CORVANE-CONTACT 17\nMina' }, 'Contact · Mina'],
  [{ kind: 'constructor' }, ''],
  [{ body: '🏔'.repeat(200) }, '🏔'.repeat(200)],
  [{ body: '🏔'.repeat(201) }, `${'🏔'.repeat(200)}…`],
])('quotes %j', (quoted, words) => {
  // The id must be given here, since a quote with id 0 reads as null.
  const { replyTo } = read({ reply_to: { id: 1, ...quoted } });
  expect(replyTo && quotedPreview(replyTo)).toBe(words);
});

it('names everybody alike, whether they wrote, reacted or are quoted', () => {
  DirectoryNames.instance.rememberAll([{ id: 9, name: 'Amara', handle: '', role: 'Guest' }]);
  // Registered before the expectations, so the shared names are cleared even when one of them
  // fails.
  onTestFinished(() => DirectoryNames.instance.clear());
  const { sender, reactions, replyTo } = read({
    sender: '\u3164',
    reactions: [{ emoji: '👍', people: [{ id: 9, name: 'Amara' }, { id: 8, name: '\u3164' }, { id: 7 }] }],
    reply_to: { id: 1, sender: `\u202e${'Amara'.repeat(20)}` },
  });
  // Only id 9 is in the directory, so only that name gains a role. U+3164 looks blank and gives
  // 'Someone', whereas a missing name gives 'Member'.
  expect(reactions[0]?.people.map(({ name }) => name)).toEqual(['Amara (Guest)', 'Someone', 'Member']);
  expect(DirectoryNames.instance.withRole(9, sender)).toBe('Someone (Guest)');
  // The direction mark is dropped, then the 100 letters are cut to 59 and an ellipsis, 60 in all.
  expect(replyTo?.sender).toBe(`${'Amara'.repeat(20).slice(0, 59)}…`);
});

it('captions an album with its first words', () => {
  // The blank body is passed over, and the first real one comes back with its spaces untrimmed.
  expect(captionOf({ messages: [aMessage({ body: ' ' }), aMessage({ body: ' Top ' }), aMessage()] })).toBe(
    ' Top ',
  );
});

it('knows where a search hit lies', () => {
  const place = (found_in: unknown) =>
    readFoundMessage({ id: 1, found_in })?.foundIn ?? expect.fail('No hit.');
  // A hit that does not say where it was found lies in the branch, with 0 for the peer.
  expect(place(undefined)).toMatchObject({ hitScope: 'branch', peerUserId: 0 });
  expect(place({ scope: 'group', group_id: '4' })).toMatchObject({ hitScope: 'group', chatGroupId: 4 });
  // The word must stand alone or be followed by a colon; sharing its first letters is not enough.
  const peers = ['system', 'system:3', 'systematic'];
  expect(peers.map((peer) => isInSystemThread(place({ scope: 'private', peer })))).toEqual([
    true,
    true,
    false,
  ]);
});
