import {
  BehaviorSubject,
  distinctUntilChanged,
  filter,
  from,
  map,
  merge,
  NEVER,
  type Observable,
  Subject,
  switchMap,
  take,
  takeUntil,
  timer,
} from 'rxjs';
import { ago } from '../../host/ago.ts';
import { somebodyLooks } from '../../host/somebodyLooks.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { Headsets } from '../../voice/Headsets.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { joinedChannelId } from '../joinedChannelId.ts';
import { PttFloorControlState, type PttFloorStatus, whyGivenUp } from '../PttFloorControlState.ts';
import type { SocketRepository } from '../SocketRepository.ts';
import { sayOutLoud } from '../sayOutLoud.ts';
import type { PttInputSource } from './SocketBloc.ts';
import { type WhyNotNow, whyNotNow } from './whyNotNow.ts';

/** A finger on the screen, a key, or a button of a headset. */
export type PressedOn = 'screen' | 'key' | 'headset';

/** A press that was let through and not yet released. */
interface Press {
  readonly source: PttInputSource;
  readonly on: PressedOn;
  /** Began with a tap: no finger comes up that would end it. */
  readonly isToggled: boolean;
  /** `over`: refused or lost, while the button may still be down. */
  readonly talk: 'asked' | 'granted' | 'over';
  readonly since: number;
  /** No other device was on the channel. */
  readonly isAlone: boolean;
}

/** How a press ends. */
export interface PressEnd {
  /** Whoever pressed has not ended it. */
  readonly byItself?: boolean;
  /** They have let go of what they pressed, and done nothing else by that. */
  readonly isLetGo?: boolean;
}

/** In less, nobody has said a word. */
const aWordTakes = 400;
/** By then, whoever knows that their talk has ended by itself presses for another one. */
const endsItWithin = 3_000;
/** Whoever talks at the screen reads it there, or has it read to them by then. */
const isReadWithin = 1_500;

/** These end this person's talk also where they tell of somebody else's floor. */
const endsAnyTalk: readonly PttFloorStatus[] = ['busy', 'denied', 'timeout', 'reconnecting'];

/**
 * Whether this person presses to talk, wherever they do it, and what became of it. Everything else asks here. A press
 * that was let through is always followed by a release, whatever the floor did in between: its grant may still be on
 * the way, and would open the microphone.
 */
export class TalkPresses {
  readonly floor = new BehaviorSubject(PttFloorControlState.idle);
  /** Somebody talks by a key or a headset: the talk button shows it. */
  readonly pressedElsewhere = new BehaviorSubject(false);
  /** Their last talk, however it has ended and whatever still holds its button; null during one. */
  readonly over = new BehaviorSubject<object | null>(null);

  /** In words, for whoever doesn't look: what has become of the last press that they have not ended. */
  howItEnded: TextKey = 'ptt.talkHasEnded';

  private readonly session: SocketRepository;
  private readonly store: SharedPrefsStorageService;
  private press: Press | null = null;
  /** Brought up to date last: while a talk ends because its headset has gone, that one is still listed. */
  private headsets: Headsets = new Map();
  /** Set when their last talk was ended by something else, with the time when they heard of that. */
  private endedByItself: { toldAt: number | null } | null = null;
  /** Cancels what is still to be said of the last talk. */
  private readonly lastIsForgotten = new Subject<void>();
  private lastCue = 0;

  constructor(session: SocketRepository, store: SharedPrefsStorageService) {
    this.session = session;
    this.store = store;
  }

  get isOn(): boolean {
    return this.press !== null && this.press.talk !== 'over';
  }

  /** For the screen: nothing that comes in the way ends a talk that is on. */
  whyNot(floor: PttFloorControlState): WhyNotNow | null {
    return PttFloorControlState.isTheirTalk(floor) ? null : whyNotNow(floor, this.session);
  }

  /** As long as they hold its button, they end their talk by letting go of it. */
  get isHeldOnAHeadset(): boolean {
    return this.press?.on === 'headset' && !this.press.isToggled;
  }

  /** Their talk has ended, and they may not know yet: a tap is now meant to end it, not to begin another. */
  get hasJustEndedByItself(): boolean {
    if (this.isOn || !this.endedByItself) return false;
    const { toldAt } = this.endedByItself;
    return toldAt === null || ago(toldAt) < endsItWithin;
  }

  /** The answer to such a tap. The next one begins a talk. */
  sayItHasEnded(): void {
    this.endedByItself = null;
    void this.playWhenTheHeadsetCanHear('release');
  }

