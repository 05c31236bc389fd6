/*
 * Sends alerts of the kinds in `alertKinds` to one phone and compares what is left on screen with
 * what stands in the system's notifications. `start` signs Jonas in on a test server with an
 * `AlertCentre`, and returns the ways an alert can reach him: live, by push, on opening the app,
 * and by pressing the notification. The first test follows calls for help until they are taken
 * back, the second lets other kinds arrive beside an SOS. Both draw their cases from the table
 * itself, so a kind added there is tested without a change here.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { wakes } from '../../server/wake/verbs.fixture.ts';
import { wakeAnswer } from '../../server/wake/wakeEvents.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { ChannelListBloc } from '../channel/bloc/ChannelListBloc.ts';
import { goToWhoeverCalls } from '../home/goToWhoeverCalls.ts';
import { alertKinds, isCallForHelp } from '../messages/alerts/alertKinds.ts';
import { notice } from '../messages/alerts/phrasings.ts';
import { NoticeRoute } from '../notifications/NoticeRoute.ts';
import { noticeIds } from '../notifications/noticeIds.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import '../ui/texts/homeTexts.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { alertsInTest } from './AlertsInTest.fixture.ts';
import { AlertCentre } from './centre/AlertCentre.ts';
import { EmergenciesToSee } from './centre/EmergenciesToSee.ts';
import { phoneWasWoken } from './unseen/phoneWasWoken.ts';
import { WakeServiceClient } from './wake/WakeServiceClient.ts';

type Word = keyof typeof alertKinds;

const words = Object.keys(alertKinds) as Word[];
const toasts = AppNotifications.instance;

/** Jonas looks at the app, and each alert comes from Mei. */
async function start() {
  const { server, store, shade, switchTo } = await alertsInTest();
  aQuietChannel(store);
  const list = new ChannelListBloc({ execute: async () => ({ ok: true, value: [] }) }, async () => []);
  getIt.lazySingleton(ChannelListBloc, () => list);
  await list.loadChannelList();
  // `hostIsPresent` returns its own undo, which is what runs after the test. The toasts are one
  // shared instance, so cards left behind would show up in the next case.
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const centre = new AlertCentre();
  centre.setOnScreen(true);
  await new WakeServiceClient(store).catchUp(centre);
  // Only puts the alert on the server; the methods below decide how the phone hears of it. Actor 4
  // has to match `from_user_id` in `comesByPush`, or the two ways would bring alerts from
  // different people.
  const happens = (kind: Word) =>
    wakes(server, 'jonas', { kind, title: notice(alertKinds[kind].title), body: '', actor_user_id: 4 });
  return {
    happens,
    async comesLive(kind: Word) {
      const event = happens(kind);
      await centre.raiseUnlessAnswered(wakeAnswer(event));
      return event;
    },
    // A push carries no title, only the id, kind and sender, with the numbers as strings.
    comesByPush: (kind: Word) =>
      phoneWasWoken({ wake_id: `${happens(kind).id}`, kind, from_user_id: '4' }, store),
    // `lookAgain` reads the current visit when it is called, so it works on the one that stands
    // after the switch.
    openTheAppAnew: () => switchTo('jonas').then(lookAgain),
    // Takes the route from the notification that really stands, and fails if there is none, so a
    // press on nothing can't pass.
    press: () =>
      goToWhoeverCalls(
        AccountVisit.current.value ?? expect.fail('Nobody is in.'),
        NoticeRoute.decode(shade.get(noticeIds.emergency)?.payload ?? '') ?? expect.fail('None stands.'),
      ),
  };
}

const lookAgain = () => EmergenciesToSee.of(AccountVisit.current.value).lookAgain();
const cards = () => toasts.showing.value.map(({ message, priority, icon }) => ({ message, priority, icon }));
const standing = async () => (await SystemNotices.instance.shownCalls()).map(({ alert }) => alert);

it.each(words.filter((kind) => isCallForHelp({ kind })))(
  'a call for help (%s) stands until it is over, and looks alike live, on opening the app and after a press',
  async (word) => {
    const { comesLive, openTheAppAnew, press } = await start();
    const event = await comesLive(word);
    const live = cards();
    expect(live).toMatchObject([{ priority: 'critical' }]);
    for (const seeIt of [openTheAppAnew, press]) {
      // Empties the screen but not the notifications, so the cards compared next were put there by
      // this way alone.
      toasts.clear();
      await seeIt();
      expect([cards(), await standing()]).toEqual([live, [`${event.id}`]]);
    }
    event.takenBack = true;
    await lookAgain();
    // Polled, as the notification may go a little after `lookAgain` has finished.
    await vi.waitFor(async () => expect([cards(), await standing()]).toEqual([[], []]));
  },
);

it.each(words.filter((word) => word !== 'sos'))(
  'another alert (%s) takes away no SOS of whoever it comes from',
  async (word) => {
    const { comesLive, comesByPush } = await start();
    const sos = await comesLive('sos');
    const [card] = cards();
    // Both ways run against the same SOS, which thus has to outlast two further alerts from its
    // caller.
    for (const comes of [comesLive, comesByPush]) {
      await comes(word);
      // Contains, not equals: the other alert may bring a card of its own.
      expect(cards()).toContainEqual(card);
      expect(await standing()).toContain(`${sos.id}`);
    }
  },
);
