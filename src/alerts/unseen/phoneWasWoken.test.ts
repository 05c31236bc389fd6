/*
 * Plays pushes into phoneWasWoken and reads the result from the notification shade and from the
 * calls made to LocalNotifications.show. The tests steer a pretended server through two shared
 * variables: here.api.answer decides whether and when it replies, and events is the list of wake
 * events it holds. Pushes go through the real AnsweredOnce record in prefs, so the order of
 * pushes, claims and catch-ups within a test matters. The later tests add a second account, after
 * which a push may belong to either one.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { connectedSystemKey } from '../../account/servers/ConnectedSystem.ts';
import { trustServer } from '../../account/signedInPrefs.fixture.ts';
import { TrustRenewal } from '../../account/trust/TrustRenewal.ts';
import { callsInTest } from '../../calls/screen/CallsInTest.fixture.ts';
import { LocalNotifications } from '../../host/notifications/LocalNotifications.ts';
import { pause } from '../../network/pause.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { announceWhatWasMissed } from '../missed/announceWhatWasMissed.ts';
import { AnsweredOnce } from '../wake/AnsweredOnce.ts';
import { WakeServiceClient } from '../wake/WakeServiceClient.ts';
import { phoneWasWoken } from './phoneWasWoken.ts';

let here: Awaited<ReturnType<typeof callsInTest>>;
let events: object[];
beforeEach(async () => {
  here = await callsInTest();
  events = [];
  // Reads events at the moment of the request, so a test that assigns a new list changes what the
  // server holds from the next question on.
  here.api.answer = (path) => {
    if (path.includes('/wake/')) return answerWith({ events });
    return answerWith(path.includes('/calls/') ? { call: here.call } : {});
  };
  // Sets both the place and the floor to 10: numbers up to 10 count as answered, and a push from
  // 11 on is news.
  await new AnsweredOnce(prefs()).startAt(10);
});

const titles = () => [...here.shade.values()].map(({ title }) => title);
/** The title of each notification that sounded: one that takes the place of another may be silent. */
const heard = () => {
  const ids = new Set<number>();
  return vi.mocked(LocalNotifications.show).mock.calls.flatMap(([{ id, title, alertsOnlyOnce }]) => {
    // Silent only if the same id was shown before and the new one asks to alert once. Id 5 shown
    // twice in that way gives one title; without alertsOnlyOnce it gives two.
    const isSilent = alertsOnlyOnce && ids.has(id);
    ids.add(id);
    return isSilent ? [] : title;
  });
};
const woken = (wake_id: string, kind: string, more = {}) =>
  phoneWasWoken({ wake_id, kind, ...more }, prefs());

// Without goesAfter the notification must have no timeout, as the comparison then expects
// undefined.
it.each<[kind: string, title: string, goesAfter?: number]>([
  ['sos', 'Somebody needs help'],
  ['message', 'You have a new message'],
  ['update', 'A new version of Corvane is ready'],
  ['invite', "You're invited to a channel", 60_000],
  ['anything', "There's news on your channel"],
])(
  'says once in its own words that a push of the kind %s came, where the server is out of reach',
  async (kind, title, goesAfter) => {
    here.api.answer = () => noNetwork;
    await woken('11', kind);
    expect([...here.shade.values()].map((one) => [one.title, one.timeoutMs])).toEqual([[title, goesAfter]]);
    // A message or broadcast is not claimed when told in plain words, so the record does not stop
    // its second push. The shade and the sounds are therefore both checked: one card, heard once.
    await woken('11', kind);
    expect([titles(), heard()]).toEqual([[title], [title]]);
  },
);

const alarm = { emergency_alert: { id: 3 } };
// The column stands is the title left in the shade at the end; sounds lists the titles that were
// heard, in order.
it.each<[what: string, kind: string, data: object, stands: string, sounds: string[]]>([
  ["the branch's alarm", 'message', alarm, 'Evacuate', ['You have a new message', 'Evacuate']],
  ["the branch's alarm to all", 'broadcast', alarm, 'Evacuate', ['A notice from your branch', 'Evacuate']],
  ['a message without another sound', 'message', {}, 'Evacuate', ['You have a new message']],
  [
    'a notice, which may come again with a later end,',
    'broadcast',
    { notice_id: '9' },
    'Evacuate',
    ['A notice from your branch', 'Evacuate'],
  ],
  [
    'no invitation a second time',
    'invite',
    { invitation_id: 4 },
    "You're invited to a channel",
    ["You're invited to a channel"],
  ],
])(
  'tells %s in its own words once the server is back, in place of the plain ones',
  async (_what, kind, data, stands, sounds) => {
    const { answer } = here.api;
    here.api.answer = () => noNetwork;
    // Told in plain words while nothing can be asked. A message or notice stays unclaimed for the
    // catch-up to tell properly, whereas the invitation is claimed here and so keeps its plain
    // title.
    await woken('11', kind, { message_id: '5' });
    here.api.answer = answer;
    events = [{ wake_id: 11, kind, title: 'Evacuate', data: { message_id: 5, ...data } }];
    // The second round must change nothing: neither another card nor another sound.
    for (const _ of [1, 2]) await announceWhatWasMissed(new WakeServiceClient(prefs()));
    expect([titles(), heard()]).toEqual([[stands], sounds]);
  },
);

