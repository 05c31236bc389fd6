/*
 * Plays single situations in which a channel closes or refuses her, or in which the network, a
 * phone call or a page load comes in between, and checks where she ends up and what becomes of her
 * SOS. Each test starts with her settled on Harbour, changes the service, the list or her own
 * doings, lets mocked seconds pass and then reads the outcome. A refusal is usually followed by a
 * change of network, because it takes a new connection to meet it. The second group ends her page
 * and begins another within the same life, with the stored values carried over or altered in
 * between.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { LastAnswers } from '../../account/requests/LastAnswers.ts';
import { pendingChannelJoin } from '../../calls/invites/pendingChannelJoin.ts';
import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { speakCuesWith } from '../../channel/sayOutLoud.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { cardsGoInTheirTime } from '../../ui/toasts/cardsInTime.fixture.ts';
import { PttSessionServiceController } from '../../voice/PttSessionServiceController.ts';
import { LifeOnTheChannels, type Name, names } from './LifeOnTheChannels.fixture.ts';

/**
 * Replaced before each test. The tables below are built before the first life begins, so their
 * rows reach it through functions and not by value.
 */
let ada: LifeOnTheChannels;
/**
 * Takes seconds, while `listTakes`, `checksTake` and `decidesWithin` are in milliseconds.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

// The clock is mocked before the life begins, so that timers started on the way in are under the
// tests' control. The check at the end makes a failed arrival show here and not as a puzzling
// result later.
beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
  ada = await LifeOnTheChannels.begin();
  await ada.goTo('Harbour');
  await pass(2);
  expect(ada.where).toBe('Harbour');
});
// The life ends while the clock is still mocked; timers it has to clear belong to that clock.
afterEach(() => {
  ada.end();
  speakCuesWith(null);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** She has lost her line, and the service doesn't let her back. */
async function isRefusedHarbour(): Promise<void> {
  // The refusal has to stand before the network changes, or the new connection would let her in
  // again.
  ada.service.refusals.set('Harbour', 'forGood');
  ada.service.networkChanges({ to: 'another' });
  await pass(10);
}

