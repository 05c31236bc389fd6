import { quietly } from '../../network/quietly.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { sayOutLoud } from '../sayOutLoud.ts';
import { SosCountdownStore } from './SosCountdownStore.ts';

/** How a call for help that began on a headset reaches the screens and the channel. */
export interface SosHooks {
  isInFront(): boolean;
  isOnAnSosScreen(): boolean;
  /** Its page closes by itself when the countdown is over. */
  openCountdown(): void;
  sendSos(): void;
  openSosSpeak(): void;
  /** The person's SOS is out, wherever it was raised and whatever page they look at. */
  isOut(): boolean;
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

  private countdown: { readonly timer: ReturnType<typeof setTimeout>; readonly isPractice: boolean } | null =
    null;
  private practice: Practice | null = null;
  /** It went out while nobody looked at the app. */
  private isSentUnseen = false;

  get counting(): boolean {
    return this.countdown?.isPractice || this.willSend;
  }

  /** A countdown runs that is no practice. */
  get willSend(): boolean {
    return this.countdown?.isPractice === false && SosCountdownStore.readActive(prefs()) !== null;
  }

  get practising(): boolean {
    return this.practice !== null;
  }

  async raise(): Promise<void> {
    const { hooks, counting, practising } = this;
    const isCountingElsewhere = !practising && SosCountdownStore.readActive(prefs()) !== null;
    // Over a call that is out, a tap would take back the second countdown and say "cancelled" of both.
    if (!hooks || counting || isCountingElsewhere || hooks.isOut() || hooks.isOnAnSosScreen()) {
      return VoiceTrace.event('sos.headset_raise_ignored', { attached: hooks !== null, counting });
    }
    const seconds = countdownSeconds();
    const visible = hooks.isInFront();
    this.stopCounting();
    const timer = setTimeout(() => this.runOut(), seconds * 1000);
    this.countdown = { timer, isPractice: practising };
    if (practising) VoiceTrace.event('sos.headset_raised', { visible, seconds, practice: true });
    else {
      // In force at once. The call goes out in any case, whatever becomes of the disk.
      void quietly(() => SosCountdownStore.clear(prefs()));
      void quietly(() => SosCountdownStore.ensureActive(prefs(), seconds));
      void prefs().setStringValue(raisedAt, String(Date.now()));
      VoiceTrace.event('sos.headset_raised', { visible, seconds });
      show(() => (visible ? hooks.openCountdown() : hooks.showOwnSosNotice()));
    }
    void sayOutLoud('sos.headsetActivating', 'en-US');
  }

  /** Whether there was a countdown to stop. Nobody hears of a practice that the app itself stops. */
  async cancelIfCounting({ byThePerson = true } = {}): Promise<boolean> {
    const { hooks, counting, countdown } = this;
    if (!counting) return false;
    this.stopCounting();
    if (!countdown?.isPractice) {
      void quietly(() => SosCountdownStore.clear(prefs()));
      forgetWhenItWasRaised();
      show(() => hooks?.clearOwnSosNotice());
    }
    if (byThePerson || !countdown?.isPractice) void sayOutLoud('sos.headsetCancelled', 'en-US');
    return true;
  }

  /** Whether there was a call for help to end. */
  async endIfInProgress(): Promise<boolean> {
    const { hooks } = this;
    if (!hooks?.isOut()) return false;
    this.endedOnTheScreen();
    show(() => hooks.clearOwnSosNotice());
    show(() => hooks.endSosAndLeave());
    void sayOutLoud('sos.headsetCancelled', 'en-US');
    return true;
  }

  /** Whatever began without a look at the screen is shown now. */
  appCameBack(): void {
    const { hooks, counting, countdown, isSentUnseen: sent_unseen } = this;
    if (!hooks) return;
    const showing = hooks.isOnAnSosScreen();
    VoiceTrace.event('sos.headset_app_came_back', { sent_unseen, counting, showing });
    this.isSentUnseen = false;
    if (sent_unseen) show(() => hooks.openSosSpeak());
    else if (counting && !countdown?.isPractice && !showing) show(() => hooks.openCountdown());
    else return;
    show(() => hooks.clearOwnSosNotice());
  }

  /** The screen clears the stored countdown by itself. */
  cancelledOnTheScreen(): void {
    this.stopCounting();
    forgetWhenItWasRaised();
  }

  endedOnTheScreen(): void {
    this.isSentUnseen = false;
    forgetWhenItWasRaised();
  }

  /** Nothing goes out in the next account's name. The notice of a call that was out tells by now that it has stopped. */
  accountLeft(): void {
    const wasCounting = this.countdown !== null;
    this.stopCounting();
    this.endedOnTheScreen();
    if (wasCounting) show(() => this.hooks?.clearOwnSosNotice());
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
    const isCounting = this.countdown?.isPractice === true;
    if (isCounting) this.stopCounting();
    VoiceTrace.event('sos.practice_off', { why, ...(isCounting && { countdown_dropped: true }) });
  }

  private stopCounting(): void {
    clearTimeout(this.countdown?.timer);
    this.countdown = null;
  }

  private runOut(): void {
    const { hooks, countdown } = this;
    this.countdown = null;
    if (countdown?.isPractice) {
      VoiceTrace.event('sos.practice_would_send', { practice: true });
      return;
    }
    // It may have been stopped on the screen.
    const still_wanted = SosCountdownStore.readActive(prefs()) !== null;
    VoiceTrace.event('sos.headset_ran_out', { still_wanted });
    if (!still_wanted || !hooks) return;
    this.isSentUnseen = !hooks.isInFront() && !hooks.isOnAnSosScreen();
    void quietly(() => SosCountdownStore.clear(prefs()));
    hooks.sendSos();
    if (!this.isSentUnseen) show(() => hooks.openSosSpeak());
  }
}

/** What the person has chosen, but time enough to find the button again. */
const countdownSeconds = (): number => Math.max(SosCountdownStore.chosenSeconds(prefs()), 10);

function forgetWhenItWasRaised(): void {
  void prefs().removeKey(raisedAt);
}

/** A screen that fails must not keep the call for help from going on. */
function show(open: () => void): void {
  try {
    open();
  } catch (error) {
    VoiceTrace.event('sos.headset_screen_failed', { error: String(error) });
  }
}
