/*
 * Runs the chat against a real server, as seen by Jonas, who is signed in through the app. What
 * others do comes from the fixture's verbs, which act on the server directly, while his own steps
 * go through the chat routes. Every test starts a new server, so messages, blocks and restrictions
 * do not carry over. The first group covers reading and unread counts, the second what happens to
 * single messages, and the last what is refused.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AppInTest } from '../account/AppInTest.fixture.ts';
import { personCalled } from '../organisation/people.ts';
import { PracticeServer } from '../PracticeServer.ts';
import {
  blocks,
  closeChatMenu,
  fillConversation,
  messagesOf,
  reacts,
  reads,
  restrict,
  systemWrites,
  writes,
} from './verbs.fixture.ts';

let server: PracticeServer;
let app: AppInTest;

beforeEach(async () => {
  // Port 0 lets the system choose a free one, so that servers of tests running side by side do not
  // collide.
  server = await PracticeServer.start({ port: 0 });
  app = new AppInTest(server);
  await app.signIn('jonas');
});
afterEach(() => server.stop());

const channel = { scope: 'channel', channel_id: '11' };
const withAmara = { scope: 'private', recipient_user_id: 1 };
const system = { scope: 'private', peer: 'system' };
const training = { scope: 'group', group_id: 1 };

const ask = (path: string, body: object = {}) => app.ask(`/chat${path}`, body);
const history = async (where: object) => (await ask('/history', where)).data.messages;
/**
 * The active channel matters for the count: only messages on channel 11 appear under channel here.
 */
const unread = async () => (await ask('/unread', { active_channel_id: '11' })).data;
/**
 * An accepted request carries no code, so undefined stands for success in the tests below.
 */
const refusalOf = async (path: string, body: object) => (await ask(path, body)).code;

describe('a conversation', () => {
  it.each([channel, withAmara, { scope: 'team' }, { scope: 'branch' }, training])(
    'begins with something to read, and takes a message once however often it is sent: %o',
    async (where) => {
      const before = await history(where);
      expect(before).not.toEqual([]);
      const message = { ...where, body: 'At the ford', client_key: 'k1', reply_to: before[0].id };
      await ask('/send', message);
      // The restriction falls between two sendings with the same client_key. The second must still
      // get 200, since its message was taken before, and the slice afterwards must hold exactly
      // one message.
      restrict(server, 'jonas');
      expect((await ask('/send', message)).status).toBe(200);
      expect((await history(where)).slice(before.length)).toMatchObject([
        { body: 'At the ford', mine: true, read: false, reply_to: { body: before[0].body } },
      ]);
    },
  );

  it('is unread until it is fetched without peeking, and the writer hears of that', async () => {
    const tell = vi.spyOn(server.signaling, 'tell');
    // The spy lets the calls through and records them; this gives the ids of the people who were
    // told news of that name.
    const told = (name: string) =>
      tell.mock.calls.filter(([, news]) => news.name === name).map(([{ id }]) => id);
    writes(server, 'amara', { to: 'jonas' }, 'Are you up?');
    // The news goes to the writer, 1, as well as to the reader, 2.
    expect(told('live:message')).toEqual([1, 2]);
    systemWrites(server, 'jonas', 'Your radio is back.');
    writes(server, 'mei', { group: 1 }, 'Room for two');
    writes(server, 'mei', { channel: '11' }, 'Here');
    writes(server, 'amara', { channel: '12' }, 'On another channel');
    await history({ ...withAmara, peek: true });
    // Peeking has marked nothing, so private still counts two, one from Amara and one from the
    // system. Channel counts one, because the message on channel 12 is not on the active channel.
    expect(await unread()).toEqual({
      unread: { channel: 1, private: 2, team: 0, branch: 0, group: 1 },
      groups: { 1: 1, 2: 0 },
    });
    expect((await ask('/conversations')).data.conversations.slice(0, 2)).toMatchObject([
      { peer: 'system', unread: 1 },
      { user_id: 1, last_message: 'Are you up?', unread: 1 },
    ]);
    // The same fetch without peek reads Amara's message, which leaves only the system's unread and
    // sends news of the reading to both sides.
    await history(withAmara);
    expect((await unread()).unread.private).toBe(1);
    expect(told('live:message-read').sort()).toEqual([1, 2]);
  });

  it('tells the writer who has read', async () => {
    const { id } = writes(server, 'jonas', { group: 1 }, 'Who has the probes?');
    reads(server, 'mei', { group: 1 });
    const { data } = await ask('/info', { message_id: id });
    // One of five recipients has read it. Reading counts as delivery too, and a single reader is
    // enough for the message to appear as read in the history.
    expect(data).toMatchObject({ recipients_total: 5, delivered_total: 1, read_total: 1 });
    expect((await history(training)).at(-1).read).toBe(true);
  });

  it('gives a window around an old message, which reads nothing that is newer', async () => {
    // Index 99 is the hundredth message. The window around it places it at index 40, so forty
    // older ones come before it.
    const old = fillConversation(server, 'jonas', 'team', 300)[99];
    writes(server, 'amara', 'team', 'The latest');
    const { data } = await ask('/history', { scope: 'team', around_id: old?.id });
    expect(data).toMatchObject({ has_newer: true, found_asked_for: true });
    expect(data.messages[40].body).toBe('Message 100');
    // Amara's message lies beyond the window and so stays unread, although the conversation was
    // fetched without peeking.
    expect((await unread()).unread.team).toBe(1);
    expect((await ask('/history', { scope: 'team' })).data).toMatchObject({ has_newer: false });
  });

  it('is emptied for oneself, and for both only with that right', async () => {
    expect(await refusalOf('/clear', { ...withAmara, both_sides: true })).toBe('customer_chat_not_allowed');
    await ask('/clear', withAmara);
    expect(await history(withAmara)).toEqual([]);
    // Clearing for oneself leaves the other side as it was; only the later request, made with the
    // right that is granted below, empties it for Amara too.
    expect(messagesOf(server, 'amara', { to: 'jonas' })).not.toEqual([]);
    personCalled(server.organisation, 'jonas').permissions.chat_clear_both = true;
    await ask('/clear', { ...withAmara, both_sides: true });
    expect(messagesOf(server, 'amara', { to: 'jonas' })).toEqual([]);
  });
});