describe('somebody who has chosen Harbour', () => {
  it("reads its new name on the phone's notice, and the server hears it, as soon as it has one", () => {
    const notice = vi.spyOn(PttSessionServiceController.instance, 'updateStatus');
    ada.rename('Harbour', 'Port');
    // No time passes between the renaming and this check, so both have to follow at once. The
    // heartbeat is expected to carry the name, not an id.
    expect([notice.mock.lastCall?.[1], PresenceHeartbeat.instance.channelId]).toEqual(['Port', 'Port']);
  });

  it('goes on calling for help elsewhere when it refuses her, whatever is on the screen', async () => {
    ada.callForHelp();
    await isRefusedHarbour();
    // Gate comes before Summit when she is moved, but takes no SOS, so a call for help passes it
    // over.
    expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Summit', 'live']);
  });

  it('goes on calling for help there when an invitation or another page leads her elsewhere', async () => {
    ada.callForHelp();
    // This id is Lake's. Without the SOS the same invitation would lead her there, as the next
    // test shows.
    pendingChannelJoin.next({ id: 'c4' });
    await pass(5);
    expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Harbour', 'live']);
    expect(ada.told).toEqual(['Your SOS is on. End it before you join another channel.']);
  });

  it.each([true, false])(
    'comes to Lake when her page ends as she accepts an invitation there (kept by the phone: %s)',
    async (isKept) => {
      await ada.loadThePageAnew({ isKept, listTakes: 100 });
      ada.checksTake = 3_000;
      // The invitation arrives right after the page load, ahead of the slow checks; 10 seconds
      // leave room for the list and the 3-second checks together.
      pendingChannelJoin.next({ id: 'c4' });
      await pass(10);
      expect([ada.where, ada.tuning.state.value.selected]).toEqual(['Lake', 'Lake']);
    },
  );

  it('is heard on the next channel also where that refuses her first connection', async () => {
    ada.callForHelp();
    ada.service.refusesTheNextConnection = 'policy_revision_stale';
    await isRefusedHarbour();
    // Ending on Summit and not on Lake shows that one refused connection does not make her give a
    // channel up.
    expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Summit', 'live']);
  });

  it.each([
    ['all refuse her', 'forGood', names, names],
    ['all refuse her for now', 'forNow', names, names],
    ['her list is empty', 'forGood', [], ['Lake']],
  ] as const)('is heard again by the first channel that takes her when %s for a minute', async (...row) => {
    const [, refusal, listed, then] = row;
    ada.callForHelp();
    for (const name of names) ada.service.refusals.set(name, refusal);
    ada.onlyOpen(listed);
    ada.service.networkChanges({ to: 'another' });
    await pass(60);
    // After a minute without a channel the call is unconfirmed but not stopped, which is what
    // allows it to go live again without her doing anything.
    expect(ada.session.ownSos.value.kind).toBe('unconfirmed');
    // Only Lake is freed, so the result cannot come from a return to Harbour. In the last row Lake
    // is also the only channel listed by then.
    ada.service.refusals.delete('Lake');
    ada.onlyOpen(then);
    await pass(20);
    expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Lake', 'live']);
  });

  it.each<[string, readonly Name[], string, string[]]>([
    ['of none that refuses her', [], 'reconnecting', []],
    ['of the one that takes her', ['Lake'], 'Lake', ['Harbour is closed to you now. You join Lake instead.']],
    [
      'of one that takes no SOS where no other does, since she can talk there',
      ['Gate'],
      'Gate',
      ['Harbour is closed to you now. You join Gate instead.'],
    ],
  ])('hears, while she calls for help, %s', async (_what, takeHer, where, hears) => {
    const heard: string[] = [];
    speakCuesWith(async (words) => heard.push(words));
    // With the page hidden, the news has to reach her by voice, so the spoken words are collected
    // instead of the cards.
    appLifecycle.next('hidden');
    ada.callForHelp();
    // Harbour is in none of the rows, so it refuses her each time. In the first row she keeps
    // trying for a minute and hears nothing about it.
    for (const name of names) if (!takeHer.includes(name)) ada.service.refusals.set(name, 'forGood');
    ada.service.networkChanges({ to: 'another' });
    await pass(60);
    expect([ada.where, heard]).toEqual([where, hears]);
  });

  it.each([5, 15])(
    'is heard there after a countdown of %i s in which her only channel was closed to her',
    async (countdown) => {
      ada.onlyOpen(['Harbour']);
      ada.service.sos('press');
      ada.service.refusals.set('Harbour', 'forGood');
      ada.service.networkChanges({ to: 'another' });
      await pass(countdown);
      // The press alone sends nothing: even after 15 seconds it is still counting, and only
      // `callForHelp` turns it into a call.
      expect(ada.session.ownSos.value.kind).toBe('counting');
      ada.callForHelp();
      // The refusal lasts 20 seconds beyond the countdown, so the call begins with nowhere to go
      // and has to wait for Harbour.
      await pass(20);
      ada.service.refusals.clear();
      await pass(20);
      expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Harbour', 'live']);
    },
  );

  it('is heard again by her channel, however often something happens meanwhile', async () => {
    ada.callForHelp();
    for (const name of names) ada.service.refusals.set(name, 'forGood');
    ada.service.networkChanges({ to: 'another' });
    await pass(15);
    ada.service.refusals.clear();
    // A list arrives every second. If each one put off the next try, there would be none within
    // these 15 seconds.
    for (let seconds = 0; seconds < 15; seconds++) {
      ada.theListComes();
      await pass(1);
    }
    expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Harbour', 'live']);
  });

  it('is not interrupted on a channel that takes her call for help, though her list is empty', async () => {
    ada.callForHelp();
    ada.onlyOpen([]);
    ada.service.networkChanges({ to: 'none' });
    await pass(15);
    ada.service.hasANetwork = true;
    await pass(10);
    // Both subscriptions report their present value at once and write into the same array. Exactly
    // two entries therefore mean that neither the SOS nor the link has changed in 30 seconds.
    const states: string[] = [];
    ada.session.ownSos.subscribe(({ kind }) => states.push(kind));
    ada.session.channelLink.subscribe((link) => states.push(link));
    await pass(30);
    expect(states).toEqual(['live', 'onTheChannel']);
  });

  it('stays where she was moved when Harbour is back, but refuses her', async () => {
    ada.close('Harbour');
    await pass(3);
    expect(ada.where).toBe('Gate');
    ada.service.refusals.set('Harbour', 'forGood');
    // Harbour is listed again but refuses her, and the try must not cost her the place on Gate.
    ada.reopen('Harbour');
    await pass(10);
    expect(ada.where).toBe('Gate');
    ada.service.refusals.clear();
    // Leaving the list and coming back makes Harbour count as newly opened, so it is tried again
    // in spite of the earlier refusal.
    ada.close('Harbour');
    ada.reopen('Harbour');
    await pass(90);
    expect(ada.where).toBe('Harbour');
  });

  it('comes back there also after a call that took her from the channel to which she was moved', async () => {
    ada.close('Harbour');
    await pass(3);
    await ada.takeACall();
    await ada.hangUp('goes back');
    await pass(3);
    // The offer after the call leads to Gate, where she was, but does not make Gate her choice:
    // Harbour still draws her back once it opens.
    expect(ada.where).toBe('Gate');
    ada.reopen('Harbour');
    await pass(90);
    expect(ada.where).toBe('Harbour');
  });

  it.each([
    ['goes back', true],
    ['goes back', false],
    ['has the phone in her pocket', true],
    ['does nothing', true],
  ] as const)(
    'comes to the channel that she is offered after a call, and no other, when she %s (may join at once: %s)',
    async (then, mayJoin) => {
      const cards = cardsGoInTheirTime();
      onTestFinished(() => cards.unsubscribe());
      ada.close('Harbour');
      await pass(3);
      ada.close('Gate');
      await pass(3);
      expect(ada.where).toBe('Summit');
      // Gate is open again and comes before Summit, so ending on Summit shows that the offer
      // decides and not the order of the list.
      ada.reopen('Gate');
      await ada.takeACall();
      // Where she may not join at once, the right comes back one second after the hang-up, and the
      // offered channel has to be remembered until then.
      await ada.allowJoining(mayJoin);
      const offered = vi.spyOn(AppNotifications.instance, 'show');
      await ada.hangUp(then);
      expect(offered.mock.calls.map(([words]) => words)).toContain('Go back to Summit?');
      await pass(1);
      await ada.allowJoining(true);
      await pass(20);
      expect(ada.where).toBe('Summit');
      // Being offered Summit has not replaced her choice either; two moves and a call later she
      // still returns to Harbour.
      ada.reopen('Harbour');
      await pass(90);
      expect(ada.where).toBe('Harbour');
    },
  );

  it.each([
    ['goes back', ['Harbour']],
    ['goes back', names],
    ['does nothing', ['Harbour']],
  ] as const)(
    'is asked onto it again by the offer after a call, where it had refused her once, when she %s (open by then: %j)',
    async (then, open) => {
      const cards = cardsGoInTheirTime();
      onTestFinished(() => cards.unsubscribe());
      ada.onlyOpen(['Harbour']);
      await ada.takeACall();
      // The refusal begins during the call, so the return after the hang-up meets it and she is on
      // no channel 7 seconds later.
      ada.service.refusals.set('Harbour', 'forGood');
      await ada.hangUp('has the phone in her pocket');
      await pass(7);
      expect(ada.where).toBe('notOnAChannel');
      ada.service.refusals.clear();
      // With all four open, Gate would be free to take her, yet she has to come to Harbour, where
      // the offer leads.
      ada.onlyOpen(open);
      // Here she presses the offer that is still showing from the hang-up. In the other case only
      // time passes, and the app has to try again by itself.
      if (then === 'goes back') {
        const { showing } = AppNotifications.instance;
        showing.value.find(({ message }) => message === 'Go back to Harbour?')?.action?.run();
      }
      await pass(20);
      expect(ada.where).toBe('Harbour');
    },
  );

  it('comes back to Gate after a call, where both had refused her and Harbour still does', async () => {
    const cards = cardsGoInTheirTime();
    onTestFinished(() => cards.unsubscribe());
    ada.close('Harbour');
    await pass(3);
    ada.service.refusals.set('Harbour', 'forGood');
    // Harbour is back in the list but refuses her, so she stays on Gate and the call takes her
    // from there.
    ada.onlyOpen(['Harbour', 'Gate']);
    await pass(10);
    await ada.takeACall();
    ada.service.refusals.set('Gate', 'forGood');
    await ada.hangUp('has the phone in her pocket');
    await pass(7);
    expect(ada.where).toBe('notOnAChannel');
    // Only Gate gives way. She has to get there although the channel of her choice goes on
    // refusing her.
    ada.service.refusals.delete('Gate');
    await pass(20);
    expect(ada.where).toBe('Gate');
  });

  it('is not left on none after a call that came before a new page had brought her back to it, where it refuses her', async () => {
    // Checks of 3 seconds make sure that the call comes before the new page has brought her back.
    ada.checksTake = 3_000;
    await ada.loadThePageAnew();
    await ada.takeACall();
    ada.service.refusals.set('Harbour', 'forGood');
    await ada.hangUp('goes back');
    await pass(20);
    expect(ada.where).toBe('Gate');
  });

  it('finds her dial on it after a call during which it was closed for a moment', async () => {
    await ada.takeACall();
    ada.close('Harbour');
    ada.reopen('Harbour');
    await ada.hangUp('stays off');
    // Connects without choosing. Had the short closing moved her dial to another channel, she
    // would arrive there instead.
    void ada.tuning.connect();
    await pass(3);
    expect(ada.where).toBe('Harbour');
  });

  it('is led on when the channel that she chooses after a call closes on her way there', async () => {
    await ada.takeACall();
    await ada.hangUp('stays off');
    await ada.goTo('Lake');
    // Lake refuses and closes before any time has passed, so she has not arrived there when it
    // goes.
    ada.service.refusals.set('Lake', 'forGood');
    ada.close('Lake');
    await pass(10);
    expect(ada.where).toBe('Harbour');
  });

  it('is not asked to end her call when the list drops it, or with her right to join channels', async () => {
    await isRefusedHarbour();
    // A refusal alone takes her off and does not lead her to Gate, although that is open. It is
    // the closing that leads her on, which is why she reaches Gate at the end, after the call.
    expect(ada.where).toBe('notOnAChannel');
    await ada.takeACall();
    await ada.allowJoining(false);
    ada.close('Harbour');
    await ada.allowJoining(true);
    await pass(5);
    // Closing and regained right each give the app a reason to lead her on. During a call it must
    // neither do so nor ask her to hang up for it.
    expect([ada.where, ada.asked]).toEqual(['notOnAChannel', []]);
    await ada.hangUp('stays off');
    await pass(5);
    expect(ada.where).toBe('Gate');
  });

  it('comes back although she has pressed "Connect" where there was nothing to join', async () => {
    ada.onlyOpen([]);
    await pass(1);
    // The press fails for want of a channel. It must not count as a new choice or as leaving, or
    // the list that comes next would not bring her back.
    await ada.tuning.connect();
    expect(ada.told).toContain('Choose a channel first.');
    ada.onlyOpen(['Harbour']);
    await pass(3);
    expect(ada.where).toBe('Harbour');
  });

  it('reads nothing of channels on which she has never been', async () => {
    await ada.goTo('Lake');
    ada.close('Lake');
    await pass(3);
    // The whole list of messages is compared, so a second card about a further channel would fail
    // the test.
    expect([ada.where, ada.told]).toEqual([
      'Harbour',
      ['Lake is closed to you now. You join Harbour instead.'],
    ]);
  });

  it('gets onto another one although the network changes on the way', async () => {
    ada.session.leave();
    void ada.goTo('Lake');
    // After 0.3 seconds she is still on her way. The empty list of messages shows that the
    // interrupted try is not reported to her as a failure.
    await pass(0.3);
    ada.service.networkChanges({ to: 'another' });
    await pass(5);
    expect([ada.where, ada.told]).toEqual(['Lake', []]);
  });
});

