/*
 * Runs the announcing of missed events against a test server and checks what is posted, what is
 * read aloud and which wake ids come back as handled. Each test starts an app, lets events happen
 * on the server and then announces, often twice, to show that nothing is told again. The marks of
 * SaidOnce are set beforehand where a test needs something to count as said already.
 */
import { expect, it, vi } from 'vitest';
import { asksOnto } from '../../../server/invites/verbs.fixture.ts';
import type { WakeNews } from '../../../server/wake/records.ts';
import { wakes } from '../../../server/wake/verbs.fixture.ts';
import { appVersion } from '../../host/appVersion.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { alertsInTest } from '../AlertsInTest.fixture.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { WakeServiceClient } from '../wake/WakeServiceClient.ts';
import { announceWhatWasMissed } from './announceWhatWasMissed.ts';

/**
 * One round runs before the spies are set and before a test makes its events, so nothing from
 * starting up gets into the results. `announce` spreads the set into an array, which keeps the
 * order of handling, and the tests compare that order too.
 */
async function start() {
  const app = await alertsInTest();
  const client = new WakeServiceClient(app.store);
  const announce = async () => [...(await announceWhatWasMissed(client))];
  await announce();
  return {
    ...app,
    client,
    announce,
    readsMessage: vi.spyOn(TtsService.prototype, 'speakChatMessage').mockResolvedValue(null),
    readsNews: vi.spyOn(TtsService.prototype, 'speakOperatorNews').mockResolvedValue(null),
    // Gives the wake id, which the tests compare with the handled ones. `more` comes last and so
    // can replace the default body.
    happens: (kind: WakeNews['kind'], title: string, more: Partial<WakeNews> = {}, to = 'jonas') =>
      wakes(app.server, to, { kind, title, body: 'Words', ...more }).id,
  };
}

/**
 * The actor's id 1 is also the peer under which the tests mark this conversation as read.
 */
const fromAmara = (message_id: number) => ({ actor_user_id: 1, data: { scope: 'private', message_id } });

// Seven events are handled but three are posted. Message 40 lies within the mark at 40 while 41 is
// beyond it, and the withdrawn one, the other platform's update and the update to the running
// version count as dealt with in silence.
it('shows each event once, but for what is said, taken back, for another platform or a call', async () => {
  const { server, store, announce, happens, posted, readsMessage, readsNews } = await start();
  await new SaidOnce(store).upTo({ scope: 'private', peer: 1 }, 40);
  const handled = [
    happens('message', 'Said by the app', fromAmara(40)),
    happens('message', 'Amara', fromAmara(41)),
    happens('message', 'Withdrawn', { data: { withdrawn: true } }),
    happens('update', 'For others', { data: { platform: ' Android ' } }),
    happens('update', 'For all'),
    happens('update', 'Already here', { data: { version: appVersion } }),
    happens('broadcast', 'Drill', { body: 'Drills today', notice_id: '17', data: { server_speech: true } }),
  ];
  // A call ends as `passedOver`, so its id is missing both from the returned ids and from those
  // marked as seen on the server.
  happens('call', 'Rings by itself');

  expect(await announce()).toEqual(handled);
  expect(await announce()).toEqual([]);
  expect(posted).toEqual(['Amara', 'For all', 'Drill']);
  expect(readsMessage.mock.calls).toMatchObject([[{ id: 41, peerId: 1, origin: 'person', text: 'Words' }]]);
  expect(readsNews.mock.calls).toMatchObject([
    [{ text: 'Drill: Drills today', onceKey: 'notice:17', serverSpeech: 'news/17' }],
  ]);
  const seen = server.organisation.wake.events.filter(({ seenOn }) => seenOn.length > 0);
  expect(seen.map(({ id }) => id)).toEqual(handled);
});

// The mark at 50 covers 47, 48 and 49 alike. It silences the small talk only, because an emergency
// is announced in spite of the mark. The mark therefore cannot keep the second round quiet either;
// that rests on what this device has answered.
it('sounds an SOS and an emergency alert once, though a later message of their conversation was said', async () => {
  const { store, announce, happens, posted } = await start();
  vi.spyOn(TtsService.prototype, 'speakEmergencyAlert').mockResolvedValue(null);
  await new SaidOnce(store).upTo({ scope: 'branch' }, 50);
  happens('message', 'Small talk', { data: { scope: 'branch', message_id: 47 } });
  happens('sos', 'Help', { data: { scope: 'branch', message_id: 48 } });
  happens('broadcast', 'Fire', { data: { scope: 'branch', message_id: 49, emergency_alert: { id: 3 } } });
  await announce();
  await announce();
  expect(posted).toEqual(['Help', 'Fire']);
});

it('sounds no alarm of the branch that has ended meanwhile', async () => {
  const { announce, happens, posted } = await start();
  vi.spyOn(TtsService.prototype, 'speakEmergencyAlert').mockResolvedValue(null);
  // Either sign is enough to silence it: "Over" is still active but ended a second ago, and
  // "Withdrawn" has a minute left but another status. Both still count as handled, so they are not
  // fetched again.
  const alarm = (title: string, endsIn: number, status = 'active') => {
    const ends_at = new Date(Date.now() + endsIn).toISOString();
    return happens('message', title, {
      data: { scope: 'branch', emergency_alert: { id: 3, status, ends_at } },
    });
  };
  const told = [alarm('Over', -1_000), alarm('Withdrawn', 60_000, 'withdrawn'), alarm('Fire', 600_000)];
  expect(await announce()).toEqual(told);
  expect(posted).toEqual(['Fire']);
});

