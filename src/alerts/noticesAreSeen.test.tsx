// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import axios from 'axios';
import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { serverConfig } from '../account/contract/serverConfig.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { shadeInTest } from '../host/notifications/shadeInTest.fixture.ts';
import { ThePhoneIsLocked } from '../host/ThePhoneIsLocked.ts';
import { anyBy, seeds } from '../lives/anyBy.fixture.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import type { FakeAnswer } from '../network/answering.fixture.ts';
import { NoticePages } from '../notices/due/NoticePages.ts';
import { StandingNotices } from '../notices/due/StandingNotices.tsx';
import { useDueNotices } from '../notices/due/useDueNotices.ts';
import { NoticesBloc } from '../notices/NoticesBloc.ts';
import { ShownInThisRun } from '../notices/ShownInThisRun.ts';
import { notices } from '../notices/start.ts';
import { NoticeRoute } from '../notifications/NoticeRoute.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { UpdateClient } from '../reporting/updates/UpdateClient.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import { LocalStore } from '../storage/database/LocalStore.ts';
import { memoryDatabase } from '../storage/database/memoryDatabase.fixture.ts';
import { dismissAllModals, openModals } from '../ui/layout/modals.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { OnTheAir } from '../voice/OnTheAir.ts';
import { AlertCentre } from './centre/AlertCentre.ts';

const toasts = AppNotifications.instance;
/**
 * What the list request gets while day.answers is false.
 */
const busy: FakeAnswer = { status: 429 };
const hers = { room: '11', name: 'Mei', socketId: 's-mei', latitude: null, longitude: null };
/**
 * Accounts, notices, wakes and events all draw their numbers from here. It is not reset between
 * tests, because the singletons they share live on and could take a repeated id for one already
 * seen.
 */
let lastId = 0;

/**
 * The least that shows notices: the hook brings up those that are due, and the component holds
 * those that must stay.
 */
function Home() {
  useDueNotices();
  return <StandingNotices />;
}