it('tells a message in its own words at once where only the first question was lost', async () => {
  const { answer } = here.api;
  here.api.answer = (path) => {
    // The first question about pending events is lost as well, but puts the working server back
    // for whatever follows. The catch-up thus fails, stillHolds then finds the event, and the
    // second catch-up tells it before any plain words are shown.
    if (path.includes('/wake/pending')) here.api.answer = answer;
    return noNetwork;
  };
  events = [{ wake_id: 11, kind: 'message', title: 'Evacuate', data: { message_id: 5, ...alarm } }];
  await woken('11', 'message', { message_id: '5' });
  expect(heard()).toEqual(['Evacuate']);
});

// Number 9 lies under the floor of 10 and so counts as answered. In the last case the server does
// answer, but its list is empty, which is different from not being reachable: then the plain words
// would be shown.
it.each([
  ['has no number', 'x', 'sos', {}],
  ['has no kind', '11', ' ', {}],
  ['has run out', '11', 'sos', { expires_at: '2020-01-01T00:00:00Z' }],
  ['is older than the device here', '9', 'sos', {}],
  ['is about a message that the server holds no more', '11', 'message', {}],
])('says nothing of a push that %s', async (_what, id, kind, more) => {
  await woken(id, kind, more);
  expect(titles()).toEqual([]);
});

it.each(['call', 'invite', 'message'])(
  'withdraws an SOS that is over when a %s comes later, and only then',
  async (kind) => {
    events = [{ wake_id: 11, kind: 'sos', title: 'Amara needs help', body: 'On the ridge' }];
    await woken('11', 'sos');
    // The SOS is still in the server's list, so this later push must leave it standing.
    await woken('12', kind);
    expect(titles()).toContain('Amara needs help');
    // An SOS is over once the server lists it no more. A call or an invitation returns early from
    // answering, so the withdrawal has to run after it in phoneWasWoken, whatever the kind.
    events = [];
    await woken('13', kind);
    expect(titles()).not.toContain('Amara needs help');
  },
);

it('says nothing to whoever was signing out when the app was killed', async () => {
  here.api.answer = () => noNetwork;
  // Has to be stored before the push comes: the answer stops there, before it asks the server or
  // falls back on plain words, which an SOS would otherwise get without a network.
  BootstrapRouteGuard.signOutWasChosen(prefs());
  await woken('11', 'sos');
  expect(titles()).toEqual([]);
});

it('names everybody who calls for help, until their own call is over', async () => {
  const amara = { wake_id: 11, kind: 'sos', title: 'Amara needs help', body: 'Emergency near the ridge' };
  const jonas = { wake_id: 12, kind: 'sos', title: 'Jonas needs help', body: 'Emergency near the quay' };
  events = [amara];
  await woken('11', 'sos');
  events = [amara, jonas];
  await woken('12', 'sos');
  const texts = () => [...here.shade.values()].map(({ title, body }) => [title, body]);
  // Both share one notification, with the latest caller first in the title and in the lines of the
  // body.
  const each = ['Jonas needs help. Emergency near the quay.', 'Amara needs help. Emergency near the ridge.'];
  expect(texts()).toEqual([['Jonas, Amara needs help', each.join('\n')]]);
  // Jonas's call is over, so the shared notification must shrink to Amara alone and not vanish.
  events = [amara];
  await woken('13', 'message');
  expect(texts()[0]).toEqual(['Amara needs help', 'Emergency near the ridge.']);
  events = [];
  await woken('14', 'message');
  expect(titles()).not.toContain('Amara needs help');
});