  start(source: PttInputSource, on: PressedOn = source === 'ui' ? 'screen' : 'key', isToggled = false): void {
    // Their SOS has the microphone, and the end of a press would close it.
    if (this.session.sos.takesTheMicrophone) return;
    const { room, name, local_active } = this.facts();
    VoiceTrace.event('bloc.start_record_received', { source, room, name, local_active });
    if (!room || !name.trim() || local_active || whyNotNow(this.floor.value, this.session)) {
      VoiceTrace.event('bloc.start_record_refused', { source, room, name_empty: name === '', local_active });
      if (!local_active) this.refuse(source, room);
      return;
    }
    this.end();
    this.forgetTheLast();
    const isAlone = this.session.isAlone.value;
    this.become({ source, on, isToggled, talk: 'asked', since: performance.now(), isAlone });
    void this.playWhenTheHeadsetCanHear('press');
    VoiceTrace.event('bloc.push_called', { source, room, name });
    void this.session.push(room, name);
  }

  /**
   * Ends the press, if `source` may. True where somebody has let go before the floor was theirs, so that nobody has heard
   * them: the talk button tells a finger.
   */
  stop(source: PttInputSource, { byItself = false, isLetGo = !byItself }: PressEnd = {}): boolean {
    const { room, name, local_active } = this.facts();
    VoiceTrace.event('bloc.stop_record_received', { source, room, name, local_active });
    if (!this.press || !mayEnd(source, this.press)) {
      VoiceTrace.event('bloc.stop_record_refused', { source, room, local_active });
      return false;
    }
    const { on, talk, since, isAlone } = this.press;
    const isUnheard = isLetGo && talk === 'asked' && performance.now() - since > aWordTakes;
    // A colleague who has left by now has heard them.
    const isToNobody = isLetGo && talk === 'granted' && isAlone && this.session.isAlone.value;
    if (local_active) {
      this.howItEnded = isUnheard ? 'ptt.notHeard' : endOf(this.press, this.floor.value);
      this.talkEnded(this.press, byItself ? this.howItEnded : null);
      if (isUnheard && on !== 'screen') void this.say(this.howItEnded);
      // The screen says so during the talk.
      if (isToNobody && (on === 'headset' || !somebodyLooks())) {
        const somebodyComes = this.session.isAlone.pipe(filter((isAlone) => !isAlone));
        void this.say('ptt.nobodyElse', merge(this.lastIsForgotten, somebodyComes));
      }
    }
    this.become(null);
    VoiceTrace.event('bloc.release_called', { source, room, name });
    void this.session.release();
    return isUnheard;
  }

  toggle(source: PttInputSource): void {
    const { local_active } = this.facts();
    const becomes = local_active ? 'stop' : 'start';
    VoiceTrace.event('bloc.toggle_received', { source, local_active, becomes });
    if (local_active) this.stop(source);
    else this.start(source, 'headset', true);
  }

  /** Something else takes over, whether the finger is still down or not. */
  end({ byItself = true } = {}): void {
    if (this.press) this.stop('service', { byItself, isLetGo: false });
  }

  headsetsChanged(now: Headsets): void {
    // With it went the button that would end the talk, and the microphone may be the phone's own by now.
    if (this.press?.on === 'headset' && Headsets.oneHasGone(this.headsets, now)) this.end();
    this.headsets = now;
  }

  /** Another channel, or none. Whoever has chosen that has ended their talk with it. */
  startOver({ isTheirWish = false } = {}): void {
    this.end({ byItself: !isTheirWish });
    if (isTheirWish) this.forgetTheLast();
    this.floor.next(PttFloorControlState.idle);
  }

  floorChanged(floor: PttFloorControlState): void {
    const before = this.floor.value;
    this.floor.next(floor);

    const { press } = this;
    const { status, local } = floor;
    if (!press) return;
    const refusal = refusalOf(floor, before, press);
    // The screen shows the reason, and nothing is read aloud into a call for help.
    const why = press.on === 'screen' || isSosOnTheAir() ? null : refusal;
    // Before its own grant, a press may yet cut in on whoever speaks.
    const isTakenOver = status === 'granted' && press.talk !== 'asked';
    if (local && (status === 'requesting' || status === 'granted')) {
      this.become({ ...press, talk: status === 'granted' ? 'granted' : 'asked' });
    } else if (local || isTakenOver || endsAnyTalk.includes(status)) {
      const isUntold = !why && press.talk === 'asked' && (press.on !== 'screen' || status === 'timeout');
      if (press.talk !== 'over') this.howItEnded = refusal ?? endOf(press, floor);
      this.become({ ...press, talk: 'over' });
      if (press.talk === 'granted' || isUntold) this.talkEnded(press, this.howItEnded);
      else if (why) void sayOutLoud(why);
      if (press.isToggled) this.stop('service');
    }
  }

  /** Nothing is said of a channel to somebody who is on none. */
  private refuse(source: PttInputSource, room: string): void {
    VoiceTrace.event('floor.press_refused', { why: this.floor.value.status });
    this.howItEnded = whyNotYet(this.floor.value);
    // Where the obstacle is new, the button may show a press already: this ends it.
    if (source === 'ui') this.over.next({});
    else if (room && isSosOnTheAir()) void this.playWhenTheHeadsetCanHear('release');
    else if (room) void sayOutLoud(this.howItEnded);
  }

