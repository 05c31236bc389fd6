// @vitest-environment jsdom
import axios from 'axios';
import { Subscription } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { ActiveRestriction, ActiveRestrictionStore } from '../../account/rights/ActiveRestriction.ts';
import { FakeCustomerServer, refusal } from '../../account/session/FakeCustomerServer.fixture.ts';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import type { WhyAnAccountLeaves } from '../../account/visit/AccountLeaving.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { ChatDrafts } from '../../chat/ChatDrafts.ts';
import { isInReach } from '../../chat/requests/isInReach.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import type { FakeAnswer } from '../../network/answering.fixture.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { getIt } from '../../services.ts';
import { prefs, SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { isWriting } from '../../ui/isWriting.ts';
import '../../ui/texts/homeTexts.ts';
import { account as subject } from '../../account/start.ts';
import { resumeUnsent } from '../../chat/outbox/resumeUnsent.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { conversation } from '../start.ts';
import { ChatThread, type ThreadInputs } from '../thread/ChatThread.ts';

const withBen: ConversationId = { scope: 'private', peer: 2 };
const team: ConversationId = { scope: 'team' };
const offline = { fails: 'ERR_NETWORK' };
/**
 * An aborted request leaves open whether the server took the text. The tests therefore expect
 * other words after it than after the plain network error above.
 */
const lost = { fails: 'ECONNABORTED' };
const comesOnceByItself = 'No answer came. This is sent again by itself, and will not arrive twice.';
const refused = refusal(422, 'customer_chat_bad_message');
/**
 * The person's own message that most tests edit or answer. Its id comes back in the expectations
 * as message_id 7 or reply_to 7, and its body as the quote or as the text of an opened edit.
 */
const mine = aMessage({ id: 7, mine: true, body: 'At the hut' });

let server: FakeCustomerServer;
let visit: AccountVisit;
let toasts: string[];
/** What the server says to a text or an edit, in place of taking it. */
let answer: (body: unknown) => FakeAnswer | undefined | Promise<FakeAnswer | undefined>;
/**
 * The request bodies that the server took, in order of arrival. Those that were refused, failed or
 * never answered are missing. A text that is taken twice under one client key stands here twice,
 * since nothing on this list is merged.
 */
let taken: Record<string, unknown>[];

// Starts each test with a signed-in account, an empty list of toasts and a server that takes every
// text and edit. The visit has to be the current one before a thread is opened for it.
beforeEach(async () => {
  const store = await signedInPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  const scopeId = CustomerAccountScope.activeScopeId(store) ?? '';
  visit = new AccountVisit({ scopeId, accountId: 'ada', serverId: 'harbour' });
  AccountVisit.current.next(visit);
  toasts = [];
  // Keeps the words of a toast and shows none, so the tests can compare them in the order in which
  // they came.
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation((words) => void toasts.push(words));
  taken = [];
  answer = () => undefined;
  server = new FakeCustomerServer();
  server.instead = async ({ path, body }) => {
    // Everything but sending and editing fails as without a network. A thread can't fetch its
    // history here, unless a test replaces thread.chat.history, so what is seen on the screen
    // comes from the outbox or from thread.update.
    if (path !== '/chat/send' && path !== '/chat/edit') return offline;
    // Awaited, so that a test can keep a request open for as long as it likes. The text counts as
    // taken when the answer turns out to be undefined, not when the request arrives.
    const instead = await answer(body.body);
    if (!instead) taken.push(body);
    return instead;
  };
});
// Ends whichever visit is the latest, as comeBack puts a new one into the variable. The real
// timers are brought back here because several tests replace them and don't undo it themselves.
afterEach(() => {
  visit.end();
  AccountVisit.current.next(null);
  getIt.clear();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Opens a page on the conversation for the current visit. A second call for the same conversation
 * stands for coming back to it, or for a page that covers the first; both pages then share one
 * outbox, as Outbox.of finds it by visit and conversation.
 */
function open(conversation = withBen, inputs: Partial<ThreadInputs> = {}) {
  const thread = new ChatThread(visit, {
    conversation,
    mayRead: true,
    openPerson() {},
    ...inputs,
  });
  thread.open();
  const { writing } = thread;
  const write = (text: string) => {
    // Replaces the whole text, also words that a refusal has just put back there. A test that
    // wants to send returned words calls writing.send instead.
    writing.text.set(text);
    return writing.send();
  };
  return { thread, writing, write, echoes: () => thread.state.value.echoes.map(({ body }) => body) };
}

/** Keeps the server's next answer back. */
function answerLater(): (given: FakeAnswer | undefined) => void {
  let give: (given: FakeAnswer | undefined) => void = () => {};
  // The executor runs at once, so give already holds the real resolve when it is returned. Until
  // it is called the request stays open.
  const later = new Promise<FakeAnswer | undefined>((resolve) => (give = resolve));
  answer = () => {
    // Steps aside with the first request: the next one is taken at once, although the first still
    // has no answer. Tests that want something else for later requests set answer again after the
    // first has gone out.
    answer = () => undefined;
    return later;
  };
  return give;
}

async function leave(why: WhyAnAccountLeaves) {
  // The visit ends before its data is put away, so answers that arrive from here on find it over:
  // a failed edit returns early, and the store keeps nothing more for it. The reason decides what
  // stays: a switch leaves the unsent words stored, a sign-out doesn't.
  visit.end();
  await subject.forget?.({ ...visit, why, wasInForce: true }, prefs());
}

function comeBack() {
  // Has the same ids but is another visit, and so gets outboxes of its own, which start empty.
  // Whatever a test finds in them afterwards has come from the store.
  visit = new AccountVisit(visit);
  AccountVisit.current.next(visit);
  resumeUnsent(visit);
}

const bodies = () => taken.map(({ body }) => body);
/** As the server keeps them: what comes again under its key is no other message. */
const takenOnce = () =>
  [...new Map(taken.toReversed().map((one) => [one.client_key, one.body])).values()].toReversed();
const flush = () => WaitingToSend.of(visit).flush();
const shell = () => ({ store: prefs(), running: new Subscription(), attempt: vi.fn() });
/**
 * Calls the hook for a page that is hidden or closed. It hands back what the hook returns, so that
 * a test can see when the work is done.
 */
const putAway = (state: 'hidden' | 'detached') => conversation.wentAway?.unsentWords?.(shell(), state);

describe('a text', () => {
  it('shows at once, goes with its quote, and is not overtaken by the next', async () => {
    const { writing, write, echoes } = open();
    const give = answerLater();
    // The emoji takes two UTF-16 units, the 500th and 501st. A cut after 500 would leave half of
    // it, so the expected quote ends after the 499 letters.
    writing.startQuote(aMessage({ id: 5, body: `${'a'.repeat(499)}😀 and more` }));
    // Sent as plain one: the spaces at the ends and the object replacement character are gone from
    // the body and from the echo.
    const both = Promise.all([write(' one\uFFFC '), write('two')]);
    // Compared before anything is awaited. Both echoes stand there, the field is empty and the
    // reply is used up while no request has been answered yet.
    expect([echoes(), writing.text.value, writing.state.value.reply]).toEqual([['one', 'two'], '', null]);
    await vi.waitFor(() => expect(server.to('/chat/send')).not.toEqual([]));
    give(undefined);
    await both;
    // The middle part of the key is the outbox's count, read before the new text raises it: 0 for
    // the first text, 1 for the second.
    expect(taken).toMatchObject([
      {
        body: 'one',
        reply_to: 5,
        quoted_text: 'a'.repeat(499),
        client_key: expect.stringMatching(/^\d+-0-\d+$/),
      },
      { body: 'two', client_key: expect.stringMatching(/^\d+-1-\d+$/) },
    ]);
    // Checked by itself, since toMatchObject overlooks fields that it was not asked about.
    expect(taken[1]).not.toHaveProperty('reply_to');
  });

  it.each([
    ['waits for the network', () => offline],
    ['has no answer yet', () => new Promise<FakeAnswer>(() => {})],
  ])('that %s is tried once more before whoever wrote it signs out', async (_how, firstTry) => {
    const asked = vi.fn(firstTry);
    answer = asked;
    void open(withBen).write('Need two ropes');
    await vi.waitFor(() => expect(asked).toHaveBeenCalled());
    // The server takes texts from here on, so what appears in taken must come from a second try
    // and not from the first one.
    answer = () => undefined;
    void conversation.makingWay?.unsentWords?.();
    await vi.waitFor(() => expect(taken.map(({ body }) => body)).toEqual(['Need two ropes']));
  });

  it.each<[string, () => unknown]>([
    ['a text elsewhere', () => open(team).write('On my way')],
    [
      'an edit beside it',
      () => {
        const { writing, write } = open(withBen);
        writing.startEdit(mine);
        return write('On my way');
      },
    ],
  ])(
    'that waits for the network is not held up at a sign-out by %s that has no answer',
    async (_what, go) => {
      answer = () => offline;
      await open(withBen).write('Need two ropes');
      // Never settles. If the way out waited for this request before it turned to the held text,
      // the wait at the end of the test would run out.
      const asked = vi.fn(() => new Promise<FakeAnswer>(() => {}));
      answer = asked;
      void go();
      await vi.waitFor(() => expect(asked).toHaveBeenCalled());
      answer = () => undefined;
      void conversation.makingWay?.unsentWords?.();
      await vi.waitFor(() => expect(bodies()).toContain('Need two ropes'));
    },
  );

  it('that is just being sent again goes out with the others before whoever wrote it is signed out', async () => {
    answer = () => offline;
    const { write } = open();
    for (const text of ['one', 'two']) await write(text);
    await flush();
    // The flush before may have made any number of tries, so the next one is recognised by a
    // growing count and not by a fixed number.
    const before = server.to('/chat/send').length;
    const give = answerLater();
    void flush();
    await vi.waitFor(() => expect(server.to('/chat/send').length).toBeGreaterThan(before));
    const madeWay = conversation.makingWay?.unsentWords?.();
    // Answers a little after the way out has begun, so that it meets a text which is already being
    // tried again. That text must neither be skipped nor be taken a second time.
    setTimeout(() => give(undefined), 20);
    await madeWay;
    await leave('signedOut');
    expect(bodies()).toEqual(['one', 'two']);
  });

  it('is shown as sent once the server has taken it, before the conversation has been fetched anew', async () => {
    const { thread, write } = open();
    const statuses = () => thread.state.value.echoes.map(({ status }) => status);
    const give = answerLater();
    const writing = write('one');
    expect(statuses()).toEqual(['pending']);
    give(undefined);
    await writing;
    expect(statuses()).toEqual(['sent']);
  });

  it('can be answered only once the server knows it', async () => {
    const { thread, writing, write } = open();
    answer = () => offline;
    await write('Where do we meet?');
    // An echo is made on this side, before the server has given the message an id. There is
    // nothing yet that reply_to could name, so the reply is not begun.
    for (const echo of thread.state.value.echoes) writing.startReply(echo);
    expect(writing.state.value.reply).toBeNull();
  });

  it('goes as its own message in a group, three seconds after the one before, and at once in private', async () => {
    // Date is replaced together with the timers, because the gap is measured by the clock: 3000 ms
    // less the time since the last text was taken.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
    const { writing, write, echoes } = open(team);
    const lines = Promise.all(['At the hut', 'All three', 'Send tea'].map(write));
    expect([echoes(), writing.text.value]).toEqual([['At the hut', 'All three', 'Send tea'], '']);
    const seen = [];
    // The clock stands at 0, 2, 3 and 6 seconds when the pairs are noted. Each pair is the number
    // of texts taken and the seconds left: [1, 1] at 2 s, then [2, 3] at 3 s, where the second
    // text goes out and the countdown begins anew.
    for (const seconds of [0, 2, 1, 3]) {
      await vi.advanceTimersByTimeAsync(seconds * 1000);
      seen.push([bodies().length, writing.cooldown.state.value.left]);
    }
    await lines;
    expect([seen, bodies()]).toEqual([
      [
        [1, 3],
        [1, 1],
        [2, 3],
        [3, 3],
      ],
      ['At the hut', 'All three', 'Send tea'],
    ]);
    const privately = open();
    // No timer is advanced between these two, so a gap in private would make the test hang. The
    // same words twice in a row are allowed here, unlike in a group.
    await privately.write('yes');
    await privately.write('yes');
    expect(bodies().slice(3)).toEqual(['yes', 'yes']);
  });

  it('goes with the others that are written quickly once the server has had the time that it wants between two', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
    const { writing, write } = open(team);
    let nextAt = 0;
    answer = () => {
      // The wait is counted from the last text that was taken. A try at 3 s is told 7, and one at
      // 10 s is let through.
      const retry_after = Math.ceil((nextAt - Date.now()) / 1000);
      if (retry_after > 0) return refusal(429, 'slow', { retry_after });
      nextAt = Date.now() + 10_000;
      return undefined;
    };
    const sent = Promise.all(['At the hut', 'All three', 'Send tea', 'And soup'].map(write));
    // With 10 seconds between texts, three separate ones would need until 30 s. The 15 seconds
    // given here have room for just one more, so the remaining lines are expected as a single
    // message.
    await vi.advanceTimersByTimeAsync(15_000);
    await sent;
    expect([bodies(), writing.text.value, writing.state.value.error]).toEqual([
      ['At the hut', 'All three\nSend tea\nAnd soup'],
      '',
      null,
    ]);

    // A wait of 60 seconds is above longestPause, which is 30, so it isn't sat out. Both lines
    // come back into the field, the second behind the first.
    nextAt = Date.now() + 60_000;
    await Promise.all(['Too', 'many'].map(write));
    expect(writing.text.value).toBe('Too\nmany');
  });

  it('that is half written still answers its message on the next page, until that is called off', async () => {
    const messages = [aMessage({ id: 5, body: 'Where?' }), mine];
    // Stands for a reload: a new visit, a new thread, and a full stop typed before the list has
    // arrived. Writing must not lose the reply merely because its message can't be found yet. The
    // three calls add the three full stops in the final text.
    const openAgain = () => {
      visit.end();
      comeBack();
      const { thread, writing } = open();
      // Before the messages are there.
      writing.text.set(`${writing.text.value}.`);
      thread.update({ messages });
      return writing;
    };
    const { writing } = open();
    writing.startQuote(aMessage({ id: 5, body: 'Where?' }));
    writing.text.set('At the hut');

    const second = openAgain();
    expect(second.state.value.reply).toEqual({ to: messages[0], quote: 'Where?' });
    second.cancelReply();
    const third = openAgain();
    expect(third.state.value.reply).toBeNull();
    third.startReply(mine);
    await openAgain().send();
    expect(taken).toMatchObject([{ body: 'At the hut...', reply_to: 7 }]);
  });

  it('that is half written answers its message also where it is sent before the messages are there', async () => {
    const { writing } = open();
    writing.startQuote(mine);
    writing.text.set('On my way');
    visit.end();
    comeBack();
    const next = open().writing;
    // The prepared messages before and after must neither take the draft's reply with them nor use
    // it up. Only the middle request carries an id and a quote.
    await next.sendPrepared({ text: 'Yes', operator: true });
    await next.send();
    await next.sendPrepared({ text: 'No', operator: true });
    expect(taken.map(({ reply_to, quoted_text }) => [reply_to, quoted_text])).toEqual([
      [undefined, undefined],
      [mine.id, mine.body],
      [undefined, undefined],
    ]);
  });

  it('that is half written stays, with what it answers, while its conversation is open underneath, too', () => {
    const under = open();
    // Covers the first page, so that it doesn't act on the draft while the second page writes it.
    // Once it is in front again it must show the words and the reply that were written above it.
    under.thread.inFront.next(false);
    const over = open();
    over.writing.startReply(mine);
    over.writing.text.set('half a');
    under.thread.update({ messages: [mine] });
    over.thread.close();
    under.thread.inFront.next(true);
    expect([under.writing.text.value, under.writing.state.value.reply?.to]).toEqual(['half a', mine]);
  });

  it.each([false, true])('that is refused still answers its message (after leaving: %s)', async (hasLeft) => {
    let { thread, writing, write } = open();
    const give = answerLater();
    writing.startQuote(mine);
    const sending = write('first');
    // The answer then arrives with no page open for it. The words and their reply have to reach
    // the draft, where the next page finds them.
    if (hasLeft) thread.close();
    give(refused);
    await sending;
    if (hasLeft) ({ thread, writing } = open());
    thread.update({ messages: [mine] });
    await writing.send();
    expect(taken).toMatchObject([{ body: 'first', reply_to: mine.id, quoted_text: mine.body }]);
  });

  it('that is refused after a reload still answers its message', async () => {
    answer = () => offline;
    const { writing, write } = open();
    writing.startReply(mine);
    await write('first');
    visit.end();
    comeBack();
    const next = open();
    // After a reload the held text knows its message by id alone. This list, given before the
    // refusal, lets the reply be restored as a whole message.
    next.thread.update({ messages: [mine] });
    answer = () => refused;
    await WaitingToSend.of(visit).flushAtLast();
    expect([next.writing.text.value, next.writing.state.value.reply?.to]).toEqual(['first', mine]);
  });

  describe('of several that were written quickly to a group', () => {
    // Without its first line the second says the opposite of what was meant. That is why these
    // tests insist on the order, and on the rest going together.
    const lines = ['Do not', 'go to the hut', 'There is an avalanche'];
    const asOne = 'go to the hut\nThere is an avalanche';

    beforeEach(() => {
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
    });

    it.each<[string, () => unknown]>([
      ['the app is put away', () => putAway('hidden')],
      ['the page is closed', () => putAway('detached')],
      ['they sign out', () => void conversation.makingWay?.unsentWords?.()],
    ])('goes at once, in one message with the others, when %s', async (_, go) => {
      const { write, echoes } = open(team);
      for (const line of lines) void write(line);
      // One second in, the first line has been taken and the second still has two seconds to wait.
      // What goes out below therefore does so ahead of its time.
      await vi.advanceTimersByTimeAsync(1000);
      expect(bodies()).toEqual(['Do not']);
      const hasGone = vi.fn();
      void Promise.resolve(go()).then(hasGone);
      // Compared without any waiting: the lines that were still queued are one echo as soon as the
      // hook has been called.
      expect(echoes().slice(-1)).toEqual([asOne]);
      await vi.advanceTimersByTimeAsync(0);
      expect(bodies()).toEqual(['Do not', asOne]);
      expect(hasGone).toHaveBeenCalled();
      // Long enough for the old timers of the queued lines to have run out. None of them may send
      // its line again, and nothing may be left in the store.
      await vi.advanceTimersByTimeAsync(10_000);
      expect([taken.length, prefs().keys().join()]).toEqual([2, expect.not.stringContaining('chat_unsent')]);
    });

    it('doesn’t wait for an answer that a closed page never hears, and is stored as that one message', async () => {
      const { write } = open(team);
      // Keeps the first line under way for good. Whatever else goes out can't have waited for its
      // answer.
      answer = () => new Promise(() => {});
      for (const line of lines) void write(line);
      await vi.advanceTimersByTimeAsync(0);
      void putAway('detached');
      await vi.advanceTimersByTimeAsync(0);
      const keys = () => server.to('/chat/send').map(({ body }) => `${body.client_key} ${body.body}`);
      // The first request is the ordinary try. The two behind it belong to the closing page: the
      // first line under its old key, then the others as one message.
      const [underWay, ...sent] = keys();
      // The first line is sent once more, or a slow server would take the rest before it.
      expect(sent).toEqual([underWay, expect.stringContaining(asOne)]);
      await leave('switched');
      answer = () => undefined;
      comeBack();
      await vi.waitFor(() => expect(bodies()).toEqual(['Do not', asOne]));
      // After the return, the stored texts go out with the same keys and the same words as from
      // the closing page. A server that knows the keys can tell that they are no new messages.
      expect(keys().slice(3)).toEqual(sent);
    });

    it.each([0, 3000, 6000])(
      'arrives once, though the browser drops what the closing page writes (%i ms later)',
      async (later) => {
        const { write } = open(team);
        for (const line of lines) void write(line);
        // Decides how many lines have gone by themselves before the page closes: one at 0 ms, two
        // at 3000 and all three at 6000.
        await vi.advanceTimersByTimeAsync(later);
        // Both calls succeed without doing anything, as if the last writes never reached the disk.
        // The next visit then reads the store as it was before the page closed, with texts in it
        // that may have been taken already.
        const dropped = [
          vi.spyOn(prefs(), 'setStringValue').mockResolvedValue(),
          vi.spyOn(prefs(), 'removeKey').mockResolvedValue(),
        ];
        void putAway('detached');
        await vi.advanceTimersByTimeAsync(0);
        await leave('switched');
        // Has to be undone before the return, or the new visit could not clear its own texts from
        // the store either.
        for (const one of dropped) one.mockRestore();
        comeBack();
        await vi.advanceTimersByTimeAsync(10_000);
        expect(takenOnce().join('\n')).toBe(lines.join('\n'));
      },
    );

    it.each([
      ['to a group', team],
      ['in private', withBen],
    ])(
      'goes though the app was put away before the page is closed, and the first has no answer: %s',
      async (_, to) => {
        const { write } = open(to);
        answer = () => new Promise(() => {});
        for (const line of lines) void write(line);
        await vi.advanceTimersByTimeAsync(0);
        void putAway('hidden');
        // Leaves time between hiding and closing, so the closing page meets texts that have
        // already been sent off once. The expected list shows that both steps together add one
        // further try of the first line and one of the rest.
        await vi.advanceTimersByTimeAsync(1000);
        void putAway('detached');
        await vi.advanceTimersByTimeAsync(0);
        expect(server.to('/chat/send').map(({ body }) => body.body)).toEqual(['Do not', 'Do not', asOne]);
      },
    );

    it('keeps its order where nobody else came in, and their answers got lost the other way round', async () => {
      const { write } = open(team);
      const waits: (() => void)[] = [];
      // Collects the open requests, so that the test can fail them one by one in an order of its
      // own.
      answer = () => new Promise((resolve) => waits.push(() => resolve(offline)));
      for (const line of lines) void write(line);
      await vi.advanceTimersByTimeAsync(0);
      void conversation.makingWay?.unsentWords?.();
      await vi.advanceTimersByTimeAsync(0);
      answer = () => offline;
      // The latest request fails first, which would let the joined lines be held ahead of the
      // first line. The order of writing must win over the order of failing.
      for (const fail of waits.reverse()) {
        fail();
        await vi.advanceTimersByTimeAsync(10);
      }
      answer = () => undefined;
      await flush();
      await vi.advanceTimersByTimeAsync(10_000);
      expect(bodies()).toEqual(['Do not', asOne]);
    });

    it.each([
      ['before', 0],
      ['after', 100],
    ])(
      'comes once, and alone, where the server wants time %s it takes the rest from a closing page',
      async (_, later) => {
        const { writing, write } = open(team);
        const giveFirst = answerLater();
        for (const line of lines) void write(line);
        await vi.advanceTimersByTimeAsync(0);
        void putAway('detached');
        if (later > 0) await vi.advanceTimersByTimeAsync(later);
        // The server refuses the first line for now, either before or 100 ms after the others have
        // been sent off. It has to be tried again by itself: the field must still be empty a
        // second later.
        giveFirst(refusal(429, 'slow', { retry_after: 5 }));
        await vi.advanceTimersByTimeAsync(1000);
        expect(writing.text.value).toBe('');
        // Written after the hook has run, while older lines may still wait. It must go behind them
        // and not be joined to them.
        void write('Stay');
        await vi.advanceTimersByTimeAsync(20_000);
        // Keeps the first arrival of each client key and drops repeats, since this fake server
        // lists whatever it takes. The order compared below is thus the one in which the texts
        // first got through.
        const isFirst = ({ client_key }: (typeof taken)[number], at: number) =>
          taken.findIndex((one) => one.client_key === client_key) === at;
        expect(taken.filter(isFirst).map(({ body }) => body)).toEqual(['Do not', asOne, 'Stay']);
      },
    );

    /** They all go at once while the first is on its way, and the server takes none of them yet. */
    async function goWhileTheServerWantsTime(go: () => unknown): Promise<void> {
      const { write } = open(team);
      const tooFast = refusal(429, 'slow', { retry_after: 5 });
      const giveFirst = answerLater();
      for (const line of lines) void write(line);
      await vi.advanceTimersByTimeAsync(0);
      // The first request has already been handed its open promise, so this changes the later ones
      // alone. Those are told to wait 5 seconds, and the first line gets the same answer right
      // after.
      answer = () => tooFast;
      void go();
      giveFirst(tooFast);
      await vi.advanceTimersByTimeAsync(1000);
      answer = () => undefined;
    }

    it('keeps its order where all go at once a second time, and the server wanted time before', async () => {
      await goWhileTheServerWantsTime(() => conversation.makingWay?.unsentWords?.());
      void conversation.makingWay?.unsentWords?.();
      await vi.advanceTimersByTimeAsync(20_000);
      // Repeats of the same words are left out here, as two ways out in a row may send a text
      // twice. The order of the rest has to match what was written.
      expect([...new Set(bodies())].join('\n')).toBe(lines.join('\n'));
    });

    it('keeps its order where the page comes back, and the server wanted time before all of them', async () => {
      await goWhileTheServerWantsTime(() => putAway('detached'));
      await vi.advanceTimersByTimeAsync(20_000);
      // Stricter than in the test before: no repeats are removed, so every line must have been
      // taken exactly once.
      expect(bodies().join('\n')).toBe(lines.join('\n'));
    });

    it('keeps to itself what answers another message, or is too long to go with the others', async () => {
      const { writing, write } = open(team);
      // With Yes and a line break before it, this makes 3999 characters. Another line break and
      // the word now would make 4003, so that word goes as a message of its own.
      const long = 'a'.repeat(3995);
      void write('Do not');
      writing.startReply(mine);
      void write('go');
      void write('there');
      writing.startReply(aMessage({ id: 9 }));
      void write('Yes');
      void write(long);
      void write('now');
      await vi.advanceTimersByTimeAsync(0);
      void putAway('hidden');
      await vi.advanceTimersByTimeAsync(0);
      // A line without a reply may join the one before it, as there joins go under message 7. Yes
      // answers message 9 and so begins a new message.
      expect(taken.map(({ body, reply_to }) => [body, reply_to])).toEqual([
        ['Do not', undefined],
        ['go\nthere', 7],
        [`Yes\n${long}`, 9],
        ['now', undefined],
      ]);
    });
  });

  it('is not repeated in a group, also while the first is on its way', async () => {
    const { writing, write } = open(team);
    // The repetition is noticed while the first request has no answer yet. The third try, after it
    // was taken, is stopped as well, and its words stay in the field; hence two toasts and one
    // body.
    await Promise.all([write('yes'), writing.sendPrepared({ text: 'yes', operator: true })]);
    await write('yes');
    expect([bodies(), writing.text.value]).toEqual([['yes'], 'yes']);
    expect(toasts).toEqual(Array(2).fill('You just sent that. Try something new.'));
  });

  it.each([
    [refused, 'That message was not sent. Try again.', 0],
    // Not "try again": together with what is being typed, it would be a new text.
    [{ status: 503 }, 'The server has not said whether that worked. Look again in a moment.', 0],
    [refusal(429, 'slow', { retry_after: 30 }), 'Sending too quickly. Wait a moment and try again.', 30],
    [refusal(403, 'customer_chat_restricted'), expect.stringContaining('your warning is in force'), 0],
  ])('goes back in front of what is being typed when it is refused (%#)', async (said, error, left) => {
    const { writing, write, echoes } = open();
    answer = () => said;
    writing.startReply(mine);
    // No other text is on its way, so the outbox does not wait out the 30 seconds of the slow
    // answer. The words come back at once, and the cooldown shows the 30.
    const sending = write('first');
    // Typed while the request is open. The returned words must go in front of these and not
    // replace them.
    writing.text.set('seco');
    await sending;
    expect([writing.text.value, echoes(), writing.cooldown.state.value.left]).toEqual([
      'first\nseco',
      [],
      left,
    ]);
    expect(writing.state.value).toMatchObject({ error, reply: { to: mine } });
    // Any change to the text takes the error away. There is no field here, so the letter is put at
    // the end.
    writing.text.insert('n');
    expect(writing.state.value.error).toBeNull();
  });

  it('that is refused during an edit gives its reason in a toast, and waits in the draft', async () => {
    const { writing, write } = open();
    const give = answerLater();
    const sending = write('first');
    // The field now holds the words of the message being edited. The refused text can't be put
    // there, so it goes into the draft, and the field must not be scrolled for it either.
    writing.startEdit(mine);
    const scrolled = vi.spyOn(writing.text, 'showTheStart');
    give(refused);
    await sending;
    expect([writing.text.value, writing.state.value.error]).toEqual([mine.body, null]);
    expect(toasts).toEqual(['A message was not sent. It is kept as a draft in its conversation.']);
    expect(scrolled).not.toHaveBeenCalled();
    writing.cancelEdit();
    expect(writing.text.value).toBe('first');
  });

  it('is to go in parts, as an edit too, where the server refuses it and it is too long', async () => {
    const { writing, write } = open();
    answer = () => refused;
    const inParts = 'This is too long for one message. Send it in parts.';
    await write('a'.repeat(4001));
    expect(writing.state.value.error).toBe(inParts);
    writing.startEdit(mine);
    await write('b'.repeat(4001));
    expect(writing.state.value.error).toBe(inParts);
  });

  it('to somebody whom they have blocked says so, but only where the server refused it', async () => {
    const { writing, write } = open();
    BlockedUsers.of(visit).setBlocked(2, true);
    const says = async (said: FakeAnswer) => {
      answer = () => said;
      await write('first');
      return writing.state.value.error;
    };
    // The block is known on this side already, but being too quick has nothing to do with it. The
    // answer of the server decides which reason is given.
    expect(await says(refusal(429, 'slow', { retry_after: 0 }))).not.toContain('blocked');
    expect(await says(refusal(403, 'customer_chat_restricted'))).toContain('your warning is in force');
    expect(await says(refusal(403, 'customer_chat_blocked'))).toContain('You have blocked this person.');
    // Lifting the block takes the reason off the screen. The same refusal afterwards gets the
    // general words, as nobody is blocked on this side any more.
    BlockedUsers.of(visit).setBlocked(2, false);
    expect(writing.state.value.error).toBeNull();
    expect(await says(refusal(403, 'customer_chat_blocked'))).toBe('That message was not sent. Try again.');
  });

  it('no longer names a warning that is over', async () => {
    const { writing, write } = open();
    const { current } = ActiveRestrictionStore.instance;
    current.next(ActiveRestriction.fromJson({ level: 'restricted' }));
    answer = () => refusal(403, 'customer_chat_restricted');
    await write('first');
    expect(writing.state.value.error).toContain('your warning is in force');
    // The error was about a warning in force, so it has to go with the warning, without another
    // try or a change of the text.
    current.next(null);
    expect(writing.state.value.error).toBeNull();
  });

  it('keeps its key when it is tried again after a gateway error, behind which it may have arrived', async () => {
    const { writing, write } = open();
    // Called at once with its answer: the next request gets the 504, and the ones after it are
    // taken.
    answerLater()({ status: 504 });
    await write('Rope is fixed');
    expect(writing.state.value.error).toBe('No answer came. Try again: it will not arrive twice.');
    // Goes between the failure and the second try. A prepared text leaves typed ones in doubt
    // alone, so the first key is still there for the send below.
    await writing.sendPrepared({ text: 'On my way', operator: true });
    await writing.send();
    // The same words once more, but now as a new message. The try before has used up the doubt, so
    // this one gets another key.
    await write('Rope is fixed');
    const [first, , again, another] = server.to('/chat/send').map(({ body }) => body.client_key);
    expect([again === first, another === first]).toEqual([true, false]);
  });

  it('keeps its key through a refusal, where an earlier try may have arrived', async () => {
    const { writing, write } = open();
    answer = () => lost;
    await write('Rope is fixed');
    answer = () => refusal(403, 'customer_chat_restricted');
    await flush();
    expect([writing.text.value, writing.state.value.error]).toEqual([
      'Rope is fixed',
      expect.stringContaining('your warning is in force'),
    ]);
    answer = () => undefined;
    await writing.send();
    await write('Rope is fixed');
    const [first, , again, another] = server.to('/chat/send').map(({ body }) => body.client_key);
    expect([again === first, another === first]).toEqual([true, false]);
  });

  it('leaves nothing stored behind when several may have arrived', async () => {
    const { writing, write } = open();
    answer = () => ({ status: 504 });
    await Promise.all([write('one'), write('two')]);
    answer = () => undefined;
    // The two came back as one and two on separate lines. Together they equal neither of the texts
    // in doubt, so they go out as a new text, and what was stored of the old ones is dropped with
    // it.
    await writing.send();
    expect([bodies(), prefs().keys().join()]).toEqual([
      ['one\ntwo'],
      expect.not.stringContaining('chat_unsent'),
    ]);
  });

  it('is told as sent to somebody who may not read, and not sent by somebody who may not write', async () => {
    // Whoever may not read sees no echoes, so a toast has to say that the message went out.
    const { write, echoes } = open(withBen, { mayRead: false });
    await write('blind');
    const stopped = open(team);
    stopped.thread.mayWrite.next(false);
    await stopped.write('mute');
    expect([bodies(), echoes(), toasts]).toEqual([['blind'], [], ['Message sent']]);
  });
});

it('is heard going out once the server has taken it', async () => {
  const playSent = vi.spyOn(AudioPlayerHelper, 'playSent');
  const { write } = open();
  answer = () => refused;
  await write('no');
  answer = () => offline;
  // Neither a refusal nor holding a text may play the sound. It belongs to the later flush, when
  // the server takes this text; the refused one was replaced in the field and never goes.
  await write('later');
  expect(playSent).not.toHaveBeenCalled();
  answer = () => undefined;
  await flush();
  expect(playSent).toHaveBeenCalledOnce();
});

describe('without a network', () => {
  it('texts outlast leaving, and go once, in order and to the channel they were written on', async () => {
    const channel: ConversationId = { scope: 'channel', channelId: 'north' };
    const first = open(channel);
    answer = () => offline;
    const sending = Promise.all([first.write('one'), first.write('two')]);
    // The page is gone before either try has failed. The texts live in the outbox of the visit,
    // and the page opened below shows them again.
    first.thread.close();
    await sending;
    await vi.waitFor(() => expect(toasts).toHaveLength(2));

    const again = open(channel);
    expect([again.echoes(), again.writing.text.value]).toEqual([['one', 'two'], '']);
    answer = () => undefined;
    // Two texts are already held, so this one is not tried on its own. It is held behind them and
    // a flush is started, which sends all three in order.
    await again.write('three');
    await vi.waitFor(() => expect(bodies()).toEqual(['one', 'two', 'three']));
    expect(taken.map(({ channel_id }) => channel_id)).toEqual(['north', 'north', 'north']);
    expect(taken[0]?.client_key).toBe(server.to('/chat/send')[0]?.body.client_key);
  });

  it.each([
    ['no network', [offline, offline], 'No connection. This will be sent when there is one.'],
    ['a lost answer', [lost, offline], comesOnceByItself],
    ['a lost answer to one that was held', [offline, lost], comesOnceByItself],
  ])('they say what is known of them after %s', async (_what, answers, words) => {
    vi.spyOn(Connectivity, 'current').mockReturnValue('none');
    const { write } = open();
    // The second text finds the first one held and joins it, so the second answer goes to tries of
    // the flush. One lost answer among the waiting texts is enough to change the words for all,
    // whichever of them it was.
    for (const next of answers) {
      answer = () => next;
      await write('Rope is fixed');
    }
    await vi.waitFor(() => expect(toasts).toHaveLength(2));
    expect(toasts.at(-1)).toBe(words);
  });

  it('a server that wants time between them is not taken for a missing network', async () => {
    const { write } = open(team);
    const tooFast = refusal(429, 'slow', { retry_after: 5 });
    const answers: (FakeAnswer | undefined)[] = [lost, undefined];
    // One answer per request: the first text is lost, then taken on its second try, and from the
    // third request on the server wants time.
    answer = () => (answers.length > 0 ? answers.shift() : tooFast);
    await write('one');
    await vi.waitFor(() => expect(toasts).toEqual([comesOnceByItself]));
    await write('two');
    await vi.waitFor(() => expect(server.to('/chat/send')).toHaveLength(3));
    await flush();
    expect(toasts).toEqual([comesOnceByItself]);
  });

  it('a busy server keeps them waiting, and a refusal gives back only the refused ones', async () => {
    const { thread, writing, write } = open();
    answer = () => offline;
    for (const text of ['bad', 'good', 'worse']) await write(text);
    await vi.waitFor(() => expect(toasts).toHaveLength(3));
    writing.text.set('draft');
    thread.close();
    // On a first try a 503 gives the words back. A held text treats it as a failure that passes
    // and goes on waiting.
    answer = () => ({ status: 503 });
    await vi.waitFor(async () => {
      await flush();
      expect(server.to('/chat/send').length).toBeGreaterThan(3);
    });
    answer = (body) => (body === 'good' ? undefined : refused);
    await flush();
    // The refused ones come back in the order of writing: bad goes in front of the draft, then
    // worse goes behind bad and still before the draft.
    expect([bodies(), open().writing.text.value]).toEqual([['good'], 'bad\nworse\ndraft']);
    expect(toasts.at(-1)).toContain('kept as a draft');
  });

  /** Before each try, a poll has had its answer. */
  const flushWhileTheServerAnswers = async () => {
    await WaitingToSend.of(visit).flushAtLast();
    // A single blocked answer doesn't bring a text back, as the test with the hotel shows. Several
    // rounds are made, with the server marked as being in reach before each.
    for (let times = 0; times < 6; times++) {
      isInReach(visit).next(true);
      await flush();
    }
  };
  // A web page in place of the server's own refusal. The status is 403 in both cases, so the body
  // is what tells the firewall from the server.
  const blocked = { status: 403, data: '<title>Blocked</title>' };

  it.each([
    ['a firewall refuses comes back with the reason', blocked, true],
    ['a server in maintenance refuses goes out later', { status: 503, data: '<title>Back soon</title>' }],
    ['gets no answer goes out later', lost],
  ])('a text that %s, and holds up no other', async (_what, said, comesBack = false) => {
    const { writing, write } = open();
    answer = (body) => (body === 'Script alert' ? said : undefined);
    for (const text of ['Script alert', 'Somebody is hurt']) await write(text);
    await flushWhileTheServerAnswers();
    expect(takenOnce()).toEqual(['Somebody is hurt']);
    const why = 'A firewall does not let this message through. Write it in other words.';
    const { error } = writing.state.value;
    expect([writing.text.value, error]).toEqual(comesBack ? ['Script alert', why] : ['', null]);
    // Now everything would be taken. A text that still waits arrives with this flush, while one
    // that came back into the field stays there until the person sends it.
    answer = () => undefined;
    await flush();
    expect(takenOnce().includes('Script alert')).toBe(!comesBack);
  });

  it('a text that often got no answer does not come back for the page of a hotel, which refuses everything', async () => {
    const { writing, write } = open();
    answer = () => lost;
    await write('I am hurt');
    await flushWhileTheServerAnswers();
    // Many lost answers are followed by one blocked answer. The lost ones must not count as
    // refusals, or this one try would be enough to give the text back.
    answer = () => blocked;
    await flush();
    expect(writing.text.value).toBe('');
    answer = () => undefined;
    await flush();
    expect(takenOnce()).toEqual(['I am hurt']);
  });

  it('a text that a firewall refuses comes back once they pause, and not into what they are writing', async () => {
    const { writing, write } = open();
    answer = (body) => (String(body).includes('Script alert') ? blocked : undefined);
    await write('Script alert');
    isWriting.next(true);
    // The subject is shared by all tests, so it is reset even where this one fails halfway.
    onTestFinished(() => isWriting.next(false));
    writing.text.set('Somebody is');
    await flushWhileTheServerAnswers();
    expect(writing.text.value).toBe('Somebody is');
    await write('Somebody is hurt');
    // Sending emptied the field, but the person is still typing. The refused text keeps waiting
    // until isWriting turns false.
    writing.text.set('At gate 3');
    await flushWhileTheServerAnswers();
    expect([takenOnce(), writing.text.value]).toEqual([['Somebody is hurt'], 'At gate 3']);
    isWriting.next(false);
    const field = document.createElement('textarea');
    writing.text.attach(field);
    // The returned words are put in front, out of sight in a field that is scrolled down. It
    // therefore has to be taken to its start.
    field.scrollTop = 74;
    await flushWhileTheServerAnswers();
    expect(writing.text.value).toBe('Script alert\nAt gate 3');
    expect(field.scrollTop).toBe(0);
  });

  it('whoever has left the conversation reads, too, that a firewall refuses their words', async () => {
    const { thread, write } = open();
    answer = () => blocked;
    await write('Script alert');
    thread.close();
    await flushWhileTheServerAnswers();
    expect(toasts.at(-1)).toMatch(/firewall .* kept as a draft/);
    expect(open().writing.text.value).toBe('Script alert');
  });

  it('nothing goes out once the account has gone', async () => {
    answer = () => offline;
    await open().write('as Ada');
    const waiting = WaitingToSend.of(visit);
    visit.end();
    // The server would take the text now, so an empty list shows that the ended visit held it
    // back.
    answer = () => undefined;
    await waiting.flush();
    expect(taken).toEqual([]);
  });

  it('an edit shows at once, and a later one is not overwritten by it', async () => {
    const { thread, writing, write } = open();
    thread.update({ messages: [mine] });
    answer = () => offline;
    writing.startEdit(mine);
    await write('At the lift');
    expect(thread.state.value.messages).toMatchObject([{ body: 'At the lift', status: 'pending' }]);
    answer = () => undefined;
    writing.startEdit(mine);
    // An older edit of this message still waits, so this one is not sent directly. It takes the
    // place of the older one and a flush sends it; the older words never reach the server.
    await write('At the top');
    await vi.waitFor(() => expect(thread.state.value.pendingEdits.size).toBe(0));
    await flush();
    expect(bodies()).toEqual(['At the top']);
  });

  it('an edit whose answer gets lost does not come back over one that was made after leaving', async () => {
    const first = open();
    first.writing.startEdit(mine);
    const give = answerLater();
    const saving = first.write('At the lift');
    await vi.waitFor(() => expect(server.to('/chat/edit')).toHaveLength(1));
    first.thread.close();
    const { writing, write } = open();
    writing.startEdit(mine);
    const savingAgain = write('At the top');
    give(lost);
    await Promise.all([saving, savingAgain]);
    await vi.waitFor(() => expect(prefs().keys().join()).not.toContain('chat_unsent'));
    // Looks at the last body alone: the older words may have arrived as well, but not after the
    // newer ones.
    expect(bodies().at(-1)).toBe('At the top');
  });

  it.each([
    ['answer to', undefined, ['At the lift', 'At the top']],
    ['failure of', offline, ['At the top']],
  ])(
    'an edit that waits for the %s another still goes out when they sign out',
    async (_what, said, arrive) => {
      const first = open();
      first.writing.startEdit(mine);
      const give = answerLater();
      void first.write('At the lift');
      await vi.waitFor(() => expect(server.to('/chat/edit')).toHaveLength(1));
      first.thread.close();
      const { writing, write } = open();
      writing.startEdit(mine);
      void write('At the top');
      const madeWay = conversation.makingWay?.unsentWords?.();
      give(said);
      await madeWay;
      await leave('signedOut');
      // Repeats are left out, since the way out may send an edit twice. Where the first try fails,
      // its words are out of date and the newer edit goes alone.
      expect([...new Set(bodies())]).toEqual(arrive);
    },
  );

  it('a held edit that is refused is told, and no longer shown', async () => {
    const { thread, writing, write } = open();
    answer = () => offline;
    writing.startEdit(mine);
    await write('Too late');
    thread.update({ messages: [mine] });
    answer = () => refused;
    await flush();
    const { messages, pendingEdits } = thread.state.value;
    expect([messages, pendingEdits.size, toasts]).toEqual([
      [mine],
      0,
      ['Your change to a message was not saved.'],
    ]);
  });
});

describe('what waits is stored', () => {
  it.each(['switched', 'endedByServer'] as const)('and goes out in order after %s', async (why) => {
    const ben = open();
    answer = () => offline;
    ben.writing.startQuote(aMessage({ id: 5, body: 'Where?' }));
    await ben.write('one');
    await open({ scope: 'channel', channelId: 'north' }).write('two');
    ben.writing.startEdit(mine);
    await ben.write('three');
    // From here on nothing is answered, so the next text and the next edit are still on their way
    // when the account goes. They have to be found in the store just like those that were held.
    answer = () => new Promise(() => {});
    void open({ scope: 'group', groupId: 3 }).write('still under way');
    ben.writing.startEdit(aMessage({ id: 8, mine: true }));
    void ben.write('and this');
    await vi.waitFor(() => expect(server.to('/chat/send')).toHaveLength(3));
    const keys = server.to('/chat/send').map(({ body }) => body.client_key);
    await leave(why);

    answer = () => undefined;
    comeBack();
    // Read right after the return, before any request has been answered: the echo is made from the
    // store.
    expect(open().echoes()).toEqual(['one']);
    await vi.waitFor(() => expect(prefs().keys().join()).not.toContain('chat_unsent'));
    // The order runs across conversations and across texts and edits, because the store sorts by
    // the time of writing. nextTime makes every later entry at least one millisecond younger, so
    // two in the same instant can't change places.
    expect(taken).toMatchObject([
      { body: 'one', recipient_user_id: 2, reply_to: 5, quoted_text: 'Where?', client_key: keys[0] },
      { body: 'two', channel_id: 'north', client_key: keys[1] },
      { body: 'three', message_id: 7 },
      { body: 'still under way', group_id: 3, client_key: keys[2] },
      { body: 'and this', message_id: 8 },
    ]);
  });

  it('but of two edits of one message only the newer, and its older words never come back', async () => {
    const give = answerLater();
    const saving = ['At the lift', 'At the top'].map((words) => {
      const { thread, writing, write } = open();
      writing.startEdit(mine);
      const saved = write(words);
      thread.close();
      return saved;
    });
    await vi.waitFor(() => expect(server.to('/chat/edit')).toHaveLength(1));
    void conversation.makingWay?.unsentWords?.();
    await vi.waitFor(() => expect(bodies()).toEqual(['At the top']));
    await leave('switched');
    // This failure arrives after the visit has ended. The older edit must not be stored again by
    // it, or its words would go out after the return.
    give(lost);
    await Promise.all(saving);
    comeBack();
    await vi.waitFor(() => expect(prefs().keys().join()).not.toContain('chat_unsent'));
    expect(bodies()).toEqual(['At the top']);
  });

  it('until a sign-out', async () => {
    answer = () => offline;
    await open().write('never mind');
    await leave('signedOut');
    answer = () => undefined;
    comeBack();
    await flush();
    expect([open().echoes(), taken]).toEqual([[], []]);
  });

  it('and what may have arrived is given back, and goes under its first key when it is soon sent again', async () => {
    // Replaces the clock alone. Real timers go on running, so nothing has to be advanced by hand.
    vi.useFakeTimers({ toFake: ['Date'] });
    const now = Date.now();
    // The limit is 600,000 ms. After 60,000 the text goes under its first key, which makes one key
    // in all. After 3,600,000 it counts as new, so the second round adds two more: one for its
    // failed try and one for sending it again.
    for (const [ago, keysSoFar] of [
      [60_000, 1],
      [3_600_000, 3],
    ] as const) {
      vi.setSystemTime(now - ago);
      answer = () => ({ status: 504 });
      await open().write('Rope is fixed');
      await leave('switched');
      vi.setSystemTime(now);
      answer = () => undefined;
      comeBack();
      const { writing, echoes } = open();
      expect([writing.text.value, echoes()]).toEqual(['Rope is fixed', []]);
      await writing.send();
      expect(new Set(server.to('/chat/send').map(({ body }) => body.client_key)).size).toBe(keysSoFar);
    }
  });

  it('unless the device is full, and then the person is told', async () => {
    vi.spyOn(prefs(), 'isKept').mockReturnValue(false);
    answer = () => offline;
    const { writing, write } = open();
    await write('Left ankle');
    const leaveOpen = expect.stringContaining('Leave the app open');
    await vi.waitFor(() => expect(toasts).toEqual([leaveOpen]));
    writing.startEdit(mine);
    await write('At the lower hut');
    await vi.waitFor(() => expect(toasts).toEqual([leaveOpen, leaveOpen]));

    // The draft fails to be stored twice, but a third toast is expected just once, so the person
    // isn't told at every pause.
    for (const text of ['Bring', 'Bring a rope']) {
      writing.text.set(text);
      ChatDrafts.of(visit).saveNow();
    }
    await vi.waitFor(() => expect(toasts.slice(2)).toEqual([expect.stringContaining('Send it before')]));
  });
});

it('an echo gives way to its own message only, whatever words that comes back in', async () => {
  const { thread, write, echoes } = open();
  // An older message with the same words as two of the echoes. It was listed before they were
  // written, so neither may give way to it.
  const listed = [aMessage({ id: 7, mine: true, body: 'ok' })];
  // Gives a copy, so that pushing to the list later can't change what the thread has already
  // received.
  vi.spyOn(thread.chat, 'history').mockImplementation(async () => ({ kind: 'ok', value: [...listed] }));
  await thread.loading.refresh();
  answer = () => offline;
  for (const text of ['ok', 'ok', '[e:1f600]']) await write(text);
  await thread.loading.refresh();
  expect(echoes()).toEqual(['ok', 'ok', '[e:1f600]']);

  listed.push(aMessage({ id: 8, mine: true, body: 'ok' }));
  await thread.loading.refresh();
  // The second refresh brings the same list again. Message 8 has already taken the place of one
  // echo and must not remove the other.
  await thread.loading.refresh();
  expect(echoes()).toEqual(['ok', '[e:1f600]']);

  // The third echo was written as a code and comes back as the emoji itself. Comparing the words
  // as they stand would leave it on the screen beside its message.
  listed.push(aMessage({ id: 9, mine: true, body: 'ok' }), aMessage({ id: 10, mine: true, body: '😀' }));
  answer = () => undefined;
  await vi.waitFor(async () => {
    await flush();
    expect(echoes()).toEqual([]);
  });
});

describe('an edit', () => {
  it('sets the draft aside, stays open when refused, and asks nothing when unchanged', async () => {
    const { writing, write } = open();
    writing.text.set('half a thought');
    writing.startEdit(aMessage({ id: 6, body: 'Earlier' }));
    // A second edit begins while the first is open. The draft set aside must still be the half
    // thought and not the words of message 6.
    writing.startEdit(mine);
    await writing.sendPrepared({ text: 'On my way', operator: true });
    expect(open().writing.text.value).toBe('half a thought');
    answer = () => refused;
    await write('At the lift');
    expect(writing.state.value).toMatchObject({
      edit: { id: 7 },
      error: 'That change was not saved. Try again.',
    });
    // The same words as the message apart from the spaces, so there is nothing to save: the edit
    // closes and the draft comes back.
    await write(' At the hut ');
    expect([writing.text.value, writing.state.value.edit]).toEqual(['half a thought', null]);
    // The lengths are compared too, so the refused edit was the one request with words in it. The
    // prepared message during the edit and the unchanged text asked nothing of the server.
    expect(server.seen.filter(({ body }) => body.body)).toMatchObject([{ body: { message_id: 7 } }]);
  });

  it('shows its new words once the server has taken it, before the conversation has been fetched anew', async () => {
    const { thread, writing, write } = open();
    thread.update({ messages: [mine] });
    writing.startEdit(mine);
    await write('At the lift');
    expect(thread.state.value.messages).toMatchObject([{ body: 'At the lift', edited: true }]);
  });

  it.each<[string, () => unknown]>([
    ['sign out', () => conversation.makingWay?.unsentWords?.()],
    ['close the app', () => putAway('detached')],
  ])('that has no answer yet goes once more before they %s', async (_, go) => {
    const give = answerLater();
    const saving = ['At the lift', 'At the top'].map((text) => {
      const { thread, writing, write } = open();
      writing.startEdit(mine);
      const saved = write(text);
      thread.close();
      return saved;
    });
    await vi.waitFor(() => expect(server.to('/chat/edit')).toHaveLength(1));
    // Set up after the first request has gone, so what it sees are the tries made on the way out.
    const requests = vi.spyOn(axios.defaults, 'adapter' as never);
    void go();
    await vi.waitFor(() => expect(taken).toMatchObject([{ message_id: 7, body: 'At the top' }]));
    // Or it would end with its page.
    expect(requests).toHaveBeenCalledWith(expect.objectContaining({ fetchOptions: { keepalive: true } }));
    give(undefined);
    await Promise.all(saving);
  });

  it('that arrives as they leave does not go again once they are back, over newer words from another device', async () => {
    const { writing, write } = open();
    writing.startEdit(mine);
    // The answer is never given. The try made on the way out is the one that arrives, and it must
    // clear the store although this one stays open.
    answerLater();
    void write('At the lift');
    await vi.waitFor(() => expect(server.to('/chat/edit')).toHaveLength(1));
    void conversation.makingWay?.unsentWords?.();
    await vi.waitFor(() => expect(bodies()).toEqual(['At the lift']));
    await leave('switched');
    comeBack();
    await vi.waitFor(() => expect(prefs().keys().join()).not.toContain('chat_unsent'));
    expect(bodies()).toEqual(['At the lift']);
  });

  it('of a message that was deleted meanwhile says so, and asks for no second try', async () => {
    const { thread, writing, write } = open();
    vi.spyOn(thread.chat, 'history').mockResolvedValue({ kind: 'ok', value: [{ ...mine, deleted: true }] });
    writing.startEdit(mine);
    await thread.loading.refresh();
    answer = () => refused;
    await write('At the lift');
    expect(writing.state.value.error).toBe('That message has been deleted. Your change was not saved.');
    // The change can't be saved any more, but what was typed stays in the field.
    expect(writing.text.value).toBe('At the lift');
  });

  it('that is refused under another page is told there too', async () => {
    const { thread, writing, write } = open();
    writing.startEdit(mine);
    const give = answerLater();
    const saving = write('At the lift');
    // Another page now covers the composer, so an error shown there alone would go unseen. It is
    // set all the same, for when the page is in front again.
    thread.inFront.next(false);
    give(refused);
    await saving;
    expect(writing.state.value).toMatchObject({ edit: { id: 7 }, error: expect.any(String) });
    expect(toasts).toEqual(['Your change to a message was not saved.']);
  });

  it.each([
    [undefined, []],
    [refused, ['Your change to a message was not saved.']],
  ])('that is closed while it saves leaves the next one and the draft alone (%#)', async (said, told) => {
    const { writing, write } = open();
    writing.text.set('draft');
    writing.startEdit(mine);
    const give = answerLater();
    const saving = write('At the lift');
    // The edit is left while its request is open, and another begins. The late answer must touch
    // neither the new edit nor its error line, so a refusal can be told in a toast alone.
    writing.cancelEdit();
    writing.startEdit(aMessage({ id: 6, body: 'Earlier' }));
    give(said);
    await saving;
    expect([writing.text.value, writing.state.value.error, toasts]).toEqual(['Earlier', null, told]);
    // Beginning a reply ends the open edit, and the draft that was set aside before the first edit
    // returns.
    writing.startReply(mine);
    expect(writing.text.value).toBe('draft');
  });
});

it('a prepared message leaves a half-written text alone, whether it is sent or refused', async () => {
  const { writing } = open();
  writing.text.set('half a');
  await writing.sendPrepared({ text: 'On my way', operator: true });
  answer = () => refused;
  await writing.sendPrepared({ text: 'All clear', operator: false });
  expect([bodies(), writing.text.value, open().writing.text.value]).toEqual([
    ['On my way'],
    'half a',
    'half a',
  ]);
  expect(writing.state.value.error).toBe('That message was not sent. Try again.');
});

// A typed and a prepared text can be in doubt side by side, as a new one replaces its own sort
// alone. Both second tries therefore go under their first keys.
it('a text that may have arrived keeps its key, also when a prepared message fails before it is sent again', async () => {
  const { writing, write } = open();
  answer = () => ({ status: 504 });
  await write('Rope is fixed');
  await writing.sendPrepared({ text: 'On my way', operator: true });
  await writing.send();
  await writing.sendPrepared({ text: 'On my way', operator: true });
  const [rope, onMyWay, ...again] = server.to('/chat/send').map(({ body }) => body.client_key);
  expect(again).toEqual([rope, onMyWay]);
});

it.each<[string, (over: ReturnType<typeof open>['writing']) => unknown, string, number | undefined]>([
  ['was sent', (over) => over.send(), '', undefined],
  ['answers nothing any more', (over) => over.cancelReply(), 'once', undefined],
  ['answers another message', (over) => over.startReply(aMessage({ id: 8 })), 'once', 8],
])('a draft that %s on a covering page is so underneath, too', async (_what, happens, text, answered) => {
  const [under, over] = [open(), open()];
  for (const { thread } of [under, over]) thread.update({ messages: [mine, aMessage({ id: 8 })] });
  // The pages are switched one step at a time, so that they are never both in front. The one on
  // top is to take over the draft when it comes forward, and the one below when it returns.
  over.thread.inFront.next(false);
  under.writing.startReply(mine);
  under.writing.text.set('once');
  under.thread.inFront.next(false);
  over.thread.inFront.next(true);
  await happens(over.writing);
  over.thread.close();
  under.thread.inFront.next(true);
  const { writing } = under;
  expect([writing.text.value, writing.state.value.reply?.to.id]).toEqual([text, answered]);
  expect(ChatDrafts.of(visit).replyIn(withBen)?.id).toBe(answered);
  // An empty draft is the case that was sent, and it must have gone out once. In the other two
  // nothing may be sent.
  expect(bodies()).toEqual(text ? [] : ['once']);
});

it.each([
  ['changed', { body: 'Go to the lift', edited: true }, 'Go to the lift'],
  ['taken back', { body: '', deleted: true }, undefined],
])('words that were %s are no longer shown above the composer, or quoted', async (_, change, quoted) => {
  for (const comesAgain of [false, true]) {
    let { thread, writing } = open();
    const message = aMessage({ id: 5, body: 'Go to the hut' });
    thread.update({ messages: [message] });
    writing.startQuote(message);
    writing.text.set(`On my way ${comesAgain}`);
    // The second round opens the page anew, so the reply comes from the stored draft and not from
    // the page that began it.
    if (comesAgain) {
      thread.close();
      ({ thread, writing } = open());
    }
    const listed = { ...message, ...change };
    thread.update({ messages: [listed] });
    expect(writing.state.value.reply?.to).toEqual(listed);
    // As when old messages are shown.
    thread.update({ messages: [] });
    await writing.send();
    // The reply still names its message, even one that was taken back. The quote alone follows the
    // change: the new words, or nothing.
    expect(taken.at(-1)).toMatchObject({ reply_to: 5 });
    expect(taken.at(-1)?.quoted_text).toBe(quoted);
  }
});

it('an emoji takes the place of the selection, and backspace takes a whole code point', () => {
  const { text } = open().writing;
  const field = document.createElement('textarea');
  text.attach(field);
  text.set('go up now');
  field.setSelectionRange(3, 5);
  text.insert('🇳🇴');
  // The flag is two code points of two units each, so the cursor stands at 3 + 4 = 7 after the
  // insertion. Taking away the second one leaves the first letter of the pair and the cursor at 5.
  text.backspace();
  expect([text.value, field.selectionStart]).toEqual(['go 🇳 now', 5]);
});
