import type { BehaviorSubject } from 'rxjs';
import { ago } from '../../host/ago.ts';
import { timeUntil } from '../../host/timeUntil.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { OwnSos } from './OwnSos.ts';
import { SosCountdownStore } from './SosCountdownStore.ts';
import { sayOfOwnSos } from './sayOfOwnSos.ts';

/** The person's call for help, as a headset sees and changes it. Its pages open by themselves. */
export interface SosHooks {
  isInFront(): boolean;
  ownSos(): BehaviorSubject<OwnSos>;
  openCountdown(seconds: number): void;
  endSosAndLeave(): void;
  showOwnSosNotice(): void;
  clearOwnSosNotice(): void;
}

/** While it lasts, a headset can be tried out: its countdowns send nothing. */
interface Practice {
  readonly token: symbol;
  readonly endsAt: number;
  readonly timer: ReturnType<typeof setTimeout>;
}

const longestPractice = 300;
/** The words may have to wait. By then, whoever presses wants to talk. */
const takesItBackWithin = 3_000;
/** Whoever presses so soon after the words had begun to before their end. */
const pressesWithin = 300;
const raisedAt = 'own_sos_raised_at';

/** Calls for help by a headset's button, without a look at the screen: what happens is said aloud. */
export class SosFromTheHeadset {
  static readonly instance = new SosFromTheHeadset();

  hooks: SosHooks | null = null;

  private practice: Practice | null = null;
  /** Of a practice. A real one is the call's own. */
  private countdown: ReturnType<typeof setTimeout> | null = null;
  private lastTakenBack = { at: -Infinity, heardAt: null as number | null };

  get counting(): boolean {
    return (this.practising && this.countdown !== null) || this.willSend;
  }

  /** A countdown runs that began here and is no practice. */
  get willSend(): boolean {
    return this.ownSos.kind === 'counting' && prefs().hasKey(raisedAt);
  }

  /** Until they have heard it, another press is to make sure of it. */
  get hasJustTakenBack(): boolean {
    const { at, heardAt } = this.lastTakenBack;
    return ago(at) < takesItBackWithin && (heardAt === null || ago(heardAt) < pressesWithin);
  }

  /** By the clock: the timer stands still while the phone sleeps, and a call for help after that is a real one. */
  get practising(): boolean {
    return this.practice !== null && timeUntil(this.practice.endsAt) > 0;
  }

  async raise(): Promise<void> {
    const { hooks, counting, practising: practice } = this;
    // Over a call that is out, a tap would take back the second countdown and say "cancelled" of both.
    if (!hooks || counting || OwnSos.isUnderWay(this.ownSos)) {
      return VoiceTrace.event('sos.headset_raise_ignored', { attached: hooks !== null, counting });
    }
    const seconds = countdownSeconds();
    const visible = hooks.isInFront();
    VoiceTrace.event('sos.headset_raised', { visible, seconds, ...(practice && { practice }) });
    if (practice) this.countdown = setTimeout(() => this.runOut(), seconds * 1000);
    else {
      hooks.openCountdown(seconds);
      void prefs().setStringValue(raisedAt, String(Date.now()));
      if (!visible) hooks.showOwnSosNotice();
    }
    void this.say('sos.headsetActivating');
  }

  /** Whether there was a countdown to stop. Nobody hears of a practice that the app itself stops. */
  async cancelIfCounting({ byThePerson = true } = {}): Promise<boolean> {
    const { counting, willSend } = this;
    this.stopCounting();
    if (willSend) this.endIt();
    if (willSend || (counting && byThePerson)) void this.sayItIsTakenBack();
    return counting;
  }

  /** Whether there was a call for help to end. */
  async endIfInProgress(): Promise<boolean> {
    if (!OwnSos.isOn(this.ownSos)) return false;
    this.endIt();
    void this.say('sos.headsetCancelled');
    return true;
  }

  /** The page tells them now, and of one that has failed the notice tells until they have read it. */
  appCameBack(): void {
    if (!OwnSos.hasFailed(this.ownSos)) this.hooks?.clearOwnSosNotice();
  }

  /** For at most five minutes. The returned token ends it. */
  beginPractice(seconds: number): symbol {
    clearTimeout(this.practice?.timer);
    const at_most_s = Math.min(seconds, longestPractice);
    const token = Symbol('practice');
    const length = at_most_s * 1000;
    const timer = setTimeout(() => this.stopPractising('expired'), length);
    this.practice = { token, endsAt: Date.now() + length, timer };
    VoiceTrace.event('sos.practice_on', { at_most_s });
    return token;
  }

  endPractice(token: symbol): void {
    if (this.practice?.token === token) this.stopPractising('ended');
  }

  private stopPractising(why: string): void {
    if (!this.practice) return;
    clearTimeout(this.practice.timer);
    this.practice = null;
    const isCounting = this.countdown !== null;
    this.stopCounting();
    VoiceTrace.event('sos.practice_off', { why, ...(isCounting && { countdown_dropped: true }) });
  }

  private get ownSos(): OwnSos {
    return this.hooks?.ownSos().value ?? OwnSos.none;
  }

  private endIt(): void {
    this.hooks?.clearOwnSosNotice();
    this.hooks?.endSosAndLeave();
  }

  private async sayItIsTakenBack(): Promise<void> {
    const takenBack = { at: Date.now(), heardAt: null as number | null };
    this.lastTakenBack = takenBack;
    if (await this.say('sos.headsetCancelled')) takenBack.heardAt = Date.now();
  }

  private async say(key: TextKey): Promise<boolean> {
    return this.hooks !== null && sayOfOwnSos(key, this.hooks.ownSos());
  }

  private stopCounting(): void {
    clearTimeout(this.countdown ?? undefined);
    this.countdown = null;
  }

  private runOut(): void {
    this.countdown = null;
    VoiceTrace.event('sos.practice_would_send', { practice: true });
  }
}

/** What the person has chosen, but time enough to find the button again. */
const countdownSeconds = (): number => Math.max(SosCountdownStore.chosenSeconds(prefs()), 10);
