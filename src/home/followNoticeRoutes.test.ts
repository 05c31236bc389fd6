/*
 * Hands routes to NoticeRoute.pending, as a pressed notification does, and checks where they lead:
 * to an opened conversation, a card, a question, or a request to join a channel. The stored room
 * name and the channel's link say where the person is, and account.answer decides which calls for
 * help the server still holds. Most of the outcome depends on how these agree with the pressed
 * alert. The subjects and singletons involved outlive a test, so the setup and the clearing put
 * them back.
 */
import { createMemoryRouter } from 'react-router';
import { afterEach, beforeEach, describe, expect, it, type Mock, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { EmergenciesToSee } from '../alerts/centre/EmergenciesToSee.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { ChannelListBloc } from '../channel/bloc/ChannelListBloc.ts';
import type { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { chatTabOf } from '../inbox/chatTabOf.tsx';
import { conversationOf } from '../inbox/tab/OpenChat.ts';
import { OpenChats } from '../inbox/tab/OpenChats.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { callForHelp } from '../messages/alerts/phrasings.ts';
import { CallForHelp } from '../notifications/CallForHelp.ts';
import { NoticeRoute } from '../notifications/NoticeRoute.ts';
import { getIt } from '../services.ts';
import { channelQuestions } from '../talk/channelQuestions.tsx';
import '../ui/texts/homeTexts.ts';
import { framePath } from '../ui/pages/PageRoute.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { pushPage } from '../ui/pages/pushPage.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { followNoticeRoutes } from './followNoticeRoutes.ts';
import { HomeTabs } from './HomeTabs.ts';

/**
 * The tests refer to these by id: 11 and 12 may be listened to, while 13 has no such right and
 * serves as the channel nobody can be led to.
 */
const channels = [
  { channel_id: '11', name: 'Valley', permissions: { can_listen: true } },
  { channel_id: '12', name: 'Harbour', permissions: { can_listen: true } },
  { channel_id: '13', name: 'Summit', permissions: {} },
];

let account: AccountInTest;
let channel: SocketBloc;
let list: ChannelListBloc;

beforeEach(async () => {
  account = await AccountInTest.start();
  const { store, running, visit } = account;
  // Written before the list is loaded. The list's own sources below answer with nothing, so the
  // names come from this cache.
  await store.setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
  channel = aQuietChannel(store);
  list = new ChannelListBloc({ execute: async () => ({ ok: true, value: [] }) }, async () => []);
  getIt.lazySingleton(ChannelListBloc, () => list);
  await list.loadChannelList();
  // One route takes any path, so the frame is the top page until a test pushes another over it.
  Pages.follow(createMemoryRouter([{ path: '*' }], { initialEntries: [framePath] }));
  // The last open tab is kept by the module and would otherwise carry over from the test before.
  HomeTabs.startOver();
  // No frame is drawn here, so what follows the routes and what takes the chat's requests are both
  // started by hand.
  running.add(followNoticeRoutes(new HomeTabs()));
  running.add(chatTabOf(visit).takeRequests());
});

afterEach(() => {
  ActiveCallGuard.instance.reset();
  channel.ownSos.next({ kind: 'none' });
  vi.restoreAllMocks();
});

it.each([
  ['another channel', '11', false],
  ['none', '', false],
  ['none during a call', '', true],
])("opens a channel's own messages for somebody on %s", async (_where, on, isInACall) => {
  await account.store.setStringValue('room_name', on);
  // Set on the prototype, because the instance that opens the chat is made by the chat tab and not
  // by the test.
  const opened = vi.spyOn(OpenChats.prototype, 'open').mockResolvedValue();
  if (isInACall) {
    ActiveCallGuard.instance.connected('7');
    void pushPage(() => null, { name: 'call' });
  }
  NoticeRoute.pending.next(NoticeRoute.forConversation({ scope: 'channel', channelId: '12' }, { at: 5 }));
  await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce());
  const chat = opened.mock.lastCall?.[0] ?? expect.fail('Nothing opened.');
  expect([conversationOf(chat), chat.openAt]).toEqual([{ scope: 'channel', channelId: '12' }, 5]);
  // In a call the page of the call has to stay on top: the chat opens without taking the person
  // away from it.
  expect(Pages.top).toBe(isInACall ? 'call' : framePath);
});

describe('an SOS on another channel', () => {
  // The server gives the id as a number, the alert as the text '9'. The two have to be recognised
  // as the same call.
  const isHeard = { wake_id: 9, kind: 'sos' };
  // Holds no channel, so that each test says where she calls from.
  const amara = {
    kind: 'emergency',
    ...callForHelp('Amara Okafor', ''),
    actorUserId: 1,
    wakeId: '9',
  } as const;
  const theCard = 'Amara Okafor needs help. Harbour';
  let channelId: string;
  let asked: Record<'leaveTheChannel' | 'switchTo', Mock>;

  beforeEach(() => {
    channelId = '12';
    account.answer = () => answerWith({ events: [isHeard] });
    pendingChannelJoin.next(null);
    // Both questions are answered with yes unless a test says otherwise.
    const leaveTheChannel = vi.spyOn(channelQuestions, 'leaveTheChannel').mockResolvedValue(true);
    const switchTo = vi.spyOn(channelQuestions, 'switchTo').mockResolvedValue(true);
    asked = { leaveTheChannel, switchTo };
    // hostIsPresent gives back the function that undoes it, which runs when the test is finished.
    onTestFinished(AppNotifications.instance.hostIsPresent());
    onTestFinished(() => AppNotifications.instance.clear());
  });

  // Sets the stored room and the live link together, as they have to agree; an empty id means on
  // no channel.
  const comeOnto = async (id: string) => {
    await account.store.setStringValue('room_name', id);
    channel.channelLink.next(id ? 'onTheChannel' : 'notOnAChannel');
  };
  const press = (more: Partial<AppAlert> = {}) => {
    const alert = AppAlert.of({ ...amara, channelId: '12', ...more });
    // As its notification keeps it.
    NoticeRoute.pending.next(NoticeRoute.decode(NoticeRoute.encode(NoticeRoute.forAlert(alert))));
  };
  const cards = () => AppNotifications.instance.showing.value.map(({ message }) => message);
  // Puts the arguments of both questions into one flat list, those of leaveTheChannel first. Empty
  // means that nothing was asked.
  const whatWasAsked = () => [...asked.leaveTheChannel.mock.calls, ...asked.switchTo.mock.calls].flat();

  it.each([
    ['another', '11', ['Valley', 'Harbour']],
    ['no', '', ['Harbour']],
  ])('leads whoever is on %s channel to the caller, once they agree', async (_which, on, question) => {
    await account.store.setStringValue('room_name', on);
    // Whichever question comes first is declined once; the yes from the setup then holds for the
    // second press.
    asked.leaveTheChannel.mockResolvedValueOnce(false);
    asked.switchTo.mockResolvedValueOnce(false);
    press();
    await vi.waitFor(() => expect([whatWasAsked(), cards()]).toEqual([question, [theCard]]));
    // A refusal must leave no request to join behind.
    expect(pendingChannelJoin.value).toBeNull();
    press();
    await vi.waitFor(() => expect(pendingChannelJoin.value).toEqual({ id: '12' }));
    // It names her once.
    expect([cards(), AppNotifications.instance.showing.value[0]?.repeatCount.value]).toEqual([[theCard], 1]);
  });

  // The conditions are functions because account and channel don't exist yet when this table is
  // built; they are made before each test.
  it.each<[string, () => unknown, string[]]>([
    [
      'is over',
      () => Object.assign(account, { answer: () => answerWith({ events: [] }) }),
      ['Amara Okafor called for help. That SOS is over.'],
    ],
    ['is on their own channel', () => comeOnto('12'), []],
    ['comes during a call', () => ActiveCallGuard.instance.connected('7'), [theCard]],
    ['comes during their own', () => channel.ownSos.next({ kind: 'live' }), [theCard]],
    ['is where they may not listen', () => (channelId = '13'), ['Amara Okafor needs help. Summit']],
  ])('asks nothing where it %s', async (_what, happens, shown) => {
    await happens();
    // Reads channelId only now, after the condition had its chance to change it to 13.
    press({ channelId });
    // Nothing happening can't be waited for: vi.waitFor would be content with the empty list at
    // once. The pause gives a wrong question time to appear.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect([whatWasAsked(), cards()]).toEqual([[], shown]);
  });

  it('is told of again where its notification is pressed in a call, after its card has gone', async () => {
    ActiveCallGuard.instance.connected('7');
    // A phone may hand on the press before it brings the app up.
    for (const state of ['resumed', 'paused'] as const) {
      appLifecycle.next(state);
      press();
      await new Promise((resolve) => setTimeout(resolve, 50));
      appLifecycle.next('resumed');
      // Looks at the emergencies again on purpose: the card from the press must stay the only one.
      await EmergenciesToSee.of(account.visit).lookAgain();
      expect(cards()).toEqual([theCard]);
      // Takes the card away, so that the second round shows that a press brings it back.
      AppNotifications.instance.remove(AppNotifications.instance.showing.value[0]?.id ?? -1);
    }
  });

  it('keeps the card that waits for its turn, and says more, when its notification is pressed', async () => {
    ActiveCallGuard.instance.connected('7');
    // With room for a single card, the second one told has to wait.
    onTestFinished(AppNotifications.instance.showAtMost(1));
    const amaras = { ...amara, ...callForHelp('Amara Okafor', 'On the ridge.') };
    const priyas = { ...amara, ...callForHelp('Priya Nair', ''), actorUserId: 5, wakeId: '10' };
    // Priya comes first and takes the only place, so Amara's card, with the words about the ridge,
    // is the one in waiting.
    for (const call of [priyas, amaras]) {
      EmergenciesToSee.of(account.visit).tell(AppAlert.of({ ...call, channelId: '12' }));
    }
    // The pressed notification lacks those words. Once Priya's card is removed, Amara's must
    // appear with them still in it.
    press();
    await new Promise((resolve) => setTimeout(resolve, 50));
    AppNotifications.instance.remove(AppNotifications.instance.showing.value[0]?.id ?? -1);
    expect(cards()).toEqual([`${theCard}. On the ridge.`]);
  });

  // With 9 and 10 held, both get a card and the question names Valley, where Priya, the last in
  // the list, calls from. With 9 alone her call is over, so Amara's Harbour is asked about.
  it.each([
    [[9, 10], 'Valley', ['Priya Nair needs help. Valley', theCard]],
    [[9], 'Harbour', [theCard]],
  ])('tells of all who still call, and leads to the newest (%j)', async (held, question, shown) => {
    account.answer = () => answerWith({ events: held.map((wake_id) => ({ wake_id, kind: 'sos' })) });
    const priya = { ...callForHelp('Priya Nair', ''), actorUserId: 5, wakeId: '10', channelId: '11' };
    const calls = [
      { ...amara, channelId: '12' },
      { ...amara, ...priya },
    ].map(AppAlert.of);
    // One payload carries several calls, in the order in which they came.
    const payload = CallForHelp.encode(calls.map((alert) => CallForHelp.of(alert, null)));
    NoticeRoute.pending.next(NoticeRoute.decode(payload));
    await vi.waitFor(() => expect([whatWasAsked(), cards()]).toEqual([[question], shown]));
  });

  describe('whose notification stands for others, too', () => {
    const onHarbour = AppAlert.of({ ...amara, channelId: '12' });
    const byPriya = { ...callForHelp('Priya Nair', ''), kind: 'emergency', actorUserId: 5 } as const;
    const inPrivate = AppAlert.of({ ...byPriya, wakeId: '10', messageId: 7, scope: 'private' });
    // The same call as inPrivate, with wake id 10, but made in the chat of channel 12.
    const inHarboursChat = AppAlert.of({ ...inPrivate, scope: 'channel', channelId: '12' });
    // Amara again, under another wake id, so that her SOS on the channel can be over while she
    // still calls in the chat.
    const inTheTeamsChat = AppAlert.of({ ...amara, wakeId: '11', messageId: 8, scope: 'team' });
    const over = 'Amara Okafor called for help. That SOS is over.';

    // The numbers in held are the calls that the server still knows; a call in the payload that is
    // missing there is over.
    const pressThatOf = async (calls: AppAlert[], held: readonly number[]) => {
      account.answer = () => answerWith({ events: held.map((wake_id) => ({ wake_id, kind: 'sos' })) });
      const payload = CallForHelp.encode(calls.map((alert) => CallForHelp.of(alert, null)));
      NoticeRoute.pending.next(NoticeRoute.decode(payload));
      await new Promise((resolve) => setTimeout(resolve, 50));
    };

    // The last call of a payload is the newest and decides where the press leads. In the first row
    // that is a chat, so no question comes and Priya gets no card; in the second it is Harbour, so
    // both get one. The last row says nothing of an SOS that is over, because Amara still calls in
    // the team's chat.
    it.each<[string, AppAlert[], held: number[], on: string, shown: string[], question: string[]]>([
      ['the newest in a chat', [onHarbour, inPrivate], [9, 10], '', [theCard], []],
      [
        'another one in a chat',
        [inPrivate, onHarbour],
        [9, 10],
        '',
        [theCard, 'Priya Nair needs help'],
        ['Harbour'],
      ],
      [
        "one in their own channel's chat",
        [inHarboursChat, onHarbour],
        [9, 10],
        '12',
        ['Priya Nair needs help'],
        [],
      ],
      ['one in a chat that was read', [inPrivate, onHarbour], [], '', [over], []],
      ['an SOS that is over on their own channel', [onHarbour], [], '12', [over], []],
      ['one who calls in a chat, too', [onHarbour, inTheTeamsChat], [11], '', [], []],
    ])('tells of all who still call, with %s', async (_whom, calls, held, on, shown, question) => {
      await comeOnto(on);
      // The press may lead into a chat, which is kept from really opening here.
      vi.spyOn(OpenChats.prototype, 'open').mockResolvedValue();
      await pressThatOf(calls, held);
      expect([cards(), whatWasAsked()]).toEqual([shown, question]);
    });

    it('has a card that opens the chat in which somebody asked', async () => {
      const opened = vi.spyOn(OpenChats.prototype, 'open').mockResolvedValue();
      await pressThatOf([inPrivate, onHarbour], [9, 10]);
      AppNotifications.instance.showing.value
        .find(({ message }) => message.startsWith('Priya'))
        ?.action?.run();
      // The peer 5 is Priya's user id and 7 the message in which she asked, so the card leads to
      // that very message.
      await vi.waitFor(() =>
        expect(opened).toHaveBeenCalledExactlyOnceWith(
          expect.objectContaining({ peer: 5, name: 'Priya Nair', openAt: 7 }),
        ),
      );
    });

    it('tells of all to whoever has no talk screen, and asks them nothing', async () => {
      await AppPermissions.store(account.store, { ptt_tab: false });
      await pressThatOf([inPrivate, onHarbour], [9, 10]);
      // The order of the two cards is left open here; that both are there is what counts.
      expect([cards(), whatWasAsked()]).toEqual([
        expect.arrayContaining([theCard, 'Priya Nair needs help']),
        [],
      ]);
    });

    it.each([
      'reconnecting',
      // Also for minutes, where the phone has kept the channel and its service can't be reached.
      'connecting',
    ] as const)('tells of whoever calls on their own channel while that is %s', async (link) => {
      await comeOnto('12');
      // Has to follow comeOnto, which sets the link to onTheChannel. With that link the same SOS
      // shows no card, as the person hears the channel; without it the card is needed. It names no
      // channel, since it is their own.
      channel.channelLink.next(link);
      await pressThatOf([onHarbour], [9]);
      expect([cards(), whatWasAsked()]).toEqual([['Amara Okafor needs help'], []]);
    });
  });

  it('leads also to somebody of whom nobody knows who they are', async () => {
    // With neither a name nor a user id, the card speaks of a colleague, and the question still
    // comes because the channel is known.
    press({ ...callForHelp('', ''), actorUserId: null });
    await vi.waitFor(() =>
      expect([whatWasAsked(), cards()]).toEqual([['Harbour'], ['A colleague needs help. Harbour']]),
    );
  });

  it('has one card where the alert, which may be another account’s, names nobody', async () => {
    // The alert and the pressed notification share no name, user id, wake id or channel to be
    // matched by, and must still end in one card.
    const another = { ...amara, ...callForHelp('', ''), actorUserId: null, wakeId: '' };
    EmergenciesToSee.of(account.visit).tell(AppAlert.of(another));
    press({ ...another, channelId: null });
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(cards()).toEqual(['Somebody needs help']);
  });

  it('leads to the caller also right after a change of account, before their channels are listed', async () => {
    const { store } = account;
    const listed = store.getStringValue('customer_channel_cache') ?? '';
    // Both the cache and the loaded list have to go, or the channel's name would still be found.
    await store.removeKeys(['customer_channel_cache']);
    list.forget();
    press();
    // Lets the press run into the missing list before the channels come back. The question must
    // then follow without a second press.
    await new Promise((resolve) => setTimeout(resolve, 50));
    await store.setStringValue('customer_channel_cache', listed);
    await list.loadChannelList();
    await vi.waitFor(() => expect([whatWasAsked(), cards()]).toEqual([['Harbour'], [theCard]]));
  });

  it('waits for no server that is silent, and tells also of one whose channel nobody knows', async () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    // A promise that never settles stands for the silent server.
    account.answer = () => new Promise(() => {});
    press();
    // By then the wait must have been given up, and a call that can't be checked counts as one
    // that goes on.
    await vi.advanceTimersByTimeAsync(2_100);
    expect(whatWasAsked()).toEqual(['Harbour']);
    AppNotifications.instance.clear();
    press({ channelId: null, wakeId: '', caller: '' });
    await vi.advanceTimersByTimeAsync(2_100);
    // Harbour is still the question from the first press: the second names no channel, so it adds
    // a card and asks nothing.
    expect([whatWasAsked(), cards()]).toEqual([['Harbour'], ['Somebody needs help']]);
  });
});
