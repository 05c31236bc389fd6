/*
 * Checks MessageBloc against a made-up channel whose sends echo back through the same subjects
 * that the bloc listens to. Each test builds its own bloc with onAChannel, pushes lines in as
 * others or sends them as "me", and then compares the kept lists, the run of states, the sounds
 * and the error cards. The outcomes of a send are told apart by its answer: true for sent, false
 * for not sent, null for nobody knows.
 */
import { Subject } from 'rxjs';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { noSocketRepository } from '../noSocketRepository.fixture.ts';
import { Participant } from '../records/Participant.ts';
import type { PrivatePttMessage } from '../records/PrivatePttMessage.ts';
import type { PttMessage } from '../records/PttMessage.ts';
import { noSessionHooks } from '../session/noSessionHooks.fixture.ts';
import { sessionHooks } from '../session/SessionHooks.ts';
import { MessageBloc } from './MessageBloc.ts';

// The spies sit on objects that all tests share, so calls counted in one test would otherwise show
// up in the next.
afterEach(() => vi.restoreAllMocks());

const from = (socketId: string, message: string) => ({ room: 'harbour', name: 'Kim', socketId, message });

/** A channel on which everything that this person sends comes back to them, as to everybody else. */
function onAChannel() {
  const messages = new Subject<PttMessage>();
  const privateMessages = new Subject<PrivatePttMessage>();
  // The echo goes out before the promise settles, so the bloc must recognise it while its send is
  // still pending. The name differs on purpose: a copy is matched by socket id and text alone.
  const message = vi.fn(async (socketId: string, text: string): Promise<boolean | null> => {
    // The server knows the person by the name that the session has stored.
    messages.next({ ...from(socketId, text), name: 'Kim K.' });
    return true;
  });
  // Called once for each connection of the receiver, so one private message to a member with two
  // connections echoes twice.
  const privateMessage = vi.fn(async (text: string, receiver: string): Promise<boolean | null> => {
    privateMessages.next({ ...from('me', text), receiver });
    return true;
  });
  const participants = ['kim', 'kim again', 'mei'].map(
    (id) => Participant.fromJson({ socket_id: id }) ?? expect.fail(),
  );
  // The fixture is spread first, so that the members below it replace its own.
  const bloc = new MessageBloc({
    ...noSocketRepository,
    participants,
    isOwnSocket: (id) => id === 'me',
    messages,
    privateMessages,
    message,
    privateMessage,
  });
  const states: string[] = [];
  // A BehaviorSubject gives its current value on subscribing, which is why the recorded states
  // begin with MessageInitial.
  bloc.state.subscribe(({ kind }) => states.push(kind));
  return { bloc, states, messages, privateMessages, message, privateMessage };
}

it('shows every message, a second "Help" too, but an own one only once', async () => {
  const playChannelMessage = vi.spyOn(AudioPlayerHelper, 'playChannelMessage');
  const { bloc, messages, message, states } = onAChannel();
  messages.next(from('kim', 'Help'));
  await bloc.sendMessage(from('me', 'Help'));
  await bloc.sendMessage(from('me', 'Help'));
  messages.next(from('kim', 'Help'));

  // Each echo uses up one waiting own line, so two equal texts from "me" stay two. The second one
  // from "kim" has another socket id and is kept as well.
  expect(bloc.messages.map(({ socketId }) => socketId)).toEqual(['kim', 'me', 'me', 'kim']);
  expect(bloc.state.value).toEqual({
    kind: 'SocketMessagesUpdated',
    messages: bloc.messages,
    newest: from('kim', 'Help'),
  });
  expect(states).toEqual([
    'MessageInitial',
    'SocketMessagesUpdated',
    'SocketMessageSent',
    'SocketMessageSent',
    'SocketMessagesUpdated',
  ]);
  // Only the two lines from "kim" sound; for an echo the bloc returns before it plays anything or
  // changes the state.
  expect(playChannelMessage).toHaveBeenCalledTimes(2);
  expect(message).toHaveBeenCalledWith('me', 'Help');
});

it('keeps private messages apart, and shows an own one once, over however many connections it goes', async () => {
  // The first word stands for the member: "kim" and "kim again" are one, "mei" is another and must
  // get nothing.
  sessionHooks.fill({ ...noSessionHooks, whoIsOver: (id) => id?.split(' ')[0] ?? '' });
  onTestFinished(() => sessionHooks.fill(noSessionHooks));
  const { bloc, privateMessages, privateMessage } = onAChannel();
  await bloc.sendPrivateMessage({ ...from('me', 'Help'), receiver: 'kim' });
  privateMessages.next({ ...from('kim', 'Help'), receiver: 'me' });
  privateMessages.next({ ...from('kim', 'Help'), receiver: 'me' });
  // The line to "kim" was added on sending, and its two echoes are dropped because they come from
  // an own socket. Lines from others are not compared with each other, so both equal ones stay.
  expect(bloc.privateMessages.map(({ receiver }) => receiver)).toEqual(['kim', 'me', 'me']);
  expect(bloc.messages).toEqual([]);
  expect(privateMessage.mock.calls).toEqual([
    ['Help', 'kim'],
    ['Help', 'kim again'],
  ]);

  bloc.close();
  privateMessages.next({ ...from('kim', 'Help'), receiver: 'me' });
  expect(bloc.privateMessages).toHaveLength(3);
});

