/*
 * Plays random lives on the channels and checks where each one ends. One scenario mixes her own
 * acts with those of others while an onlooker keeps a separate account of where she belongs; the
 * other lets only others act after she has called for help. Both draw from a seed, let mocked time
 * pass after each act, then settle the circumstances and compare. A right ending gives an empty
 * string, a wrong one the whole story, so a failure shows the steps that led to it.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { timeInTest } from '../../channel/session/timeInTest.fixture.ts';
import { type Any, anyBy, whatGoesWrong } from '../../lives/anyBy.fixture.ts';
import { cardsGoInTheirTime } from '../../ui/toasts/cardsInTime.fixture.ts';
import {
  type AfterACall,
  afterACall,
  idOf,
  LifeOnTheChannels,
  type Name,
  names,
} from './LifeOnTheChannels.fixture.ts';

/**
 * With pauses of 10 ms to 40 s, the waiting after 25 acts adds up to between 0.25 and 1,000 mocked
 * seconds.
 */
const steps = 25;

timeInTest();
// Vitest runs the returned function after the test, so the subscription does not reach into the
// next life.
beforeEach(() => {
  const cards = cardsGoInTheirTime();
  return () => cards.unsubscribe();
});
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/**
 * Every act is handed a name, also one that has no use for it; a promise it returns is awaited
 * before time goes on.
 */
type Acts = Record<string, (name: Name) => unknown>;

/** What her manager, the service and the network may do. */
const actsOfOthers = (life: LifeOnTheChannels, any: Any): Acts => ({
  channelCloses: (name) => life.close(name),
  channelOpens: (name) => life.reopen(name),
  serviceRefuses: (name) => life.service.refusals.set(name, any(['forNow', 'forGood'])),
  serviceLetsIn: (name) => life.service.refusals.delete(name),
  serviceRefusesTheNextConnection: () =>
    Object.assign(life.service, { refusesTheNextConnection: 'policy_revision_stale' }),
  serviceFallsSilent: () => Object.assign(life.service, { isSilent: true }),
  serviceAnswers: () => Object.assign(life.service, { isSilent: false }),
  networkChanges: () => life.service.networkChanges({ to: any(['another', 'none']) }),
  networkIsBack: () => Object.assign(life.service, { hasANetwork: true }),
});

async function letHappen(acts: Acts, any: Any, note: (what: string) => void): Promise<void> {
  for (let step = 0; step < steps; step++) {
    // Act and name come from the same row of draws, so adding an act or changing the order of the
    // keys changes what a seed leads to.
    const [act, name] = [any(Object.keys(acts)), any(names)];
    await acts[act]?.(name);
    await pass(any([10, 100, 1_000, 2_000, 20_000, 40_000]));
    note(`${act} ${name}`);
  }
}

/** Where she belongs, as somebody would say who has watched her and read what she was told. */
class Onlooker {
  belongs: Name | null = null;
  /** For a call: she is offered it after that. */
  left: Name | null = null;
  /** She was on no channel, and is told if it comes to nothing. */
  isTrying = false;
  /** The app has set out with her: whatever goes wrong then, she has given up nothing. */
  private isLed = false;
  /** Two onlookers would not agree. */
  isUnsure = false;

  /**
   * Follows the session that the life has at this moment, so it has to be called again after a new
   * page. The order of the checks counts: a new connection first settles who leads, and only then
   * is it judged whether the try was in vain.
   */
  watch({ session }: LifeOnTheChannels): void {
    session.state.subscribe((state) => {
      // Arriving anywhere ends the try and the doubt, but leaves `belongs` alone: moved from
      // Harbour to Gate, she still belongs on Harbour.
      if (state.kind === 'SocketJoinedRoom' && state.joined) {
        Object.assign(this, { isTrying: false, isUnsure: false, left: null });
      }
      if (state.kind === 'SocketConnecting') this.isLed = !state.isTheirWish;
      if (this.isLed) this.isTrying = false;
      // Say she was on none and chose Lake: an error then sets `belongs` to null. Had the app set
      // out with her, the same error would change nothing.
      const isInVain =
        (state.kind === 'SocketError' && !this.isLed) || (state.kind === 'LeaveState' && this.isTrying);
      if (isInVain) Object.assign(this, { belongs: null, left: null, isTrying: false });
    });
  }

  isContentWith(where: string): boolean {
    return this.isUnsure || where === (this.belongs ?? 'notOnAChannel');
  }
}