// With notifications not allowed, nothing is shown, so each alert is left to be seen later and is
// still read out. The place has moved on to the alarm, past the hundred drills before it.
it('reads an alarm aloud once where no notification can show it, however much came before', async () => {
  const { client, notifications, announce, happens } = await start();
  const reads = vi.spyOn(TtsService.prototype, 'speakEmergencyAlert').mockResolvedValue(null);
  notifications.areAllowed = false;
  for (let count = 0; count < 100; count++) happens('broadcast', 'Drill');
  const alarm = happens('message', 'Fire', { data: { scope: 'branch', emergency_alert: { id: 3 } } });
  await announce();
  await announce();
  expect([reads.mock.calls.length, client.answered.place]).toEqual([1, alarm]);

  // While nobody is looking, nothing is raised and nothing is lost. A hundred drills and the fire
  // make 101, yet 100 are raised with the fire last, so it is a drill that gives way. The second
  // look adds none.
  const raised: string[] = [];
  const raise = async ({ title }: AppAlert) => void raised.push(title);
  await client.catchUp({ somebodyIsLooking: false, raise });
  expect(raised).toEqual([]);
  await client.catchUp({ somebodyIsLooking: true, raise });
  await client.catchUp({ somebodyIsLooking: true, raise });
  expect([raised.length, raised.at(-1)]).toEqual([100, 'Fire']);
});

it('does not keep an SOS waiting while a message is read aloud', async () => {
  const { announce, happens, posted, readsMessage } = await start();
  // The reading stays pending until this is called. Both notices must be posted before that, and
  // the SOS first although it happened second.
  let endReading = (_said: null) => {};
  readsMessage.mockImplementation(() => new Promise((said) => (endReading = said)));
  happens('message', 'Amara', fromAmara(41));
  happens('sos', 'Help');
  const announcing = announce();
  await expect.poll(() => posted).toEqual(['Help', 'Amara']);
  // `announce` waits for all readings before it resolves, so awaiting it without this would hang.
  endReading(null);
  await announcing;
});

it('comes back to an invitation that could not be asked about, and shows the rest only once', async () => {
  const { server, client, announce, happens, posted } = await start();
  const unnumbered = happens('invite', 'Somebody asks');
  const later = happens('broadcast', 'Later');
  // The failed question leaves the invitation unhandled and holds the place just before it. With
  // ids 7 and 8, the place stays at 6, so 7 is listed again, while 8 has been claimed and is not
  // shown twice.
  server.disturb('/channel-invites/incoming', { code: 'service_unavailable' });
  expect(await announce()).toEqual([later]);
  expect(client.answered.place).toBe(unnumbered - 1);

  // Now the question is answered, but no invitation is waiting yet: the event is handled and
  // nothing is posted. The one asked afterwards brings its own title.
  expect(await announce()).toEqual([unnumbered]);
  asksOnto(server, 'priya', 'jonas', '12');
  await announce();
  expect(posted).toEqual(['Later', 'Join Valley team?']);
});

it("keeps each account's marks apart, and what came before a message only where that was read, too", async () => {
  const { store, switchTo } = await start();
  const said = new SaidOnce(store);
  const known = (...ids: number[]) => ids.map((id) => said.knows({ scope: 'team' }, id));
  await said.upTo({ scope: 'team' }, 900);
  await said.mark(AppAlert.of({ kind: 'message', title: 'Amara', scope: 'team', messageId: 910 }));
  // Reading up to 900 covers 899 and 900, but never the id 0. The mark on 910 stands for that
  // message alone, so 909 remains unknown.
  expect(known(0, 899, 900, 909, 910)).toEqual([false, true, true, false, true]);
  // The same SaidOnce is asked again, so it must go by the account of the moment and not by the
  // one it was made under.
  await switchTo('amara');
  expect(known(5, 910)).toEqual([false, false]);
});

// Each channel has its own mark: 49 is within the 50 of channel 11, while 48 is beyond the 47 of
// channel 12 and is posted. The last one names no channel; its 49 lies within one of the two
// marks, and it stays silent.
it("takes what was read on one channel for no other channel's", async () => {
  const { store, announce, happens, posted } = await start();
  const on = (channel: string, message_id: number) => ({
    channel_id: channel,
    data: { scope: 'channel', message_id },
  });
  const said = new SaidOnce(store);
  await said.upTo({ scope: 'channel', channelId: '11' }, 50);
  await said.upTo({ scope: 'channel', channelId: '12' }, 47);
  happens('message', 'Read there', on('11', 49));
  happens('message', 'Unread elsewhere', on('12', 48));
  happens('message', 'Perhaps read', on('', 49));
  await announce();
  expect(posted).toEqual(['Unread elsewhere']);
});