it('shows nobody what was written to whoever was in before, nor that what they wrote may be lost', async () => {
  const error = vi.spyOn(AppNotifications.instance, 'error');
  const { bloc, messages, privateMessages, message, privateMessage } = onAChannel();
  // This also replaces the echo, so no copy comes back for either send.
  message.mockResolvedValue(null);
  privateMessage.mockResolvedValue(null);
  // Not awaited yet: both calls have run to their first await, so their lines are already in the
  // lists when forget is called.
  const sending = [
    bloc.sendMessage(from('me', 'Help')),
    bloc.sendPrivateMessage({ ...from('me', 'Help'), receiver: 'kim' }),
  ];
  messages.next(from('kim', 'Help'));
  privateMessages.next({ ...from('kim', 'Only you'), receiver: 'me' });
  // The pending sends still hold the conversation from before. It is no longer the current one
  // when they finish, so they raise no card and leave the state at MessageInitial.
  bloc.forget();
  await Promise.all(sending);
  expect([bloc.messages, bloc.privateMessages, bloc.state.value.kind]).toEqual([[], [], 'MessageInitial']);
  expect(error).not.toHaveBeenCalled();
});

it('says when a message was not sent, and does not show it as sent', async () => {
  const playSent = vi.spyOn(AudioPlayerHelper, 'playSent');
  const error = vi.spyOn(AppNotifications.instance, 'error');
  const { bloc, message, messages } = onAChannel();
  message.mockResolvedValueOnce(false);
  await bloc.sendMessage(from('me', 'Help'));
  expect(bloc.messages).toEqual([]);
  expect(bloc.state.value).toEqual({ kind: 'MessageNotSent' });
  // With null the line is taken out just as with false, but the null is passed on, and so the
  // words say that it may be lost instead of not sent.
  message.mockResolvedValueOnce(null);
  await bloc.sendMessage(from('me', 'Help'));
  expect(error.mock.calls.map(([words]) => words)).toEqual([
    t('ptt.messageNotSent'),
    t('ptt.messageMayBeLost'),
  ]);
  expect(playSent).not.toHaveBeenCalled();

  // Only the acknowledgement was lost: everybody has the message.
  message.mockImplementationOnce(async () => {
    messages.next(from('me', 'Here'));
    return false;
  });
  // The echo has already used up the waiting line, so there is nothing to take back: the message
  // counts as arrived despite the false.
  await bloc.sendMessage(from('me', 'Here'));
  expect(bloc.messages).toEqual([from('me', 'Here')]);
  expect(playSent).toHaveBeenCalledOnce();

  // The one of which nobody knew has arrived after all.
  const takenBack = vi.spyOn(AppNotifications.instance, 'takeBack');
  // This text was taken back above and no longer waits for a copy, so it comes in as a new line;
  // being an own one, it also withdraws the card.
  messages.next(from('me', 'Help'));
  // The last error is still the one for null, since "Here" raised none, so its key must be the one
  // withdrawn.
  expect(takenBack).toHaveBeenCalledWith(error.mock.lastCall?.[1]?.dedupeKey);
});

it.each([
  ['was not sent when its receiver has left', 'jonas', 'ptt.messageNotSent'],
  ['may not have arrived when the service answers nothing after it', 'kim', 'ptt.messageMayBeLost'],
] as const)('says that a private message %s', async (_what, receiver, words) => {
  const error = vi.spyOn(AppNotifications.instance, 'error');
  const { bloc, privateMessage } = onAChannel();
  // For "jonas" no participant matches, so nothing is sent and the empty list of answers counts as
  // false. For "kim" the answer is null. Both make the method return false, and only the words
  // differ.
  privateMessage.mockResolvedValue(null);
  expect(await bloc.sendPrivateMessage({ ...from('me', 'Help'), receiver })).toBe(false);
  expect([bloc.privateMessages, error.mock.lastCall?.[0]]).toEqual([[], t(words)]);
});

it('keeps what others wrote, however much one person writes, under whatever name and over however many connections', () => {
  // Everyone but "mei" is member 2, so the hundred connections used below count as one writer.
  sessionHooks.fill({ ...noSessionHooks, whoIsOver: (id) => (id === 'mei' ? '3' : '2') });
  onTestFinished(() => sessionHooks.fill(noSessionHooks));
  const { bloc, messages } = onAChannel();
  const written = Array.from({ length: 20 }, (_, n) => `Avalanche ${n}`);
  for (const line of written) messages.next(from('mei', line));
  for (let count = 0; count < 1500; count++) messages.next(from(`kim-${count % 100}`, `${count}`));
  expect(bloc.messages.length).toBe(1000);
  // 20 lines and 1500 make 1520, which is 520 over the limit of 1000. All of those come from the
  // busy writer, "0" to "519", so "520" follows the untouched lines of "mei".
  expect(bloc.messages.map(({ message }) => message).slice(0, 21)).toEqual([...written, '520']);
});