it.each([
  ['a slow server has', 0],
  ['a slow server has, though the phone was still about to show their SOS', 600],
])(
  'names whoever calls for help as soon as %s, without another sound, and once',
  async (_when, showingTakes) => {
    events = [
      { wake_id: 11, kind: 'sos', title: 'Amara needs help', body: 'On the ridge', actor_user_id: 1 },
    ];
    const { answer } = here.api;
    // Only the first request is slow. It takes 2.3 seconds, longer than an SOS waits, so the plain
    // words go out before the name is known.
    here.api.answer = async (path) => {
      here.api.answer = answer;
      await pause(2_300);
      return answer(path);
    };
    // Stands in for the first notification alone, the plain one. It must put the card into the
    // shade itself, and the map that set returns makes the result true, so that it counts as
    // shown.
    vi.mocked(LocalNotifications.show).mockImplementationOnce(async (one) => {
      await pause(showingTakes);
      return Boolean(here.shade.set(one.id, one));
    });
    // Not awaited yet, since the clock has to be moved on before the pauses can end.
    const isDone = woken('11', 'sos', { from_user_id: '1' });
    await vi.advanceTimersByTimeAsync(4_000);
    await isDone;
    // The lists must be equally long, so a third notification would fail here too.
    expect(vi.mocked(LocalNotifications.show).mock.calls).toMatchObject([
      [{ title: 'Somebody needs help' }],
      [{ title: 'Amara needs help', alertsOnlyOnce: true }],
    ]);
  },
);

it("sounds once for the SOS of another account's, and asks no server about it", async () => {
  await saveTwoAccounts();
  await woken('11', 'sos');
  expect(LocalNotifications.show).toHaveBeenCalledOnce();
  // This account's server lists no SOS, but that says nothing about the other account's, so the
  // card must survive the check that follows this push.
  await woken('12', 'message');
  expect(titles()).toContain('Somebody needs help');
});

it.each(['call', 'invite'])(
  'does not pass over an SOS whose push is overtaken by that of a later %s',
  async (kind) => {
    events = [
      { wake_id: 11, kind: 'sos', title: 'Amara needs help', body: 'On the ridge' },
      { wake_id: 12, kind },
    ];
    // Marks 12 alone as answered and leaves the place at 10. Moving the place to 12 would pass
    // over 11, which was never fetched.
    await woken('12', kind);
    expect(new AnsweredOnce(prefs()).wasAnswered(12)).toBe(true);
    await woken('11', 'sos');
    expect(titles()).toContain('Amara needs help');
  },
);

/**
 * With two accounts saved, a push no longer tells whose it is, as it names none.
 */
async function saveTwoAccounts() {
  const accounts = [
    { id: 'a', server_id: 'one' },
    { id: 'b', server_id: 'two' },
  ];
  await prefs().setStringValue('account_profiles', JSON.stringify(accounts));
  await prefs().setBoolValue('api_session_present::two::b', true);
}

it.each(['7', '400'])(
  "tells an SOS that another account's server pushed as #%s, and no old news with it",
  async (id) => {
    await saveTwoAccounts();
    // Needed because startAt does nothing on a device that has a place already, here the 10 from
    // the setup.
    await new AnsweredOnce(prefs()).forget();
    await new AnsweredOnce(prefs()).startAt(400);
    events = [{ wake_id: 30, kind: 'broadcast', title: 'Told long ago', body: 'At six' }];
    await woken(id, 'sos');
    // Neither number is held by this account's server, so both count as another's and the place
    // stays at 400. Put back to 6 for number 7, the device would fetch event 30 once more.
    expect([titles(), new AnsweredOnce(prefs()).place]).toEqual([['Somebody needs help'], 400]);

    // One of their own account's that was told stays told. Anything else of that number says nothing.
    here.shade.clear();
    await new AnsweredOnce(prefs()).claim(407, 'sos');
    await woken('407', 'sos');
    expect(titles()).toEqual([]);
    // A claim for a message is not written to the list of calls for help, the one that decides
    // about an SOS where there are several accounts. So the SOS numbered 408 is still told.
    await new AnsweredOnce(prefs()).claim(408, 'message');
    await woken('408', 'sos');
    expect(titles()).toEqual(['Somebody needs help']);

    // What could not be shown after all is told by its next push.
    here.shade.clear();
    await new AnsweredOnce(prefs()).giveBack(407);
    await woken('407', 'sos');
    expect(titles()).toEqual(['Somebody needs help']);
  },
);

it("lets an SOS that may be another account's wait for this one's slow server only once", async () => {
  await saveTwoAccounts();
  const { answer } = here.api;
  // Number 7 is below the place, so the server is first asked whose it is. When that wait runs
  // out, the SOS is shown without a further question.
  here.api.answer = (path) => pause(20_000).then(() => answer(path));
  const isDone = woken('7', 'sos');
  await vi.advanceTimersByTimeAsync(2_500);
  expect(titles()).toEqual(['Somebody needs help']);
  // Lets the slow requests run out, so that the push can finish.
  await vi.advanceTimersByTimeAsync(60_000);
  await isDone;
});