describe('a message', () => {
  it('is edited, reacted to, pinned and forwarded; removed, it leaves no words behind', async () => {
    const own = writes(server, 'jonas', 'team', 'Gate code 4711');
    const message_id = own.id;
    // The reply quotes a word of the original, so the last check of this test also covers the copy
    // kept in the quote.
    writes(server, 'amara', 'team', 'Thanks', { reply_to: message_id, quoted_text: 'code' });
    await ask('/edit', { message_id, body: 'Gate code 4712' });
    reacts(server, 'amara', own, '👍');
    // The heart gives way to the thumb, and the repeated thumb does not switch it off. Together
    // with Amara's that makes a count of 2.
    for (const emoji of ['❤️', '👍', '👍']) await ask('/react', { message_id, emoji });
    await ask('/pin', { message_id, pinned: true });
    await ask('/forward', { message_id, ...channel });
    // The last message is Amara's reply, so the edited one is the second from the end.
    expect((await history({ scope: 'team' })).at(-2)).toMatchObject({
      edited: true,
      pinned: true,
      reactions: [{ emoji: '👍', count: 2, mine: true }],
    });
    // Both the forwarded copy and the original are found, in spite of the capitals in the query.
    expect((await ask('/search-everywhere', { q: 'CODE 4712' })).data.messages).toMatchObject([
      { forwarded_from: 'Jonas Lindqvist', found_in: { scope: 'channel' } },
      { found_in: { scope: 'team', title: 'Valley' } },
    ]);
    await ask('/remove', { message_ids: [message_id] });
    expect(JSON.stringify(await history({ scope: 'team' }))).not.toContain('code');
  });

  it('stays out of reach of those it was not written to, and only its writer changes it', async () => {
    const { id } = writes(server, 'amara', { to: 'mei' }, 'Between us');
    for (const path of ['/react', '/pin', '/forward', '/info', '/reactions/who', '/hide', '/send']) {
      // One body serves all seven routes, each of which picks the fields it knows. For sending,
      // the foreign message is the one replied to.
      const body = { ...channel, message_id: id, message_ids: [id], reply_to: id, body: 'x', emoji: '👍' };
      expect(await refusalOf(path, body), path).toBe('customer_chat_message_not_found');
    }
    expect((await ask('/search-everywhere', { q: 'between us' })).data.messages).toEqual([]);
    expect(await refusalOf('/history', { scope: 'channel', channel_id: '14' })).toBe(
      'customer_chat_not_yours',
    );

    const hers = writes(server, 'amara', 'team', 'Hers');
    const his = writes(server, 'jonas', 'team', 'His');
    expect(await refusalOf('/edit', { message_id: hers.id, body: 'x' })).toBe('customer_chat_not_allowed');
    // His own message stands first in the list, so this would show if removal began before all of
    // them were checked.
    expect(await refusalOf('/remove', { message_ids: [his.id, hers.id] })).toBe('customer_chat_not_allowed');
    expect(his.deleted).toBe(false);
  });

  it('may be a live place, which moves until it is stopped', async () => {
    const place = { latitude: 54.5, longitude: -3.1 };
    const sent = await ask('/send', {
      ...channel,
      ...place,
      kind: 'live_location',
      body: 'x',
      for_seconds: 900,
    });
    const move = (latitude: number) =>
      ask('/live-location/moved', { ...place, latitude, message_id: sent.data.id });
    expect((await move(54.6)).data.sharing).toBe(true);
    await ask('/live-location/stop', { message_id: sent.data.id });
    expect((await move(54.7)).data.sharing).toBe(false);
    // The latitude is still 54.6, so the move to 54.7 after the stop was answered but changed
    // nothing.
    expect((await history(channel)).at(-1).live_location).toMatchObject({ latitude: 54.6, stopped: true });
  });
});

