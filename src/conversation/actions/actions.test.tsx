// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { refusal } from '../../account/session/FakeCustomerServer.fixture.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { FakeAnswer } from '../../network/answering.fixture.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import '../../ui/texts/homeTexts.ts';
import { Outbox } from '../../chat/outbox/Outbox.ts';
import { ModalHost } from '../../ui/layout/ModalHost.tsx';
import { openModals } from '../../ui/layout/modals.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChatThread, type ThreadInputs } from '../thread/ChatThread.ts';
import { forwardChoices } from './forward/forwardChoices.ts';
import { forwardChosen } from './forward/forwarding.ts';

let chat: AccountInTest;
/** One for each request, in their order. Loading the history always fails, so that what is shown stays. */
let answers: FakeAnswer[];
let toasts: string[];

const notAllowed = refusal(403, 'customer_chat_not_allowed');
/**
 * Reactions, pins and deletions end by loading the history again. Those requests are left out, so
 * that the tests count only what a person's action sent.
 */
const sent = () => chat.asked.filter(({ path }) => path !== 'history');

beforeEach(async () => {
  chat = await AccountInTest.start();
  [answers, toasts] = [[], []];
  // Once the queue is used up, each further request gets the empty answer `{}`, so a test lists
  // answers only as far as they matter to it.
  chat.answer = (path) => (path === 'history' ? { status: 502 } : (answers.shift() ?? {}));
  // Toasts are recorded rather than shown. Error toasts are collected here too, as the refusals
  // expected below show.
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation((words) => void toasts.push(words));
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * A team conversation unless `inputs` says otherwise. The messages are put straight into the
 * state, so no history has to load first.
 */
function threadOf(messages: ChatMessage[], inputs: Partial<ThreadInputs> = {}): ChatThread {
  const thread = new ChatThread(chat.visit, {
    conversation: { scope: 'team' },
    mayRead: true,
    openPerson() {},
    ...inputs,
  });
  thread.update({ messages });
  return thread;
}

/**
 * The spaces matter: copying must keep the one before "One", sharing must trim it, and the second
 * message has nothing but a space and so adds no line to a copy.
 */
const [one, two, three] = [
  aMessage({ id: 1, body: ' One' }),
  aMessage({ id: 2, body: ' ' }),
  aMessage({ id: 3, body: 'Three' }),
];
const withRights = (message: ChatMessage, rights: Partial<ChatMessage['rights']>) => ({
  ...message,
  rights: { ...message.rights, ...rights },
});

describe('reacting', () => {
  // Gives one string for each message, such as '✅1,🔥1', and an empty string for a message without
  // reactions.
  const marks = ({ state }: ChatThread) =>
    state.value.messages.map(({ reactions }) => reactions.map(({ emoji, count }) => emoji + count).join());
  const counted = (emoji: string, count: number) => answerWith({ reactions: [{ emoji, count, mine: true }] });

  // The answer to 👍 is held back until 🔥 has been answered with a count of 4. By then 👍 is no
  // longer the latest choice, so its late count of 9 must change nothing, and no mark may be left
  // pending.
  it('shows a guess at once, and takes only the answer to the latest choice', async () => {
    const thread = threadOf([one]);
    const late = chat.holdNextAnswer();
    answers = [counted('🔥', 4)];
    const first = thread.actions.react(one, '👍');
    expect(marks(thread)).toEqual(['👍1']);
    const answerTheFirst = await late;
    await thread.actions.react(one, '🔥');
    answerTheFirst(counted('👍', 9));
    await first;
    expect(marks(thread)).toEqual(['🔥4']);
    expect(thread.state.value.pendingMarks.size).toBe(0);
  });

  // The first choice guesses ✅1,👍1 and the second ✅1,🔥1. Going back one step would leave the first
  // guess standing, so the second choice inherits `before` from the first, which is ✅2. The first
  // refusal is ignored as outdated, hence a single toast.
  it('goes back to what the server had when two quick choices are refused', async () => {
    const thread = threadOf([{ ...one, reactions: [{ emoji: '✅', count: 2, mine: true, people: [] }] }]);
    answers = [notAllowed, notAllowed];
    const both = [thread.actions.react(one, '👍'), thread.actions.react(one, '🔥')];
    expect(marks(thread)).toEqual(['✅1,🔥1']);
    await Promise.all(both);
    expect([marks(thread), toasts]).toEqual([['✅2'], ['That could not be saved.']]);
  });

  // The first three answers leave 👍 held for message 1 and, since 🙏 replaces 😂, only 🙏 for message
  // 2. The first flush meets the 503 on 👍, keeps it and sends nothing more. The second gets a 404
  // for 👍, which takes the mark off with a toast, and goes on to 🙏. The third finds nothing left
  // to send.
  it('holds marks without a network, through a 503, and lets a refused one make way for the next', async () => {
    const thread = threadOf([one, two]);
    const waiting = WaitingToSend.of(chat.visit);
    answers = [noNetwork, noNetwork, noNetwork, { status: 503 }, { status: 404 }, counted('🙏', 1)];
    await thread.actions.react(one, '👍');
    await thread.actions.react(two, '😂');
    await thread.actions.react(two, '🙏');
    await waiting.flush();
    expect([marks(thread), toasts]).toEqual([['👍1', '🙏1'], []]);
    await waiting.flush();
    expect([marks(thread), toasts]).toEqual([['', '🙏1'], ['That could not be saved.']]);
    await waiting.flush();
    expect(
      sent()
        .slice(3)
        .map(({ body }) => body.emoji),
    ).toEqual(['👍', '👍', '🙏']);
  });

  // Both threads belong to the same visit and so share what is waiting. The first flush finds no
  // network and keeps 👍. Choosing 🔥 in the new thread drops it, so the last flush sends nothing
  // more.
  it('holds a mark whose conversation was left, until a later choice replaces it', async () => {
    const left = threadOf([one]);
    answers = [noNetwork, noNetwork];
    const reacting = left.actions.react(one, '👍');
    left.close();
    await reacting;
    const waiting = WaitingToSend.of(chat.visit);
    await waiting.flush();
    await threadOf([one]).actions.react(one, '🔥');
    await waiting.flush();
    expect(sent().map(({ body }) => body.emoji)).toEqual(['👍', '👍', '🔥']);
  });

  // Here the first request is still under way when the second choice is made, so there is nothing
  // waiting to drop yet. When it then fails for want of a network, the comparison with
  // `latestChoices`, which is kept by visit and not by thread, stops 👍 from being held.
  it('never sends a mark again that was changed after the conversation was left and opened anew', async () => {
    const left = threadOf([one]);
    const late = chat.holdNextAnswer();
    const reacting = left.actions.react(one, '👍');
    const answerTheFirst = await late;
    left.close();
    await threadOf([one]).actions.react(one, '👎');
    answerTheFirst(noNetwork);
    await reacting;
    await WaitingToSend.of(chat.visit).flush();
    expect(sent().map(({ body }) => body.emoji)).toEqual(['👍', '👎']);
  });
});

describe('forwarding', () => {
  const crew = { conversation: { scope: 'group', groupId: 7 }, name: 'Crew' } as const;

  // Each row has the answers for messages 1, 2 and 3, then the toasts expected. What arrived is
  // told first and what did not second; when nothing arrived there is one toast only. A refusal in
  // the middle must not stop the third message from being sent.
  it.each([
    [
      [200, 403, 200],
      ['2 sent to Crew', /^Some of them cannot be passed on/],
    ],
    [[403, 500, 403], [/^That cannot be passed on/]],
    [
      [404, 200, 404],
      ['Sent to Crew', /^Some of them were not passed on/],
    ],
    [[404, 404, 404], [/^They were not passed on/]],
  ])('goes on in order after the conversation is left, and tells of %j', async (statuses, told) => {
    const thread = threadOf([]);
    answers = statuses.map((status) => (status === 403 ? notAllowed : { status }));
    // `allowDownload: false` is what turns a 403 into "cannot be passed on". The same refusal for
    // the plain `one` in the next test reads "were not passed on".
    const notToBeKept = [one, two, three].map((message) => ({ ...message, allowDownload: false }));
    const forwarding = forwardChosen(thread, notToBeKept, crew);
    // Closed without waiting, while the forwarding is still under way.
    thread.close();
    await forwarding;
    expect(sent()).toMatchObject([1, 2, 3].map((message_id) => ({ body: { message_id, group_id: 7 } })));
    expect(toasts).toEqual(told.map((words) => expect.stringMatching(words)));
  });

  it('tells of each forward, also right after the same toast has gone, and why it was refused', async () => {
    // This test needs the real cards, so the recording of toasts from `beforeEach` is taken off.
    vi.restoreAllMocks();
    const cards = AppNotifications.instance;
    onTestFinished(cards.hostIsPresent());
    const restricted = refusal(403, 'customer_chat_restricted');
    answers = [{ status: 200 }, { status: 200 }, { status: 500 }, restricted, notAllowed];
    const told = [
      /^Sent to/,
      /^Sent to/,
      /^No answer came/,
      /your warning is in force/,
      /were not passed on/,
    ];
    for (const words of told) {
      cards.somethingWasPressed();
      await forwardChosen(threadOf([]), [one], crew);
      expect(cards.showing.value).toMatchObject([{ message: expect.stringMatching(words) }]);
      // Each round expects exactly one card, so the card of the round before has to go first. It
      // also makes the second "Sent to" prove itself, since it cannot be the first one still
      // showing.
      for (const { id } of cards.showing.value) cards.remove(id);
    }
  });

  // The message may not be downloaded either, yet the block is the reason that is told.
  it('to somebody whom they have blocked says so', async () => {
    BlockedUsers.of(chat.visit).setBlocked(2, true);
    answers = [notAllowed];
    const jonas = { conversation: { scope: 'private', peer: 2 }, name: 'Jonas' } as const;
    await forwardChosen(threadOf([]), [{ ...one, allowDownload: false }], jonas);
    expect(toasts).toEqual([expect.stringMatching(/^You have blocked this person/)]);
  });

  // The first line is awaited and goes alone. The next two are written without waiting and leave
  // as one request, joined by a line break. The forward must come after them, or the group would
  // read it before the words that introduce it.
  it('goes behind the lines that were written to the same group before it', async () => {
    const outbox = Outbox.of(chat.visit, crew.conversation);
    const write = (text: string) => outbox.send({ text, reply: null, isPrepared: false, writtenAfter: 0 });
    await write('Turn left');
    for (const line of ['at the mill,', 'this is the way:']) void write(line);
    await forwardChosen(threadOf([]), [one], crew);
    // A forward carries no text of its own, so its path stands in for it in the list.
    expect(sent().map(({ path, body }) => body.body ?? path)).toEqual([
      'Turn left',
      'at the mill,\nthis is the way:',
      'forward',
    ]);
  });

  it('is the same one when it is tried again after a lost answer, and a new one after a yes', async () => {
    answers = [{ status: 502 }, { status: 200 }, { status: 200 }];
    for (const _ of answers) await forwardChosen(threadOf([]), [one], crew);
    const [lost, again, another] = sent().map(({ body }) => body.client_key);
    expect([again === lost, another === lost]).toEqual([true, false]);
  });

  // The first message was answered with 200 and the second with 502. Passing both on again must
  // repeat both keys, also that of the message which had already arrived.
  it('brings nothing twice when several are tried again because one of them had no answer', async () => {
    answers = [{ status: 200 }, { status: 502 }, { status: 200 }, { status: 200 }];
    for (const _ of ['lost', 'again']) await forwardChosen(threadOf([]), [one, two], crew);
    const keys = sent().map(({ body }) => body.client_key);
    expect(keys.slice(2)).toEqual(keys.slice(0, 2));
  });

  // While the first request hangs, the second call sends both messages. Then the first call gets
  // its 502 and still goes on to message 2. That makes four requests but only two pairs of message
  // and key.
  it('brings nothing twice when several are passed on again while the first of them hangs', async () => {
    const hanging = chat.holdNextAnswer();
    const first = forwardChosen(threadOf([]), [one, two], crew);
    const answerTheFirst = await hanging;
    await forwardChosen(threadOf([]), [one, two], crew);
    answerTheFirst({ status: 502 });
    await first;
    const keys = sent().map(({ body }) => `${body.message_id} ${body.client_key}`);
    expect([keys.length, new Set(keys).size]).toEqual([4, 2]);
  });

  // The first four requests share two keys, because the second call started before the first had
  // ended. The third call comes after the second got its yes for both messages, so it counts as
  // meant and brings two new keys: four in all.
  it('brings nothing twice when several are passed on again while a later one hangs, and on purpose again later', async () => {
    let answerTheSecond = (_: FakeAnswer) => {};
    const second = new Promise<FakeAnswer>((answer) => {
      answerTheSecond = answer;
    });
    const before = chat.answer;
    // Only the request that makes the count two gets the hanging promise. The third and fourth
    // come while it still hangs, and are answered as usual.
    chat.answer = (path, ...rest) => (sent().length === 2 ? second : before(path, ...rest));
    const first = forwardChosen(threadOf([]), [one, two], crew);
    await vi.waitFor(() => expect(sent()).toHaveLength(2));
    await forwardChosen(threadOf([]), [one, two], crew);
    answerTheSecond({ status: 502 });
    await first;
    await forwardChosen(threadOf([]), [one, two], crew);
    const keys = sent().map(({ body }) => `${body.message_id} ${body.client_key}`);
    expect([new Set(keys.slice(0, 4)).size, new Set(keys).size]).toEqual([2, 4]);
  });

  // The channel appears once `room_name` is set, and the team and the single person go with their
  // permissions. Without the right to send text there is no list at all, which is undefined and
  // not an empty one.
  it('offers only where the account may write, and the channel only to somebody on one', async () => {
    const offered = () => forwardChoices(chat.visit)?.map(({ title }) => title);
    expect(offered()).toEqual(['One person', 'The team', 'The branch']);
    await prefs().setStringValue('room_name', 'harbour');
    await AppPermissions.store(prefs(), { chat_team: false, chat_private: false });
    expect(offered()).toEqual(['The channel', 'The branch']);
    await AppPermissions.store(prefs(), { chat_send_text: false });
    expect(offered()).toBeUndefined();
  });
});

describe('choosing', () => {
  // An id below zero is an echo and is refused. Toggling the album while only 3 is chosen adds the
  // missing 1 instead of clearing, and a set keeps the order of adding, hence [3, 1]. Message 2
  // stays out throughout because its `select` right is off.
  it('takes a whole album without what may not be chosen, never an echo, and lets go of what is removed', () => {
    const album = [one, withRights(two, { select: false }), three];
    const thread = threadOf(album);
    const { choosing } = thread;
    const chosenBy = (step: () => void) => {
      step();
      return [...choosing.chosen.value];
    };
    expect(chosenBy(() => choosing.start([aMessage({ id: -1 })]))).toEqual([]);
    expect(chosenBy(() => choosing.start(album))).toEqual([1, 3]);
    expect(chosenBy(() => choosing.toggle([one]))).toEqual([3]);
    expect(chosenBy(() => choosing.toggle(album))).toEqual([3, 1]);
    // Nothing is called on `choosing` here: the choice follows the thread's messages, and drops 3
    // as soon as it is marked deleted.
    expect(chosenBy(() => thread.update({ messages: [one, { ...three, deleted: true }] }))).toEqual([1]);
    expect(chosenBy(() => choosing.toggle([one]))).toEqual([]);
  });

  // The clipboard refuses once and then accepts. After the refusal all three stay chosen, so that
  // the person can try again; the choice ends only with the copy that worked. The messages are
  // chosen newest first to show that the text is put in order.
  it('copies the words as they stand, the oldest first, and goes on when the clipboard refuses', async () => {
    const writeText = vi.fn().mockRejectedValueOnce(new Error('Not allowed'));
    vi.stubGlobal('navigator', { clipboard: { writeText } });
    const { choosing } = threadOf([one, two, three]);
    choosing.start([three, two, one]);
    await choosing.copy();
    expect(choosing.chosen.value.size).toBe(3);
    await choosing.copy();
    expect(writeText).toHaveBeenLastCalledWith(' One\nThree');
    expect([choosing.chosen.value.size, toasts]).toEqual([0, ['That could not be copied.', 'Copied']]);
  });
});

it('tells whoever has left the conversation that a pin was refused', async () => {
  const thread = threadOf([one]);
  answers = [notAllowed];
  const pinning = thread.actions.doWithMessage(one, 'pin');
  thread.close();
  await pinning;
  expect(toasts).toEqual(['That could not be pinned.']);
});

describe('deleting', () => {
  const theirs = withRights(one, { delete: true });
  const privately = { conversation: { scope: 'private', peer: 2 }, peerName: ' Ben ' } as const;

  // The tick box needs the `delete` right and, in a private conversation, also that the message is
  // one's own. The rows are: theirs in private, own in private, theirs in the team, and own
  // without the right. The name ' Ben ' is expected trimmed in the label.
  it.each([
    [theirs, privately, undefined],
    [{ ...theirs, mine: true }, privately, 'Delete for Ben too'],
    [theirs, {}, 'Delete for everyone'],
    [{ ...one, mine: true }, {}, undefined],
  ])(
    'offers to delete for others only where one may, and unticked only hides (%#)',
    async (message, inputs, label) => {
      render(<ModalHost />);
      const thread = threadOf([message, three], inputs);
      const deleting = thread.actions.doWithMessage(message, 'delete');
      const go = await screen.findByTestId('delete-go');
      expect(screen.queryByRole('checkbox')?.closest('label')?.textContent).toBe(label);
      fireEvent.click(go);
      await act(() => deleting);
      expect(sent()).toMatchObject([{ path: 'hide', body: { message_ids: [1] } }]);
      // The history answers 502, so the missing message shows that the row was taken out here and
      // not by a reload. `leaving` must be empty again once the row has folded away.
      expect(thread.state.value).toMatchObject({ messages: [three], leaving: new Set() });
    },
  );

  // The 500 fails the stop, so nothing is hidden. In the second round the stop succeeds and `hide`
  // follows; in the third the box is ticked and `remove` follows. Each round passes the same
  // `card`, which still says it is sharing, so each begins with a stop.
  it('stops sharing where they are before the own card goes, and keeps a card that could not be stopped', async () => {
    const place = { secondsLeft: 900, latitude: 47, longitude: 11, movedAt: null, stopped: false };
    const card = { ...theirs, mine: true, liveLocation: { ...place, sharing: true } };
    const thread = threadOf([card]);
    render(<ModalHost />);
    for (const [answer, forEveryone] of [[{ status: 500 }], [{}], [{}, true]] as const) {
      answers = [answer];
      const deleting = thread.actions.doWithMessage(card, 'delete');
      const go = await screen.findByTestId('delete-go');
      if (forEveryone) fireEvent.click(screen.getByRole('checkbox'));
      fireEvent.click(go);
      await act(() => deleting);
    }
    const stop = 'live-location/stop';
    expect(sent().map(({ path }) => path)).toEqual([stop, stop, 'hide', stop, 'remove']);
  });

  it.each([
    [false, 'Those could not be removed from your copy.'],
    [true, 'Those could not be removed.'],
  ])(
    'tells whoever has left the conversation that it was refused (for everyone: %s)',
    async (isForAll, words) => {
      render(<ModalHost />);
      const thread = threadOf([theirs]);
      const late = chat.holdNextAnswer();
      const deleting = thread.actions.doWithMessage(theirs, 'delete');
      const go = await screen.findByTestId('delete-go');
      if (isForAll) fireEvent.click(screen.getByRole('checkbox'));
      fireEvent.click(go);
      // Resolves once the request is under way, so the conversation is closed between the request
      // and its refusal.
      const answer = await late;
      thread.close();
      answer(notAllowed);
      await act(() => deleting);
      expect(toasts).toEqual([words]);
    },
  );

  it('lets the next start say that nobody knows whether it was done for everyone', async () => {
    render(<ModalHost />);
    const late = chat.holdNextAnswer();
    // Not awaited, because this deletion gets no answer before the page is gone.
    void threadOf([theirs]).actions.doWithMessage(theirs, 'delete');
    const go = await screen.findByTestId('delete-go');
    fireEvent.click(screen.getByRole('checkbox'));
    fireEvent.click(go);
    await late;
    await act(() => chat.killThePage());
    expect(toasts).toContain('This may not have arrived: the deletion of messages for everyone.');
  });

  // Closing the thread has to settle the open question as unanswered. Otherwise the awaited
  // deletion would never end, and the modal would outlive its conversation.
  it('takes its question away with the conversation', async () => {
    const thread = threadOf([one]);
    const deleting = thread.actions.doWithMessage(one, 'delete');
    thread.close();
    await deleting;
    expect([openModals.value, sent()]).toEqual([[], []]);
  });
});

// The three rows are a share that works, one that the person called off, which is no failure and
// stays silent, and a browser without `share`. Only the last one may touch the clipboard, and it
// gets 'One' without the space in front.
it.each([
  [async () => {}, ['Shared']],
  [() => Promise.reject(new DOMException('', 'AbortError')), []],
  [undefined, ['This device has nothing to share to, so the words are on your clipboard.']],
])('shares a text, or puts it on the clipboard where that is not possible (%#)', async (share, told) => {
  const writeText = vi.fn();
  vi.stubGlobal('navigator', { share, clipboard: { writeText }, userActivation: { isActive: true } });
  await threadOf([one]).actions.doWithMessage(one, 'share');
  expect([toasts, writeText.mock.calls]).toEqual([told, share ? [] : [['One']]]);
});

// Browsers open the share sheet only shortly after a press. With `isActive` false the sheet is not
// tried; a toast offers an action instead, and pressing it counts as the fresh press.
it('asks for another press where fetching took so long that the browser opens no share sheet', async () => {
  const share = vi.fn(async () => {});
  const userActivation = { isActive: false };
  vi.stubGlobal('navigator', { share, userActivation });
  await threadOf([one]).actions.doWithMessage(one, 'share');
  expect([toasts, share.mock.calls]).toEqual([['Ready to share'], []]);
  userActivation.isActive = true;
  // Runs the action of the last toast by hand, as the recorded `show` draws no button. Its result
  // is not awaited here, hence the `waitFor` below.
  vi.mocked(AppNotifications.instance.show).mock.lastCall?.[1]?.onAction?.();
  await vi.waitFor(() => expect(toasts).toEqual(['Ready to share', 'Shared']));
  expect(share).toHaveBeenCalledExactlyOnceWith({ text: 'One' });
});
