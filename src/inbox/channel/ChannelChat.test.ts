/*
 * Checks the channel chat together with a real MessageBloc, of which only the repository below is
 * replaced. The open function prepares a signed-in person on the channel "harbour" and hands out
 * subjects through which a test lets messages arrive. The tests then cover refusals, the wait
 * between texts, what belongs to a conversation, names, and how often the lines are drawn. Time is
 * fake from the end of open onwards, until a test asks for the real one.
 */
import { Subject, skip } from 'rxjs';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { type StoredInTest, storeAll } from '../../storage/memoryBackends.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { MessageBloc } from '../../channel/bloc/MessageBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { Participant } from '../../channel/records/Participant.ts';
import type { PrivatePttMessage } from '../../channel/records/PrivatePttMessage.ts';
import type { PttMessage } from '../../channel/records/PttMessage.ts';
import { noSessionHooks } from '../../channel/session/noSessionHooks.fixture.ts';
import { sessionHooks } from '../../channel/session/SessionHooks.ts';
import { sessionInTest } from '../../channel/session/SessionInTest.fixture.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { TheAnswerComesFirst } from '../../ui/TheAnswerComesFirst.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChannelChat, type ChatPartner } from './ChannelChat.ts';

// Each test gets the faked clock and the silenced toasts from open, so both are taken back here.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const kim = { socketId: 'kim', name: 'Kim' };

/**
 * What is given as stored comes last in the spread and replaces the defaults, so a test names only
 * the value that it is about.
 */
async function open(partner: ChatPartner | null, stored: StoredInTest = {}) {
  const { store } = await sessionInTest();
  await storeAll(store, { room_name: 'harbour', display_name: 'Ada', socket_id: 'me', ...stored });
  const messages = new Subject<PttMessage>();
  const privateMessages = new Subject<PrivatePttMessage>();
  // Serves for both channel and private texts, and answers that the sending succeeded. Its calls
  // show the arguments of each.
  const sent = vi.fn(async (..._what: string[]): Promise<boolean> => true);
  // Two ids count as one's own, so that a test can change the stored socket id as a new connection
  // would.
  const isOwnSocket = (id: string | null) => id === 'me' || id === 'me again';
  // The array itself is handed to the repository, so a test that changes it in place changes who
  // is there.
  const participants = [Participant.fromJson({ socket_id: 'kim' }) ?? expect.fail()];
  const over = { messages, privateMessages, message: sent, privateMessage: sent, isOwnSocket, participants };
  const holder = new MessageBloc({ ...noSocketRepository, ...over });
  const chat = new ChannelChat(partner, holder, store);
  // Without following, messages that arrive through the subjects would not reach the lines.
  chat.follow();
  vi.useFakeTimers();
  // Replaced so that no toast is really shown, while the test can still read what it would have
  // said.
  const toast = vi.spyOn(AppNotifications.instance, 'error').mockImplementation(() => {});
  const shown = () => chat.lines.value.map(({ mine, text }) => (mine ? `me: ${text}` : text));
  return { chat, holder, store, participants, messages, privateMessages, sent, toast, shown };
}

// One row for each reason to refuse. A room of a single space counts as none, and the reserved
// name is recognised despite its capitals and extra spaces.
it.each([
  [null, { room_name: ' ' }, 'Connect to a channel to use chat.'],
  [null, { socket_id: '' }, 'Choose an approved operator name before using chat.'],
  [null, { display_name: ' Corvane   SYSTEM ' }, /^Reserved Corvane system identities/],
  [{ socketId: null, name: 'Kim' }, {}, /^Select a valid participant/],
  [kim, { active_server_id: 'one without a policy' }, /^This feature is unavailable/],
])('sends nothing to %o with %o, and says why', async (partner, stored, why) => {
  const { chat, sent, toast } = await open(partner, stored);
  expect(chat.send('Hello')).toBe(false);
  expect(sent).not.toHaveBeenCalled();
  // A string here only has to be contained in the toast, while the patterns are tied to its
  // beginning.
  expect(toast.mock.lastCall?.[0]).toMatch(why);
});

it.each([
  [null, 3],
  [kim, 5],
])('waits between two texts to %o for %i seconds', async (partner, seconds) => {
  const { chat, toast, shown } = await open(partner);
  chat.send(' One ');
  // Stops 1.5 seconds before the end: 1500 ms after the first text to everybody, 3500 ms after the
  // one to Kim.
  vi.advanceTimersByTime(seconds * 1000 - 1500);
  // The countdown last ticked with 2000 ms left and is not due again for another half second. The
  // refusal below measures anew, gets 1500 ms, and rounds that down to 1s.
  expect(chat.cooldownLeft.value).toBe(2000);
  expect(chat.send('Two')).toBe(false);
  expect(toast).toHaveBeenCalledWith('Please wait 1s before sending another message.');
  vi.advanceTimersByTime(1500);
  expect(chat.cooldownLeft.value).toBeNull();
  chat.send('Three');
  // The spaces around the first text are gone, and the refused second one left no line.
  expect(shown()).toEqual(['me: One', 'me: Three']);
});

it('lets them write again soon after the clock was set back', async () => {
  const { chat } = await open(null);
  chat.send('One');
  // Puts the clock an hour before the time of the last sending. The pending tick still comes after
  // one second, and measuring anew then finds no wait left.
  vi.setSystemTime(Date.now() - 3_600_000);
  vi.advanceTimersByTime(1000);
  expect([chat.cooldownLeft.value, chat.send('Two')]).toEqual([null, true]);
});