  private forgetTheLast(): void {
    this.endedByItself = null;
    this.lastIsForgotten.next();
  }

  /** `why` is given where they have not ended it themselves: they are told. */
  private talkEnded({ on }: Press, why: TextKey | null): void {
    void this.playWhenTheHeadsetCanHear('release');
    // During a colleague's SOS nothing is said: of a refusal, the sound alone tells.
    const isRefused = why === 'ptt.mayNotTalkNow' || why === 'ptt.reconnecting';
    const isTold = isRefused && isSosOnTheAir();
    const end = { toldAt: isTold ? Date.now() : null };
    this.endedByItself = why && end;
    if (!why) return;
    const knowing = this.tell(on, why).pipe(filter(Boolean), take(1), takeUntil(this.lastIsForgotten));
    knowing.subscribe(() => {
      end.toldAt = Date.now();
    });
  }

  /** Gives true as soon as they know. */
  private tell(on: PressedOn, why: TextKey): Observable<boolean> {
    if (on === 'screen') return timer(isReadWithin).pipe(map(() => true));
    if (on === 'key') return from(this.say(why));
    const before = this.headsets;
    return AudioRouteController.instance.headsets.pipe(
      map((now) => Headsets.canHearAgain(before, now)),
      distinctUntilChanged(),
      switchMap((can) => (can ? this.say(why) : NEVER)),
    );
  }

  private async say(why: TextKey, until: Observable<unknown> = this.lastIsForgotten): Promise<boolean> {
    const canHear = await AudioRouteController.instance.untilTheHeadsetCanHear();
    return canHear && !isSosOnTheAir() && sayOutLoud(why, { mayWait: true, until });
  }

  private become(press: Press | null): void {
    const wasOn = this.isOn;
    this.press = press;
    if (wasOn !== this.isOn) this.over.next(wasOn ? {} : null);
    const isElsewhere = this.isOn && press?.on !== 'screen';
    if (this.pressedElsewhere.value !== isElsewhere) this.pressedElsewhere.next(isElsewhere);
  }

  private facts() {
    return {
      room: joinedChannelId(this.store),
      name: this.store.getStringValue('display_name') ?? '',
      local_active: this.isOn,
    };
  }

  /** A sound that still waits when the next one comes is not played any more. */
  private async playWhenTheHeadsetCanHear(sound: 'press' | 'release'): Promise<void> {
    const cue = ++this.lastCue;
    const isWanted = () => cue === this.lastCue && (sound === 'release' || this.isOn);
    if (!(await AudioRouteController.instance.untilTheHeadsetCanHear())) {
      return VoiceTrace.event('bloc.cue_skipped_no_headset_path', { start: sound === 'press' });
    }
    if (!isWanted()) return;
    await AudioRouteController.instance.beforeASoundOverMedia();
    if (!isWanted()) return;
    if (sound === 'press') AudioPlayerHelper.playPress();
    else AudioPlayerHelper.playRelease();
  }
}

/**
 * A key that comes up ends only a key's talk. A finger ends any whose release may have got lost: that of a headset, or of a
 * key that went down while the app was away.
 */
function mayEnd(source: PttInputSource, press: Press): boolean {
  if (source === 'hardware') return press.on === 'key';
  return source !== 'ui' || press.source !== 'hardware';
}

const isSosOnTheAir = () => OnTheAir.instance.held().has('sos');

/** No talk has ended that had not begun. Until the answer is there, the microphone is closed. */
function endOf({ talk }: Press, { status }: PttFloorControlState): TextKey {
  if (talk !== 'asked') return 'ptt.talkHasEnded';
  return status === 'requesting' || status === 'timeout' ? 'ptt.notHeard' : 'ptt.mayNotTalkNow';
}

/** Nobody has taken the right to talk from somebody who is only off the line. */
const whyNotYet = ({ status }: PttFloorControlState): TextKey =>
  status === 'reconnecting' ? 'ptt.reconnecting' : 'ptt.mayNotTalkNow';

/** What somebody who isn't looking has to hear of a press that comes to nothing. */
function refusalOf(
  floor: PttFloorControlState,
  before: PttFloorControlState,
  { talk }: Press,
): TextKey | null {
  const { status, local } = floor;
  const unheard = whyGivenUp.get(floor.reasonCode);
  if (unheard) return talk === 'over' ? null : unheard;
  // The channel was not back yet, though its floor looked free.
  if (status === 'reconnecting') return talk === 'asked' ? whyNotYet(floor) : null;
  if (!local || (status !== 'denied' && status !== 'busy') || status === before.status) return null;
  const isOutranked = PttFloorControlState.outrankedBecause(floor) !== 'neither';
  return isOutranked ? 'ptt.mayNotTalkHigherRank' : 'ptt.mayNotTalkNow';
}
