import { asapScheduler, filter, first, merge, observeOn, skip } from 'rxjs';
import CallIcon from '~icons/material-symbols/call';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { ago } from '../../host/ago.ts';
import { appCameBack, appLifecycle } from '../../host/appLifecycle.ts';
import { somebodyLooks } from '../../host/somebodyLooks.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { openPages } from '../../ui/pages/openPages.ts';
import { ringsAtMost } from '../../ui/sounds/ringsAtMost.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { CallFlow } from '../CallFlow.ts';
import { CustomerCallService } from '../CustomerCallService.ts';
import type { CallStage } from '../callSteps.ts';
import { TurnedDown } from '../interruptions/TurnedDown.ts';
import { turnOf, turnsOf } from '../interruptions/turnOf.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { CallState } from '../records/CallState.ts';
import { CallPage } from '../screen/CallPage.tsx';
import { type CallNoticePress, CallNotifications, isRingSwitchedOff } from './CallNotifications.ts';
import { type RingStopped, RingtoneController } from './RingtoneController.ts';
import {
  lastRingId,
  noteTheDecline,
  ringingRightNow,
  ringKey,
  ringsHere,
  wasDeclinedHere,
} from './writtenRing.ts';

const asksEvery = 3000;

const ongoing = OngoingCall.instance;
const notices = CallNotifications.instance;
const ringtone = RingtoneController.instance;
const toasts = AppNotifications.instance;
const cardKey = 'call-beside';

const whyItIsSilent: Partial<Record<CallStage, RingStopped>> = {
  answering: 'answered',
  declined: 'declined',
  putAside: 'somethingComesFirst',
};

/** A call that the server named as ringing for this person, and how they were told. */
interface Ring {
  readonly flow: CallFlow;
  lastHeardAt: number;
  notice?: 'none' | 'silent' | 'heard' | 'felt';
  /** Beside what comes first. Once put away, it stays away, and nothing rings until the call's page is there. */
  card?: 'shown' | 'putAway' | undefined;
}

/**
 * Asks whether somebody calls, and tells the person: by the call's page while the app is on screen, else by a
 * notification. What comes before a call is left in peace: the phone is silent, and only a card tells who calls.
 * Somebody who writes hears the ring, and has the card until they pause.
 */
export class IncomingCallWatch {
  static readonly of = perVisit((visit) => new IncomingCallWatch(visit));