it.each([
  ['sos', { scope: 'private' }, { target: 'talkScreen', person: 7 }],
  ['sos', { channel_id: '12' }, { target: 'talkScreen', person: 7 }],
  ['message', { scope: 'private' }, { target: 'nowhere' }],
  ['message', { scope: 'channel', channel_id: '12' }, { target: 'nowhere' }],
  ['broadcast', { notice_id: '3' }, { target: 'notices' }],
])(
  "leads from another account's %s in %j to nobody and nothing with its numbers here",
  async (kind, ids, to) => {
    await saveTwoAccounts();
    here.api.answer = () => noNetwork;
    await woken('11', kind, { from_user_id: '7', message_id: '5', ...ids });
    const routes = [...here.shade.values()].map(({ payload = '' }) => NoticeRoute.decode(payload));
    // Starts from an empty route, so a channel or message number left in the payload fails the
    // comparison. An SOS keeps its sender, 7, but neither channel 12 nor message 5.
    expect(routes).toEqual([{ ...NoticeRoute.to('nowhere', { acct: 'ada' }), ...to }]);
  },
);

it("tells a colleague's message that may be another account's as a message, and not as a work alert", async () => {
  await saveTwoAccounts();
  await prefs().setStringValue(
    connectedSystemKey,
    JSON.stringify({ connected: true, features: ['operator_alerts'] }),
  );
  here.api.answer = () => noNetwork;
  // The two pushes differ in their sender: with from_user_id it is a colleague's message, without
  // it a work alert.
  await woken('11', 'message', { from_user_id: '7', message_id: '5' });
  await woken('12', 'message', { message_id: '6' });
  expect([...here.shade.values()].map(({ channel }) => channel.name)).toEqual(['Messages', 'Work alerts']);
});

it("sounds for each notice that may be another account's, and tells it in its own words in the same place", async () => {
  await saveTwoAccounts();
  const { answer } = here.api;
  here.api.answer = () => noNetwork;
  await woken('11', 'broadcast', { notice_id: '3' });
  await woken('12', 'broadcast', { notice_id: '4' });
  // Notices 3 and 4 must not share a card, or the second could replace the first without a sound.
  expect(heard()).toHaveLength(2);
  here.api.answer = answer;
  events = [{ wake_id: 12, kind: 'broadcast', title: 'Gate two is shut', notice_id: '4' }];
  await announceWhatWasMissed(new WakeServiceClient(prefs()));
  expect(titles().toSorted()).toEqual(['A notice from your branch', 'Gate two is shut']);
});

it.each(['call', 'invite', 'message', 'sos'])(
  "lets no %s that another account's server pushed silence an SOS of the same number",
  async (kind) => {
    await saveTwoAccounts();
    const { answer } = here.api;
    // The first push comes while the server can deny holding it, the second while it can't be
    // asked. Neither may leave a mark that answers an SOS.
    await woken('11', kind);
    here.api.answer = () => noNetwork;
    await woken('12', kind);

    here.api.answer = answer;
    // Now this account's own server holds an SOS under each of the two numbers, and both must be
    // named.
    events = [11, 12].map((wake_id) => ({ wake_id, kind: 'sos', title: `Help ${wake_id}`, body: 'Here' }));
    await woken('12', 'sos');
    expect(titles()).toContainEqual(expect.stringContaining('Help 12 · Help 11'));
  },
);

it("rings for a call whose number is below the device's place, with a clock that is hours ahead too, and leaves the ring while it can't ask", async () => {
  events = [{ wake_id: 7, kind: 'call' }];
  await woken('7', 'call', { expires_at: new Date(Date.now() - 7_200_000).toISOString() });
  // The server does hold 7, so its count has begun anew below 10 and the place is put back to 7 -
  // 1 = 6.
  expect([titles(), new AnsweredOnce(prefs()).place]).toEqual([['Mei'], 6]);
  here.api.answer = () => noNetwork;
  await woken('8', 'call');
  expect(titles()).toEqual(['Mei']);
});

it('has the server prove itself first where its proof has run out while nobody opened the app', async () => {
  // The -1 leaves a proof that has run out; the renewal below stores a valid one. Without it the
  // server could not be asked about the call, and nothing would ring.
  await trustServer(prefs(), 'harbour', -1);
  vi.spyOn(TrustRenewal.prototype, 'renewWhenDue').mockImplementation(() => trustServer(prefs(), 'harbour'));
  await woken('11', 'call');
  expect(titles()).toEqual(['Mei']);
});