/** What has happened to her, and whether she is where she belongs in the end. */
async function live(seed: number): Promise<string> {
  const any = anyBy(seed);
  const life = await LifeOnTheChannels.begin();
  const onlooker = new Onlooker();
  onlooker.watch(life);
  let mayJoin = true;
  const everRefused = new Set<Name>();
  // Goes through `life.session` on each call instead of holding on to one session, since a page
  // load comes in between.
  const isOff = () => life.session.channelLink.value === 'notOnAChannel';
  const isInACall = () => !ActiveCallGuard.instance.canStartCall;
  const hangUp = async (then: AfterACall) => {
    await life.hangUp(then);
    // Looked at after the hang-up: had she joined meanwhile, `left` would be null by now and her
    // place would stand.
    if (then === 'stays off' && onlooker.left) Object.assign(onlooker, { belongs: null, left: null });
  };

  const others = actsOfOthers(life, any);
  const acts: Acts = {
    async goesTo(name) {
      const { selected, link } = life.tuning.state.value;
      const isSwitch = link !== 'notOnAChannel';
      if (isInACall() || !life.isOpen(name) || (isSwitch && (selected === name || !mayJoin))) return;
      // Noted before she sets out, because the states that the onlooker judges can arrive during
      // `goTo`. Without the right to join, the try is made all the same but changes nothing about
      // where she belongs.
      if (mayJoin) Object.assign(onlooker, { belongs: name, isTrying: isOff() });
      await life.goTo(name);
    },
    turnsTheDial(name) {
      const { selected, link } = life.tuning.state.value;
      if (link !== 'notOnAChannel' || isInACall() || selected === name || !life.isOpen(name)) return;
      Object.assign(onlooker, { belongs: null, left: null });
      void life.tuning.pick(idOf(name));
    },
    leaves() {
      if (isOff()) return;
      Object.assign(onlooker, { belongs: null, left: null });
      any([() => life.tuning.disconnect(), () => life.session.leave()])();
    },
    async takesACall() {
      if (isInACall()) return;
      // Has to come before the call is taken, while the link still tells whether she was on a
      // channel.
      if (!isOff()) onlooker.left = onlooker.belongs;
      onlooker.isTrying = false;
      await life.takeACall();
    },
    async hangsUp() {
      if (isInACall()) await hangUp(any(afterACall));
    },
    callsForHelp() {
      if (isOff() || isInACall()) return;
      // A call for help during a first try may lead her elsewhere, so no place is held to be wrong
      // until she next arrives somewhere.
      onlooker.isUnsure ||= onlooker.isTrying;
      life.callForHelp();
    },
    endsTheSos: () => life.service.sos('end'),
    async loadsThePageAnew() {
      Object.assign(onlooker, { isTrying: false, left: null });
      await life.loadThePageAnew({ isKept: any([true, false]) });
      onlooker.watch(life);
      // Whatever refused her at any time refuses her for good after a page load, even if it had
      // let her in again since.
      for (const name of everRefused) life.service.refusals.set(name, 'forGood');
    },
    ...others,
    // Stands after the spread and so replaces the act of the same name, which it still calls once
    // the name is noted.
    serviceRefuses(name) {
      everRefused.add(name);
      return others.serviceRefuses?.(name);
    },
    async rightChanges() {
      mayJoin = !mayJoin;
      onlooker.isTrying = false;
      await life.allowJoining(mayJoin);
    },
  };

  const story: string[] = [`Life ${seed}`];
  const note = (what: string) =>
    story.push(`${what}: ${life.where}, belongs ${onlooker.belongs}${isInACall() ? ', in a call' : ''}`);
  await acts.goesTo?.('Harbour');
  await letHappen(acts, any, note);

  // All is well again.
  life.service.sos('end');
  life.service.refusals.clear();
  Object.assign(life.service, { isSilent: false, hasANetwork: true });
  if (!mayJoin) await life.allowJoining(true);
  if (isInACall()) await hangUp('goes back');
  await pass(2_000);
  // A channel that had ever refused her is left out for the first 30 seconds and then listed
  // again, so that it comes back as newly opened. Six rounds give her three minutes to return.
  life.onlyOpen(names.filter((name) => !everRefused.has(name)));
  for (let halfMinutes = 0; halfMinutes < 6; halfMinutes++) {
    await pass(30_000);
    life.onlyOpen(names);
  }
  note('in the end');
  const isRight = onlooker.isContentWith(life.where);
  life.end();
  return isRight ? '' : story.join('\n  ');
}

/** She calls for help. Whatever happens, in the end one channel alone takes her. */
async function callForHelp(seed: number): Promise<string> {
  const any = anyBy(seed);
  const life = await LifeOnTheChannels.begin();
  const { service, session } = life;
  await life.goTo('Harbour');
  await pass(2_000);
  life.callForHelp();
  // Where her call ends.
  let canOnlyTalk = false;
  session.channelLink.subscribe(() => {
    canOnlyTalk ||= life.where === 'Gate';
  });
  const story: string[] = [`Call for help ${seed}`];
  const note = (what: string) => story.push(`${what}: ${life.where}, ${session.ownSos.value.kind}`);
  await letHappen(actsOfOthers(life, any), any, note);

  // Gate is left out of the draw for the same reason. All four refuse first and the drawn one is
  // freed after that, so that no earlier refusal of it remains.
  const one = any(['Harbour', 'Summit', 'Lake'] as const);
  for (const name of names) service.refusals.set(name, any(['forNow', 'forGood']));
  service.refusals.delete(one);
  Object.assign(service, { isSilent: false, hasANetwork: true });
  life.reopen(one);
  await pass(60_000);
  note(`only ${one} takes her`);
  const isRight = canOnlyTalk || session.ownSos.value.kind === 'live';
  life.end();
  return isRight ? '' : story.join('\n  ');
}

// The last number is the time limit for each scenario in real milliseconds: one hour.
it.each([
  ['anybody is where they belong once all is well again', live],
  ['whoever calls for help is heard by the only channel that takes them', callForHelp],
])('%s', async (_what, happens) => expect(await whatGoesWrong(300, happens)).toBe(''), 3_600_000);
