import type { BehaviorSubject } from 'rxjs';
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
  readonly timer: ReturnType<typeof setTimeout>;
}

const longestPractice = 300;
const raisedAt = 'own_sos_raised_at';

/** Calls for help by a headset's button, without a look at the screen: what happens is said aloud. */
export class SosFromTheHeadset {
  static readonly instance = new SosFromTheHeadset();

  hooks: SosHooks | null = null;

  private practice: Practice | null = null;
  /** Of a practice. A real one is the call's own. */
  private countdown: ReturnType<typeof setTimeout> | null = null;

  get counting(): boolean {
    return this.countdown !== null || this.willSend;
  }

  /** A countdown runs that began here and is no practice. */
  get willSend(): boolean {
    return this.ownSos.kind === 'counting' && prefs().hasKey(raisedAt);
  }

  get practising(): boolean {
    return this.practice !== null;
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
    this.say('sos.headsetActivating');
  }

  /** Whether there was a countdown to stop. Nobody hears of a practice that the app itself stops. */
  async cancelIfCounting({ byThePerson = true } = {}): Promise<boolean> {
    const { counting, willSend } = this;
    if (willSend) return this.takeBack();
    this.stopCounting();
    if (counting && byThePerson) this.say('sos.headsetCancelled');
    return counting;
  }

  /** Whether there was a call for help to end. */
  async endIfInProgress(): Promise<boolean> {
    return OwnSos.isOn(this.ownSos) && this.takeBack();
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
    this.practice = { token, timer: setTimeout(() => this.stopPractising('expired'), at_most_s * 1000) };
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

  private takeBack(): true {
    this.hooks?.clearOwnSosNotice();
    this.hooks?.endSosAndLeave();
    this.say('sos.headsetCancelled');
    return true;
  }

  private say(key: TextKey): void {
    if (this.hooks) sayOfOwnSos(key, this.hooks.ownSos());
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