/** Ada has the app open. Each server's notices have ids of their own. */
async function start() {
  const ada = await AccountInTest.start();
  const { store } = ada;
  await ada.switchTo(`ada-${++lastId}`);
  const { visit } = ada;
  const config = JSON.stringify(serverConfig({ feature_flags: { text_to_speech: true } }));
  await store.setStringValue('customer_bootstrap_config', config);
  await store.setStringValue('customer_bootstrap_config_cached_at', new Date().toISOString());
  const live = new LiveStateService();
  const database = new LocalStore(memoryDatabase);
  const channel = aQuietChannel(store);
  getIt.lazySingleton(LiveStateService, () => live);
  getIt.lazySingleton(TtsService, () => new TtsService(store));
  getIt.lazySingleton(UpdateClient, () => new UpdateClient(axios, store));
  getIt.lazySingleton(LocalStore, () => database);
  await database.database;
  // Nothing is spoken aloud. The texts handed over are read back through day.spoken.
  const spoken = vi.spyOn(TtsService.prototype, 'speakNotification').mockResolvedValue({} as never);
  const shade = shadeInTest();
  onTestFinished(toasts.hostIsPresent());
  // Only these are faked. setImmediate stays real, because pass waits on it to let pending
  // promises settle after the clock has moved.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  // These are shared by the whole module, so a locked phone, a held voice or an open dialog would
  // reach into the next test.
  onTestFinished(() => {
    appLifecycle.next('resumed');
    ThePhoneIsLocked.instance.locked.next(false);
    OnTheAir.instance.hold('him', null);
    toasts.clear();
    dismissAllModals();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  const centre = new AlertCentre();
  const listed = new Map<string, { unique_id: string; title: string; ends_at?: string }>();
  const pages = NoticePages.of(visit);
  const day = {
    listed,
    shade,
    answers: true,
    /** Without it, neither an alert nor the operator's word comes. */
    hasALine: true,
    // Taken from the pages' state and not from the screen, so a page can be up here while
    // dialogs() tells whether a dialog is really open.
    get read() {
      return pages.page.value?.notice.title ?? null;
    },
    spoken: () => spoken.mock.calls.map(([{ text }]) => text),
    // Tells the alert centre that the app is on screen before the clock moves, but only while it
    // is resumed. All of it runs inside act, so React has rendered by the time the test goes on.
    pass: (milliseconds: number) =>
      act(async () => {
        if (appLifecycle.value === 'resumed') centre.setOnScreen(true);
        await vi.advanceTimersByTimeAsync(milliseconds);
        await new Promise(setImmediate);
      }),
    /** Gives the notice's id, and how its alert comes, which may be late. */
    sends(
      more: { show_style?: string; speak_requested?: boolean; starts_at?: string; ends_at?: string } = {},
    ) {
      // The id serves as the title too, which lets the tests compare titles with ids. Sending only
      // lists the notice on the server. Its alert is a separate step, so it can come late or not
      // at all.
      const id = `${++lastId}`;
      listed.set(id, { unique_id: `notice-${id}`, title: id, ...more });
      return { id, alertComes: () => day.tells(id) };
    },
    asked: () => ada.asked.filter(({ path }) => path.endsWith('/get_notices')).length,
    asksForTheList: () => void NoticesBloc.of(visit).fetchAndStore(),
    /** It may have run out already. */
    putsOffTheEndOf(id: string) {
      // The entry is written anew without ends_at but with the same unique_id, so a notice that
      // was already removed is listed again as running.
      listed.set(id, { unique_id: `notice-${id}`, title: id });
      return day.tells(id);
    },
    async tells(id: string) {
      // The wake gets a number of its own, while notice_id ties it to the listed notice. Two
      // alerts about one notice therefore differ only in wake_id.
      const event = { wake_id: ++lastId, kind: 'broadcast', title: id, data: { notice_id: id } };
      if (day.hasALine) await centre.raiseUnlessAnswered(event);
    },
    ends(id: string) {
      // The server drops the notice whether or not there is a line. Without a line no word of it
      // comes, and only the next fetch can show that it is gone.
      listed.delete(id);
      const word = { event_id: `${++lastId}`, data: { unique_id: `notice-${id}` } };
      if (day.hasALine) live.handle('live:notice-stopped', word);
    },
    looks(does: boolean) {
      // The lifecycle speaks only when it changes, so looking twice in a row sends no second
      // resumed. The alert centre is told either way.
      if (does !== (appLifecycle.value === 'resumed')) appLifecycle.next(does ? 'resumed' : 'hidden');
      centre.setOnScreen(does);
    },
    needsHelp: (does: boolean) => channel.sosCalls.next(does ? [hers] : []),
    talks: (does: boolean) => OnTheAir.instance.hold('him', does ? 'voiceArriving' : null),
    locks: (does: boolean) => ThePhoneIsLocked.instance.locked.next(does),
    /** On a notification, which closes whatever is open. */
    presses: dismissAllModals,
    dialogs: () => openModals.value.length,
    turnsThePage: () => pages.act(),
    cardsGo() {
      for (const { id } of toasts.showing.value) toasts.remove(id);
    },
    /** The titles of what tells of a notice. */
    told: () => ({
      cards: toasts.showing.value.map(({ message }) => message),
      outside: [...shade.values()]
        .filter(({ payload = '' }) => NoticeRoute.decode(payload)?.notice)
        .map(({ title }) => title),
    }),
    isSeen: (id: string) => ShownInThisRun.has(visit.scopeId, id),
    standing: () => NoticesBloc.of(visit).standing.map(({ title }) => title),
  };
  // Only the list of notices matters here, and other requests get an empty success. The list is
  // given as it stands, entries past their ends_at included, so the app has to judge for itself
  // what is over.
  ada.answer = (path) => {
    if (!path.endsWith('/get_notices')) return answerWith({});
    return day.answers ? { data: { success: true, body: [...listed.values()] } } : busy;
  };
  day.looks(true);
  // Called by hand, since no real start-up runs here to tell the notices that an account has
  // settled.
  notices.accountSettled?.notices?.(visit, {} as never);
  const home = render(<Home />);
  onTestFinished(() => home.unmount());
  await day.pass(1_000);
  return day;
}

it('shows whoever comes back by a press what came while nobody looked', async () => {
  const day = await start();
  day.looks(false);
  const { id, alertComes } = day.sends();
  await alertComes();
  await day.pass(5_000);
  // Nobody looks, so no page comes up, and the alert is told outside the app.
  expect([day.read, day.told().outside]).toEqual([null, [id]]);
  day.looks(true);
  await day.pass(100);
  // The press comes a tenth of a second after the return and closes whatever is open. It must not
  // count as having read the notice, which is up again a second later.
  day.presses();
  await day.pass(1_000);
  expect(day.read).toBe(id);

  // It steps aside while nobody looks, and a press ends what is being looked at.
  day.looks(false);
  await day.pass(1_000);
  day.looks(true);
  day.presses();
  await day.pass(1_000);
  expect(day.read).toBe(id);
  // This press comes after a full second of looking, so it does end the notice.
  day.presses();
  await day.pass(1_000);
  expect(day.read).toBeNull();
});

it('tells somebody of a notice once: its card goes as soon as the notice stands before them, and none comes later', async () => {
  const day = await start();
  const { id, alertComes } = day.sends();
  await alertComes();
  expect(day.told().cards).toEqual([id]);
  // No time passes, but effects and promises run: the page comes up, and the card that told of it
  // goes.
  await day.pass(0);
  expect([day.read, day.told().cards]).toEqual([id, []]);

  // Here the list is faster than the alert. The notice already stands when its alert arrives, so
  // no card may be added.
  const late = day.sends({ show_style: 'must_read' });
  day.asksForTheList();
  await day.pass(0);
  expect(day.standing()).toEqual([late.id]);
  await late.alertComes();
  expect(day.told().cards).toEqual([]);
});

it('leaves the card of a notice that must stay while a small screen shows its title alone', async () => {
  // This height makes the screen a small one, where a standing notice shows only its title until
  // it is opened.
  vi.stubGlobal('innerHeight', 640);
  onTestFinished(() => void vi.unstubAllGlobals());
  const day = await start();
  const { id, alertComes } = day.sends({ show_style: 'must_read' });
  await alertComes();
  await day.pass(1_000);
  // The title alone is not the whole notice, so standing there does not remove the card.
  expect([day.standing(), day.told().cards]).toEqual([[id], [id]]);
  day.looks(false);
  await day.pass(1_000);
  // The notice has been told by its card already, so leaving the app does not tell of it again
  // outside.
  expect(day.told().outside).toEqual([]);
  day.looks(true);
  expect(day.told().cards).toEqual([id]);
  // Opening the title shows the notice in full, and only then has the card done its work.
  fireEvent.click(screen.getByRole('button', { name: id }));
  expect(day.told().cards).toEqual([]);
});

it('has a notice that must stay read before the others where a small screen shows its title alone', async () => {
  vi.stubGlobal('innerHeight', 640);
  onTestFinished(() => void vi.unstubAllGlobals());
  const day = await start();
  const rota = day.sends();
  const bridge = day.sends({ show_style: 'must_read' });
  day.asksForTheList();
  await day.pass(0);
  // The rota was sent first, but what must stay is read before it.
  expect(day.read).toBe(bridge.id);
  NoticePages.of(AccountVisit.current.value).act();
  // Turning the page brings up the rota at once. The other has been read, yet it goes on standing.
  expect([day.read, day.standing()]).toEqual([rota.id, [bridge.id]]);
});

it('announces the title of a notice that must stay once: with its card, or else as it comes up', async () => {
  const day = await start();
  // Gives false where the alert region is switched off for screen readers, and its text otherwise.
  // A title that is on screen but not announced therefore gives false.
  const announced = () =>
    screen.getByRole('alert').ariaLive !== 'off' && screen.getByRole('alert').textContent;
  const { id, alertComes } = day.sends({ show_style: 'must_read' });
  await alertComes();
  expect(day.told().cards).toEqual([id]);
  await day.pass(0);
  screen.getByRole('heading', { name: id });
  // The card has announced the title already, so the region that shows it again keeps quiet.
  expect(announced()).toBe(false);

  // Its alert comes a minute before its start. Nothing announces the title when it comes up then,
  // so the region has to.
  const planned = day.sends({ show_style: 'must_read', starts_at: inSeconds(60) });
  await planned.alertComes();
  await day.pass(60_000);
  expect(announced()).toContain(planned.id);
});

it('opens no dialog while a colleague speaks, leaves an open one, and has what must be read seen all the same', async () => {
  const day = await start();
  day.talks(true);
  const rota = day.sends();
  const bridge = day.sends({ show_style: 'must_read' });
  for (const { alertComes } of [rota, bridge]) await alertComes();
  await day.pass(5_000);
  // What must be read stands beside the talk button and needs no dialog. The rota needs one, so it
  // waits and does not count as seen.
  expect([day.standing(), day.isSeen(rota.id), day.dialogs()]).toEqual([[bridge.id], false, 0]);
  day.talks(false);
  // Whoever answers presses the talk button now.
  await day.pass(2_000);
  // Two seconds of quiet are not enough and three are, so a short pause in a conversation opens
  // nothing under a finger that is about to answer.
  expect(day.dialogs()).toBe(0);
  await day.pass(1_000);
  expect([day.read, day.dialogs()]).toEqual([rota.id, 1]);
  // Speech that starts while a dialog is open does not close it.
  day.talks(true);
  await day.pass(1_000);
  expect([day.read, day.dialogs()]).toEqual([rota.id, 1]);

  // It has stepped aside, and would come back over the talk button.
  day.looks(false);
  await day.pass(1_000);
  day.looks(true);
  await day.pass(1_000);
  expect(day.dialogs()).toBe(0);
  day.talks(false);
  await day.pass(3_000);
  expect([day.read, day.dialogs()]).toEqual([rota.id, 1]);
});

it('sounds once for a notice: with its alert, or else as the dialog opens', async () => {
  const day = await start();
  const sounds: string[] = [];
  // Two players are watched in one list, which shows both which of them sounded and in what order.
  vi.spyOn(AudioPlayerHelper, 'playBroadcast').mockImplementation(() => void sounds.push('alert'));
  vi.spyOn(AudioPlayerHelper, 'playNotif').mockImplementation(() => void sounds.push('dialog'));
  const { id, alertComes } = day.sends();
  await alertComes();
  await day.pass(0);
  // The dialog opens after its alert has sounded, and adds no sound of its own.
  expect([day.read, sounds]).toEqual([id, ['alert']]);
  // No alert comes for this one. The list alone brings it, so the dialog has to sound.
  day.sends();
  day.asksForTheList();
  await day.pass(0);
  expect(sounds).toEqual(['alert', 'dialog']);
});

it('shows and reads out a notice that was planned when its time has come', async () => {
  const day = await start();
  // It starts after 600 seconds. At 590 nothing may show or be spoken, and 70 seconds later it
  // must have come up.
  const { id } = day.sends({ starts_at: inSeconds(600), speak_requested: true });
  day.asksForTheList();
  await day.pass(590_000);
  expect([day.read, day.spoken()]).toEqual([null, []]);
  // The count must not change by the end: the app knows the start from the list it has, and brings
  // the notice up without asking the server again.
  const before = day.asked();
  await day.pass(70_000);
  expect([day.read, day.spoken(), day.asked()]).toEqual([id, [`Channel notice. ${id}.`], before]);
});

it("has a notice that comes during a colleague's SOS read aloud once, on a locked phone too", async () => {
  const day = await start();
  day.needsHelp(true);
  const first = day.sends({ show_style: 'must_read', speak_requested: true });
  await first.alertComes();
  await day.pass(1_000);
  day.locks(true);
  const second = day.sends({ speak_requested: true });
  await second.alertComes();
  await day.pass(1_000);
  // The first must be read and stands even during the SOS. The second would need a dialog, which
  // waits, but being read aloud does not wait for it.
  expect([day.standing(), day.read]).toEqual([[first.id], null]);
  day.locks(false);
  day.needsHelp(false);
  await day.pass(1_000);
  expect(day.read).toBe(second.id);
  // Showing the second once the SOS is over must not have it read a second time.
  expect(day.spoken()).toEqual([`Channel notice. ${first.id}.`, `Channel notice. ${second.id}.`]);
});

it('asks again when the server was busy', async () => {
  const day = await start();
  day.answers = false;
  const { id, alertComes } = day.sends();
  // The alert sends the app to fetch the list, and the server turns it away.
  await alertComes();
  await day.pass(1_000);
  day.answers = true;
  expect(day.read).toBeNull();
  // No new alert comes. Within eleven seconds the app has asked again by itself.
  await day.pass(11_000);
  expect(day.read).toBe(id);
});

it('leaves a server alone that gives no answer, while nobody looks and nothing is told', async () => {
  const day = await start();
  day.answers = false;
  day.asksForTheList();
  await day.pass(1_000);
  day.looks(false);
  const before = day.asked();
  for (let minute = 0; minute < 10; minute++) await day.pass(60_000);
  // Ten minutes pass with a server that keeps refusing. A steady retry would ask far more often
  // than the two times allowed here.
  expect(day.asked() - before).toBeLessThan(3);
});

it('tells no more of a notice that is over, by whichever way it was told and its end was heard', async () => {
  const day = await start();
  // A colleague's SOS keeps the dialog shut. Otherwise the page would come up and take the card
  // away before the end of the notice could.
  day.needsHelp(true);
  const { id, alertComes } = day.sends();
  await alertComes();
  expect(day.told().cards).toHaveLength(1);
  day.ends(id);
  expect(day.told().cards).toEqual([]);
  day.looks(false);
  await day.pass(1_000);
  expect(day.told().outside).toEqual([]);

  // Nobody tells of the end, and no list has ever held it.
  const another = day.sends();
  // The list fails, so the app knows this notice from its alert alone and has no entry whose end
  // it could notice.
  day.answers = false;
  await another.alertComes();
  await day.pass(1_000);
  expect(day.told().outside).toEqual([another.id]);
  // With the line gone the word of its end is lost. A later fetch that succeeds without the notice
  // has to be enough to withdraw it.
  day.hasALine = false;
  day.ends(another.id);
  day.answers = true;
  await day.pass(25_000);
  expect(day.told().outside).toEqual([]);

  // An earlier run of the app has left it there.
  await SystemNotices.instance.show(AppAlert.of({ kind: 'broadcast', title: 'Old', noticeId: '0' }));
  // The server lists no notice 0, so coming back and fetching has to clear what no run of this
  // test has told.
  day.looks(true);
  await day.pass(25_000);
  day.looks(false);
  expect(day.told().outside).toEqual([]);

  // Its end was put off.
  day.hasALine = true;
  // This notice was taken for over and withdrawn. Being listed again with a new alert makes it
  // news once more.
  await day.putsOffTheEndOf(another.id);
  await day.pass(25_000);
  expect(day.told().outside).toEqual([another.id]);
});

/**
 * Counts from the faked clock, so call it after start. Times in this one format sort as text in
 * the order of time.
 */
const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1_000).toISOString();

// Each seed drives one random walk through what can happen to notices, and at its end nothing that
// is running may be left unseen. The seed is in the title, so a failure names its walk.
it.each(seeds(40))('has everything seen that is news, on day %i', async (seed) => {
  const any = anyBy(seed);
  const day = await start();
  const late: (() => unknown)[] = [];
  const anyListed = () => any([...day.listed.keys()]);
  const steps: (() => unknown)[] = [
    () => day.sends().alertComes(),
    () => day.sends({ show_style: 'must_read' }).alertComes(),
    () => late.push(day.sends().alertComes),
    async () => {
      // Taking the list out with splice empties it, so an alert that was held back is delivered
      // once and a later step does not repeat it.
      for (const comes of late.splice(0)) await comes();
    },
    () => day.sends({ ends_at: inSeconds(any([0, 1, 5, 13, 29])) }).alertComes(),
    async () => {
      const id = anyListed();
      if (id) await day.putsOffTheEndOf(id);
    },
    () => day.ends(anyListed() ?? ''),
    () => day.ends(anyListed() ?? ''),
    () => day.looks(false),
    () => day.looks(true),
    () => day.presses(),
    () => day.turnsThePage(),
    () => day.cardsGo(),
    () => day.needsHelp(any([true, false])),
    () => day.locks(any([true, false])),
    () => {
      // True stands twice among the three, so the server answers more often than it refuses. The
      // line is weighted the same way.
      day.answers = any([true, true, false]);
    },
    () => {
      day.hasALine = any([true, true, false]);
    },
  ];
  // The pauses run from none, where steps fall on top of one another, to twelve seconds, which
  // leaves time for another try at the server.
  for (let step = 0; step < 25; step++) {
    await any(steps)();
    await day.pass(any([0, 50, 700, 12_000]));
  }

  // Clears every hindrance that the steps can set. Half a minute out of sight and half a minute in
  // sight then give the app time to catch up with whatever it missed.
  Object.assign(day, { answers: true, hasALine: true });
  day.needsHelp(false);
  day.locks(false);
  day.looks(false);
  await day.pass(30_000);
  day.looks(true);
  await day.pass(30_000);
  // Read only after both waits, because a notice may have run out during them and then need not
  // have been seen.
  const now = inSeconds(0);
  // A notice without an end gets '9', which sorts after a date that begins with '2', so it counts
  // as running.
  const running = [...day.listed.values()].filter(({ ends_at = '9' }) => ends_at > now);
  const listed = running.map(({ title }) => title);
  expect(listed.filter((id) => !day.isSeen(id))).toEqual([]);
  const { cards, outside } = day.told();
  // The other half of the promise: no page, card or outside notice may still tell of something
  // that is over. The filter also drops the null that read gives when no page is up.
  expect([day.read, ...cards, ...outside].filter((title) => title && !listed.includes(title))).toEqual([]);
});