describe('a page that begins anew', () => {
  // In the last row Gate is where the old page ended, and Harbour is open again: the new page goes
  // by her choice and not by her last place.
  it.each<[string, () => unknown]>([
    ['on Harbour', () => {}],
    ['on the way there', () => ada.goTo('Gate').then(() => ada.goTo('Harbour'))],
    ['in a call', () => ada.takeACall()],
    [
      'where she had been moved',
      async () => {
        ada.close('Harbour');
        await pass(3);
        ada.reopen('Harbour');
      },
    ],
  ])('brings her back to Harbour when she was %s', async (_where, happens) => {
    await happens();
    await ada.loadThePageAnew();
    await pass(3);
    expect(ada.where).toBe('Harbour');
  });

  it.each<[string, () => unknown]>([
    ['on Harbour', () => ada.callForHelp()],
    [
      'on the way there',
      async () => {
        await ada.goTo('Gate');
        await ada.goTo('Harbour');
        ada.callForHelp();
      },
    ],
  ])(
    'lets her call for help go on when she was %s, if it is kept for her, and else asks',
    async (_where, happens) => {
      await happens();
      // The list takes 5 seconds, so for that long the call has no channel to go to and has to be
      // held back rather than given up.
      await ada.loadThePageAnew({ isKept: true, listTakes: 5_000 });
      const states: string[] = [];
      ada.session.ownSos.subscribe(({ kind }) => states.push(kind));
      await pass(15);
      expect([ada.where, states.at(-1)]).toEqual(['Harbour', 'live']);
      // The last state alone would not show a call that was stopped for a moment and then started
      // again.
      expect(states).not.toContain('stopped');

      // Goes on from the state that the first load has left. This time nothing is kept, so the SOS
      // stays stopped until she decides.
      await ada.loadThePageAnew({ listTakes: 5_000 });
      await pass(15);
      expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Harbour', 'stopped']);
    },
  );

  // `meanwhile` alters the store between the two pages. `room_name` decides: alone it is believed,
  // with another value (c4 is Lake) it overrules the noted choice, and without it she counts as
  // disconnected.
  it.each<[string, (store: SharedPrefsStorageService) => unknown, string]>([
    [
      'that kept no choice',
      (store) => store.removeKeys(['chosen_channel::ada', 'room_name_noted']),
      'Harbour',
    ],
    ['where she went on to Lake', (store) => store.setStringValue('room_name', 'c4'), 'Lake'],
    ['where she disconnected', (store) => store.removeKey('room_name'), 'notOnAChannel'],
  ])('finds her where she is after an earlier version %s', async (_what, meanwhile, where) => {
    await ada.loadThePageAnew({ meanwhile });
    await pass(3);
    expect(ada.where).toBe(where);
    // A second load without any change shows that what the first one concluded was also stored.
    await ada.loadThePageAnew();
    await pass(3);
    expect(ada.where).toBe(where);
  });

  it.each<[string, () => unknown, string]>([
    ['brings her back whom the server had signed out', () => {}, 'Harbour'],
    ['brings nobody back who has signed out', () => ada.tuning.makeWay(), 'notOnAChannel'],
  ])('%s, once she is in again', async (_what, first, where) => {
    await first();
    await ada.loadThePageAnew({
      async meanwhile(store) {
        // The sign-in is cleared first and the name set afterwards, which puts her in again; the
        // other way round, the clearing could take the new name with it.
        await BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
        await store.setStringValue('display_name', 'Ada');
      },
    });
    await pass(3);
    expect(ada.where).toBe(where);
  });

  it('believes no choice from before a call that ended in an earlier version, where she was on a channel and left it', async () => {
    await ada.takeACall();
    await ada.loadThePageAnew({ meanwhile: (store) => store.removeKey('room_name') });
    // In a call that simply goes on, a new page brings her back to Harbour. Here `room_name` has
    // gone in between, and that outweighs the choice stored before the call.
    await pass(60);
    expect(ada.where).toBe('notOnAChannel');
  });

  it('leads her on from the channel that stands in for Harbour when that closes, too', async () => {
    ada.close('Harbour');
    await pass(3);
    await ada.loadThePageAnew({ isKept: true });
    await pass(3);
    expect(ada.where).toBe('Gate');
    ada.close('Gate');
    await pass(3);
    expect(ada.where).toBe('Summit');
  });

  it('leaves no service on the phone that would catch her talk keys, where the channel on her way is closed by now', async () => {
    const phone = PttSessionServiceController.instance;
    const stop = vi.spyOn(phone, 'stopSession').mockImplementation(async () => phone.runs.next(false));
    void ada.goTo('Lake');
    await pass(0.5);
    const meanwhile = () => {
      // The service on the phone has outlived the old page, and Lake is gone from the list by the
      // time the new page reads it.
      phone.runs.next(true);
      ada.onlyOpen(['Harbour']);
    };
    await ada.loadThePageAnew({ isKept: true, meanwhile, listTakes: 5_000 });
    stop.mockClear();
    await pass(4);
    // At 4 seconds the list, which takes 5, has not come, and the service must still run in case
    // she goes on to Lake. At 8 seconds it is known that she cannot, and it has to be stopped.
    expect([phone.runs.value, stop.mock.calls.length]).toEqual([true, 0]);
    await pass(4);
    expect([ada.where, phone.runs.value]).toEqual(['notOnAChannel', false]);
  });

  it('lets her call for help again before the app has set out with her', async () => {
    ada.callForHelp();
    ada.service.sos('noChannelComes');
    ada.checksTake = 1_000;
    const stopped = ada.session.ownSos.value;
    await ada.loadThePageAnew();
    // The new page has a session of its own, so the stopped call is handed to it by hand.
    ada.session.ownSos.next(stopped);
    // Half a second is less than the 1-second checks, so she presses before the app has started
    // out with her.
    await pass(0.5);
    ada.session.userSosStart({ join: async () => ada.tuning.connect() });
    await pass(5);
    expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Harbour', 'live']);
  });

  // The numbers are seconds since the load. The list comes after 5 and the checks take 2 more, so
  // a press at 1 falls into the first wait and a press at 6 into the second.
  it.each([
    ['at once', 0, 1],
    ['while her channels are still on their way', 1, 7],
    ['while it is being checked whether she may talk', 6, 10],
  ])('takes her along when she calls for help %s', async (_when, pressed, countedDown) => {
    ada.checksTake = 2_000;
    await ada.loadThePageAnew({ listTakes: 5_000 });
    await pass(pressed);
    expect(ada.session.mayComeOntoAChannel).toBe(true);
    ada.service.sos('press');
    // Waits for the rest of the countdown: pressed at 6 and counted to 10 leaves 4 seconds.
    await pass(countedDown - pressed);
    expect(ada.session.ownSos.value.kind).toBe('counting');
    ada.callForHelp();
    await pass(15);
    expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Harbour', 'live']);
  });

  it('leads her nowhere once she has left, though her channels are not known yet', async () => {
    await ada.loadThePageAnew({ listTakes: 60_000 });
    await pass(1);
    // While the list is on its way she still counts as somebody who may arrive. Leaving has to end
    // that at once, without waiting for the 60 seconds to pass.
    expect(ada.session.mayComeOntoAChannel).toBe(true);
    ada.session.leave();
    await pass(1);
    expect(ada.session.mayComeOntoAChannel).toBe(false);
  });

  it('brings her back though Harbour was closed for a moment while the app set out with her', async () => {
    ada.checksTake = 2_000;
    await ada.loadThePageAnew();
    await pass(1);
    // Closes after 1 of the 2 seconds that the checks take, so the try to bring her back finds no
    // Harbour.
    ada.close('Harbour');
    await pass(5);
    // She is not led to Gate, although it is open. Her choice is kept, and the reopening is enough
    // to bring her back.
    expect(ada.where).toBe('notOnAChannel');
    ada.reopen('Harbour');
    await pass(70);
    expect(ada.where).toBe('Harbour');
  });

  it('takes her along elsewhere when Harbour closes before she calls for help on the way there', async () => {
    ada.checksTake = 2_000;
    await ada.loadThePageAnew();
    await pass(1);
    ada.close('Harbour');
    ada.service.sos('press');
    await pass(5);
    expect(ada.session.ownSos.value.kind).toBe('counting');
    ada.callForHelp();
    await pass(15);
    // Without an SOS this closing leaves her on no channel, as in the test before. The call for
    // help is what allows another one, and Gate is passed over again.
    expect([ada.where, ada.session.ownSos.value.kind]).toEqual(['Summit', 'live']);
  });

  it('brings her there or nowhere', async () => {
    ada.onlyOpen(names.filter((name) => name !== 'Harbour'));
    // Cards from before the load would otherwise be counted among those that the new page shows.
    AppNotifications.instance.clear();
    await ada.loadThePageAnew();
    await pass(60);
    expect([ada.where, ada.told]).toEqual(['notOnAChannel', ['Your manager has taken you off the channel.']]);
    AppNotifications.instance.clear();
    // The same list once more must not repeat the message that she has already had.
    ada.theListComes();
    expect(ada.told).toEqual([]);
    ada.service.refusals.set('Harbour', 'forGood');
    // Harbour opens but refuses her, and the other three stay open all the while; still she is
    // taken to none of them.
    ada.reopen('Harbour');
    await pass(60);
    expect(ada.where).toBe('notOnAChannel');
  });

  it.each<[string, () => unknown, { whose?: string }]>([
    ['whoever has left', () => ada.session.leave(), {}],
    ['whoever takes the device next', () => {}, { whose: 'ben' }],
  ])('brings %s onto no channel', async (_who, happens, whose) => {
    happens();
    // The third value of the row is passed on as options: empty for the same person, another name
    // for whoever has the device next.
    await ada.loadThePageAnew(whose);
    await pass(60);
    expect(ada.where).toBe('notOnAChannel');
  });
});

it('brings nobody onto a channel later whose first try took long and was refused', async () => {
  const { service } = ada;
  ada.session.leave();
  // The service takes 15 seconds to decide. The timer below marks another answer as come after 9,
  // so the server counts as slow with this one request and not as silent.
  Object.assign(service, { decidesWithin: 15_000 });
  service.refusals.set('Harbour', 'forGood');
  // The server answers all else.
  setTimeout(() => Object.assign(LastAnswers.of(null), { cameAt: Date.now() }), 9_000);
  await ada.goTo('Harbour');
  await pass(13);
  // At 13 seconds the decision is still 2 seconds away, so the first try must still be running and
  // not have been given up for a second one.
  expect(ada.where).toBe('reconnecting');
  await pass(20);
  expect(ada.where).toBe('notOnAChannel');
  service.refusals.clear();
  // For somebody who had been on Harbour, closing and reopening would bring her back. A first try
  // that came to nothing leaves no such claim, even after 90 seconds.
  ada.close('Harbour');
  ada.reopen('Harbour');
  await pass(90);
  expect(ada.where).toBe('notOnAChannel');
});