  private readonly visit: AccountVisit;
  private readonly calls: CustomerCallService;
  private ring: Ring | null = null;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.calls = new CustomerCallService({ visit });
  }

  start(during: AccountVisit): void {
    if (during.isOver) return;
    during.add(appCameBack.subscribe(() => void this.look(during)));
    // The phone's unseen page may ring first, and a tap on a headset is then meant for the call.
    const ringsElsewhere = prefs().changedElsewhere.pipe(filter((key) => key === ringKey));
    during.add(ringsElsewhere.subscribe(() => this.joinTheRing()));
    // The page of an SOS may have covered the call's.
    const isBeside = openPages.pipe(
      observeOn(asapScheduler),
      filter(() => turnOf('call') !== 'now'),
    );
    during.add(merge(turnsOf('call'), isBeside).subscribe(() => this.announceAnew()));
    during.add(ongoing.noticeOpened.pipe(skip(1)).subscribe(() => CallPage.returnToTheCall()));
    during.add(notices.pressed.subscribe((press) => press && void this.takeUp(press)));
    during.add(() => this.stop());
    notices.listening = true;
    this.answerAnew();
    void notices.takeUpAnyPressThatDidNotLand();
    new SteadyPoll({ every: asksEvery, round: () => this.look(during), atStart: true }).startFor(during);
  }

  /** Whoever calls this person now. */
  get caller(): string | null {
    return this.ring && rings(this.ring) ? this.ring.flow.call.peerName : null;
  }

  /** For an app that opens on a ring: its page is there before the server has said a word. */
  showTheRingWrittenDown(): void {
    const call = ringingRightNow(prefs());
    const ring = call && this.takeOn(call);
    if (ring) this.showThePage(ring);
  }

  /**
   * The phone killed the page between "Answer" and its outcome. An SOS that goes on keeps them on their channel, and they
   * may have turned the call down since, or have a newer one.
   */
  private answerAnew(): void {
    const unfinished = Unfinished.of(this.visit);
    const latest = this.ring?.flow.call ?? ringingRightNow(prefs());
    for (const { kind, id, pressedAt, what } of unfinished.take('unfinished_answer')) {
      const isOvertaken = wasDeclinedHere(prefs(), id) || (latest !== null && latest.callId !== id);
      const isWanted = !isOvertaken && ago(pressedAt) < ringsAtMost && turnOf('call') === 'now';
      const call = isWanted ? CallState.fromJson(what) : null;
      const ring = call && this.takeOn(call);
      if (ring) {
        this.showThePage(ring);
        void ring.flow.answer();
      } else void unfinished.drop(kind, id);
    }
  }

  private joinTheRing(): void {
    const call = ringingRightNow(prefs());
    const ring = call && this.takeOn(call);
    if (ring) this.announce(ring);
  }

  async look(during: AccountVisit): Promise<void> {
    const { ring: before } = this;
    const { call, reachable } = await this.calls.incoming();
    // A newer answer than this one may have taken the ring down.
    if (during.isOver || (before && !this.ring)) return;
    if (call && ringsHere(prefs(), call)) {
      const ring = this.takeOn(call);
      // The page that was told "Decline" may be gone, and its no with it.
      if (ring && wasDeclinedHere(prefs(), call.callId)) void ring.flow.hangUp();
      else if (ring) this.announce(ring);
    } else if (reachable ? before === this.ring : this.hasOutlivedItsCall) await this.takeDown();
  }

  private get hasOutlivedItsCall(): boolean {
    return this.ring !== null && performance.now() - this.ring.lastHeardAt > ringsAtMost;
  }

  /** Begins it, in place of the one before. Null for a call that is dealt with, and while they are on another one. */
  private takeOn(call: CallState): Ring | null {
    // Nobody may have got to the one before.
    if (this.ring && this.ring.flow.callId !== call.callId) void this.takeDown();
    const { flow } = ongoing;
    const its = flow?.callId === call.callId ? flow : null;
    // The server places no call for somebody who is rung.
    if (flow && !its && flow.stage !== 'placing') return null;
    if (!this.ring || this.ring.flow.stage === 'putAside') {
      this.ring = { flow: its ?? CallFlow.begin(call, { incoming: true }), lastHeardAt: 0 };
      this.fallSilentWith(this.ring.flow);
    }
    this.ring.lastHeardAt = performance.now();
    return rings(this.ring) ? this.ring : null;
  }

  private announceAnew(): void {
    if (this.ring && rings(this.ring)) this.announce(this.ring);
  }

  /** Whatever becomes of it. Whoever is asked something before they answer hears that, and no ring. */
  private fallSilentWith({ callId, call, state, isAsked }: CallFlow): void {
    isAsked.pipe(skip(1)).subscribe(() => this.announceAnew());
    state
      .pipe(filter(({ stage }) => stage === 'declined'))
      .subscribe(() => void noteTheDecline(prefs(), callId));
    state.pipe(first(({ stage }) => stage !== 'ringing')).subscribe(({ stage }) => {
      if (stage === 'declined') TurnedDown.of(this.visit).note(call.peerId || call.peerName);
      ringtone.stopIfItIsFor(callId, whyItIsSilent[stage] ?? 'theCallIsOver');
      toasts.takeBack(cardKey);
      void notices.takeDownAnyRing();
    });
  }

  private announce(ring: Ring): void {
    const { callId, isAsked } = ring.flow;
    const asked = turnOf('call');
    const turn = asked === 'now' && this.isOneOfMany(ring) ? 'soon' : asked;
    const mayRing = turn === 'now' || (turn === 'soon' && ring.card !== 'putAway');
    if (isAsked.value) ringtone.stopIfItIsFor(callId, 'somebodyIsDealingWithIt');
    else if (mayRing) ringtone.ringFor(callId);
    else ringtone.stopIfItIsFor(callId, 'somethingComesFirst');

    this.showTheNotice(ring, mayRing && isRingSwitchedOff());
    if (appLifecycle.value !== 'resumed') return;
    if (turn === 'now' || CallPage.isInFront(ring.flow)) this.showThePage(ring);
    else this.showTheCard(ring);
  }

  private isOneOfMany({ flow }: Ring): boolean {
    return TurnedDown.of(this.visit).isAskingOnAndOn(flow.call.peerId || flow.call.peerName);
  }

  /**
   * One that vibrates brings the app up over the lock screen, and stays: the phone may be in a pocket. One that is heard
   * rings for a page that can't, also over that page.
   */
  private showTheNotice(ring: Ring, isFelt: boolean): void {
    const how = isFelt ? 'felt' : ringtone.ringsInVain ? 'heard' : 'silent';
    const isNeeded = { felt: !somebodyLooks(), heard: true, silent: appLifecycle.value !== 'resumed' }[how];
    const notice = isNeeded ? how : 'none';
    const isNew = ring.notice !== notice;
    ring.notice = notice;
    if (!isNeeded && (isNew || lastRingId(prefs()))) void notices.hideTheNotice();
    else if (isNeeded && isNew) void notices.showIncoming(ring.flow.call, prefs(), isFelt);
  }

  private showThePage(ring: Ring): void {
    ring.card = undefined;
    toasts.takeBack(cardKey);
    CallPage.open(ring.flow);
  }

  private showTheCard(ring: Ring): void {
    if (ring.card) return;
    ring.card = 'shown';
    const wasSeen = () => {
      ring.card = 'putAway';
      this.announceAnew();
    };
    toasts.show(t('call.beside', { name: ring.flow.call.peerName }), {
      icon: CallIcon,
      priority: this.isOneOfMany(ring) ? 'low' : 'high',
      dedupeKey: cardKey,
      duration: ringsAtMost,
      news: { isKnown: () => false, wasSeen },
      whenLocked: true,
      actionLabel: t('call.open'),
      onAction: () => rings(ring) && this.showThePage(ring),
    });
  }

  /** Also what an earlier run of the app has left standing. */
  private async takeDown(): Promise<void> {
    const { ring, calls } = this;
    const flow = ring?.flow;
    // It finds out by itself what has become of the call.
    if (flow?.stage === 'answering') return;
    this.letGo();
    if (!flow && !lastRingId(prefs())) return;
    if (flow?.isKnownToThem) return notices.takeDownAnyRing();
    await notices.takeDownRingAndSayIfNobodyGotToIt(prefs(), {
      ring: flow?.call,
      wasAnswered: flow?.mayBeOnIt,
      calls,
      isWanted: () => !this.visit.isOver,
    });
  }

  private letGo(): void {
    void this.ring?.flow.step('ringsNoMore');
    this.ring = null;
  }

  private async takeUp({ action, callId }: CallNoticePress): Promise<void> {
    notices.pressed.next(null);
    if (ongoing.callId === callId) return CallPage.returnToTheCall();
    // Before the ring is struck out: with no call's page open, an app that opens on a ring moves on to the frame,
    // which takes along a page that comes meanwhile.
    const known = this.known(callId);
    if (action !== 'open') {
      ringtone.stopIfItIsFor(callId, 'somebodyIsDealingWithIt');
      void notices.takeDownAnyRing();
    }
    if (action === 'decline') return this.decline(callId);

    // The window stays over the lock screen while the server is asked; after that, for as long as it rings.
    const handOver = LockSafeSurfaces.handOver();
    const call = known ?? (await this.calls.state(callId));
    queueMicrotask(handOver.done);
    if (this.visit.isOver) return;
    if (!call) return AppNotifications.instance.warning(t('call.notAnswered'), { whenLocked: true });
    if (!CallState.ringsForMe(call, prefs())) return;
    const ring = this.takeOn(call);
    if (!ring) return;
    this.showThePage(ring);
    if (action === 'answer') await ring.flow.answer();
  }

  private async decline(callId: string): Promise<void> {
    const call = this.known(callId);
    const ring = call && this.takeOn(call);
    await (ring ? ring.flow.hangUp() : this.calls.reject(callId));
  }

  private known(callId: string): CallState | undefined {
    return [this.ring?.flow.call, ringingRightNow(prefs()) ?? undefined].find(
      (call) => call?.callId === callId,
    );
  }

  private stop(): void {
    notices.listening = false;
    notices.pressed.next(null);
    if (this.ring) ringtone.stop('nobodyIsSignedIn');
    this.letGo();
  }
}

/** Nobody has answered or declined it here, as far as is known. */
const rings = ({ flow }: Ring) => flow.stage === 'ringing';