it('shows only what passed between the two on this channel, also after the connection was made anew', async () => {
  const { chat, holder, store, messages, privateMessages, shown } = await open(kim);
  // By default a message goes to the person on their own channel, so each call below names only
  // what differs.
  const from = (socketId: string, message: string, room = 'harbour', receiver = 'me') =>
    privateMessages.next({ socketId, message, room, receiver, name: socketId });
  chat.send('Hello');
  vi.useRealTimers();
  from('kim', 'Hello back');
  from('eve', 'From somebody else');
  from('kim', 'On another channel', 'pilots');
  messages.next({ ...kim, room: 'harbour', message: 'To everybody' });
  // From here on the stored id is the new one. The line sent as "me" must still count as the
  // person's own.
  await store.setStringValue('socket_id', 'me again');
  from('kim', 'Still there?', 'harbour', 'me again');
  expect(shown()).toEqual(['me: Hello', 'Hello back', 'Still there?']);
  // Equal down to the ids: each chat numbers from 0 in the order in which it first shows a
  // message, and both show the same three.
  expect(new ChannelChat(kim, holder, store).lines.value).toEqual(chat.lines.value);

  await store.setStringValue('room_name', 'pilots');
  // Called by hand, because the chat follows the messages and the names but not the stored
  // channel.
  chat.takeMessages();
  expect(shown()).toEqual(['On another channel']);
});

it("stays one conversation when the colleague's connection changes, and reaches them over each that they have", async () => {
  const names = DirectoryNames.instance;
  // Lets the channel's code ask the same directory as the chat does, so both agree on which
  // connections are one person.
  sessionHooks.fill({ ...noSessionHooks, whoIsOver: (id) => names.whoIsOver(id) });
  // The hooks and the directory are shared by the whole module, so the next test would otherwise
  // inherit these people.
  onTestFinished(() => {
    sessionHooks.fill(noSessionHooks);
    names.clear();
  });
  const { chat, holder, store, participants, privateMessages, sent, shown } = await open(kim);
  const come = (socket_id: string, user_id: number) => {
    participants.push(Participant.fromJson({ socket_id, user_id, name: 'Kim' }) ?? expect.fail());
    names.metOnTheChannel(participants);
  };
  const from = (socketId: string, message: string) =>
    privateMessages.next({ socketId, message, room: 'harbour', receiver: 'me', name: 'Kim' });
  // Empties the array in place, since the repository holds this very one. A new array would not
  // reach it.
  participants.length = 0;
  come('kim', 4);
  // Has the same name but another user id, so nothing may be matched by name alone.
  come('another Kim', 5);
  from('kim', 'Where are you?');
  // The service doesn't know yet that the first one is broken.
  come('kim again', 4);
  chat.send('Here');
  // One text goes out twice, over both connections of user 4, and not to user 5. It still makes a
  // single line below.
  expect(sent.mock.calls).toEqual([
    ['Here', 'kim'],
    ['Here', 'kim again'],
  ]);
  vi.useRealTimers();
  from('kim again', 'I see you');
  from('another Kim', 'From somebody else');
  const all = ['Where are you?', 'me: Here', 'I see you'];
  expect(shown()).toEqual(all);
  // Opened through the second connection, it also finds what came over the first, because both
  // lead to user 4.
  const openedAnew = new ChannelChat({ socketId: 'kim again', name: 'Kim' }, holder, store);
  expect(openedAnew.lines.value.map(({ text }) => text)).toEqual(all.map((line) => line.replace('me: ', '')));
});

it('says of a guest that they are one, and warns of a reserved name', async () => {
  const { chat, messages } = await open(null);
  const names = DirectoryNames.instance;
  onTestFinished(() => names.clear());
  // Ties the connection to user 4 before any name is known, which is what later lets the
  // directory's role reach the line.
  names.metOnTheChannel([Participant.fromJson({ socket_id: 'kim', user_id: 4 }) ?? expect.fail()]);
  messages.next({ socketId: 'kim', name: 'System Bot', room: 'harbour', message: 'Hello' });
  // The directory is only asked once they have come.
  names.rememberAll([{ id: 4, name: 'System Bot', handle: '', role: 'Guest' }]);
  // The name is a Hangul filler, a character that shows as blank. Such a sender is called
  // "Someone".
  messages.next({ socketId: 'eve', name: '\u3164', room: 'harbour', message: 'Hello' });
  expect(chat.lines.value).toMatchObject([
    { name: 'System Bot (Guest)', posesAsTheSystem: true },
    { name: 'Someone', posesAsTheSystem: false },
  ]);
});

it('is drawn once for all that a program writes at a time, each line anew only if it is', async () => {
  const { chat, messages, shown } = await open(null);
  const write = (message: string) => messages.next({ ...kim, room: 'harbour', message });
  write('First');
  const [first] = chat.lines.value;
  const draw = vi.fn();
  // A BehaviorSubject tells a new subscriber its current value at once. Skipping that one leaves
  // only later drawings to be counted.
  const drawing = chat.lines.pipe(skip(1)).subscribe(draw);
  onTestFinished(() => drawing.unsubscribe());
  // Holds the drawing back until isThere is called below, so that a burst of messages costs one
  // drawing.
  TheAnswerComesFirst.isAwaited();
  // More than the holder keeps, so the oldest messages drop out, among them the very first.
  for (let count = 0; count < 1100; count++) write(`${count}`);
  expect(draw).not.toHaveBeenCalled();
  TheAnswerComesFirst.isThere();
  expect(draw).toHaveBeenCalledOnce();
  expect(shown().at(-1)).toBe('1099');
  const ids = chat.lines.value.map(({ id }) => id);
  expect(ids).not.toContain(first?.id);
  write('Last');
  // One line leaves at the start and one joins at the end. Those between keep their ids, so React
  // can keep their bubbles.
  expect(chat.lines.value.map(({ id }) => id).slice(0, -1)).toEqual(ids.slice(1));
});