describe('refusals', () => {
  const sending = (where: object) => refusalOf('/send', { ...where, body: 'Hello' });

  it('meet whoever may not write there, or not yet, but never a call for help', async () => {
    expect(await sending(system)).toBe('customer_chat_read_only');
    expect(await sending({ scope: 'group', group_id: 2 })).toBe('customer_chat_read_only');
    blocks(server, 'amara', 'jonas');
    expect(await sending(withAmara)).toBe('customer_chat_blocked');

    // Set only now, so that the sendings before are not slowed down. The first one on the channel
    // passes, and the next meets 429 with a Retry-After header.
    server.organisation.chat.pauseSeconds = 30;
    expect(await sending(channel)).toBeUndefined();
    const { status, headers } = await ask('/send', { ...channel, body: 'Again' });
    expect([status, Number(headers['retry-after']) > 0]).toEqual([429, true]);
    restrict(server, 'jonas');
    // The pause is still running, yet the restriction is the reason given. The call for help after
    // it gets past both.
    expect(await sending(channel)).toBe('customer_chat_restricted');
    expect(await sending({ ...channel, kind: 'sos' })).toBeUndefined();

    // With the menu closed, both a single history and the list of conversations are refused, not
    // just writing.
    closeChatMenu(server, 'jonas');
    expect(await refusalOf('/history', channel)).toBe('customer_chat_menu_off');
    expect(await refusalOf('/conversations', {})).toBe('customer_chat_menu_off');
  });

  it('say why somebody cannot be blocked', async () => {
    // The reason differs by who is asked for: person 1 is protected individually and person 4
    // through the team, while person 8 can be blocked and unblocked.
    expect((await ask('/block', { user_id: 1 })).error.because).toBe('person');
    expect((await ask('/block', { user_id: 4 })).error.because).toBe('team');
    await ask('/block', { user_id: 8 });
    expect((await ask('/blocked')).data.users).toMatchObject([{ handle: 'kofi', blocked: true }]);
    await ask('/unblock', { user_id: 8 });
    expect((await ask('/blocked')).data.users).toEqual([]);
  });
});
