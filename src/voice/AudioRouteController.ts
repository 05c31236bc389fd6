import { BehaviorSubject, distinctUntilChanged, Subject, skip } from 'rxjs';
import { Hooks } from '../Hooks.ts';
import { ago } from '../host/ago.ts';
import { type AudioRoute, audioModeChannel } from '../host/channels/audioModeChannel.ts';
import { pause } from '../network/pause.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { AirKind } from './AirKind.ts';
import {
  type AudioOutputOption,
  builtIn,
  headsetIdOf,
  headsetKey,
  isAccessory,
} from './AudioOutputOption.ts';
import { BrowserOutput, listBrowserOutputs } from './BrowserOutput.ts';
import type { HeadsetMicCheckResult } from './HeadsetMicCheckResult.ts';
import { HeadsetMicSettings } from './HeadsetMicSettings.ts';
import type { Headsets } from './Headsets.ts';
import { MediaLinkDecision } from './MediaLinkDecision.ts';
import { OffForNow } from './OffForNow.ts';
import { PhoneRouting } from './PhoneRouting.ts';
import { TheSoundComesFirst } from './TheSoundComesFirst.ts';

const headsetAnswersWithin = 3_000;
const asksAgainAfter = 30;
/** For so long after a sound, the next one may still meet it. */
const soundsMeetWithin = 4_500;

/** What others do about the sound. They live above it, so each fills in its share. */
export interface AudioRouteHooks {
  /** Announcements wait until this is called again under the same name, with null. */
  holdSpeech(name: string, kind: AirKind | null): void;
  /** What is being read aloud stops for a moment. */
  hushSpeech(): Promise<void>;
  routeDecided(decision: ReturnType<typeof MediaLinkDecision.toJson>): void;
}

export const audioRouteHooks = new Hooks<AudioRouteHooks>({
  holdSpeech: null,
  hushSpeech: null,
  routeDecided: null,
});

/**
 * Where the sound of a channel or a call goes, and what of it is cut. On a phone the app decides that. A browser does so
 * by itself, and there the person can only choose among its devices.
 */
export class AudioRouteController {
  static readonly instance = new AudioRouteController();

  /** Something of this is different now. */
  readonly changes = new Subject<void>();
  readonly headsets = new BehaviorSubject<Headsets>(new Map());
  /** The sound goes to a headset or a speaker as soon as one is there. */
  readonly preferConnectedAccessory = new BehaviorSubject(true);
  /** Called with true before the phone's sound breaks off for a moment, and with false once it is back. */
  readonly voiceHushers = new Set<(hush: boolean) => unknown>();

  route: AudioRoute;
  /** Goes up whenever the microphone may have become another one. */
  routeGeneration = 0;
  /** The voices come like music, while the phone itself listens. */
  listensOverMedia = false;
  speakerOutputMuted = false;
  notificationsSilenced = false;
  lastDecision: MediaLinkDecision | null = null;
  store: SharedPrefsStorageService | undefined;

  private readonly channel: typeof audioModeChannel;
  /** Null in a browser. */
  private readonly phone: PhoneRouting | null;
  private readonly browser = new BrowserOutput((route) => this.soundIsAt(route));
  private givenHooks: AudioRouteHooks | undefined;
  private soundedAt = Number.NEGATIVE_INFINITY;

  constructor(channel = audioModeChannel) {
    this.channel = channel;
    this.phone = channel.isThere ? new PhoneRouting(this, channel) : null;
    this.route = channel.isThere ? 'earpiece' : 'speaker';
    this.preferConnectedAccessory.pipe(distinctUntilChanged(), skip(1)).subscribe(() => this.changes.next());
  }

  start(store: SharedPrefsStorageService, hooks: AudioRouteHooks): void {
    this.store = store;
    this.givenHooks = hooks;
    this.preferConnectedAccessory.next(store.getBoolValue('sound_to_connected_device', true));
    this.browser.store = store;
    void this.takeUpTheOutput();
  }

  private get hooks(): AudioRouteHooks {
    return this.givenHooks ?? audioRouteHooks.all;
  }

  /**
   * As it opens a microphone, a phone's web view leads the sound where it likes. Before that, a browser may not have named
   * its loudspeakers.
   */
  async takeTheAudioFromWebRtc(): Promise<void> {
    await this.phone?.takeItBack();
    await this.takeUpTheOutput();
  }

  /** In a browser, the sound goes where the person has chosen, as after a load or once that was put back. */
  async takeUpTheOutput(): Promise<void> {
    if (!this.phone) await this.browser.takeUpTheChoice();
  }

  /** A call has the sound, and leaving a page must not take it away. */
  get isInCall(): boolean {
    return this.phone?.session === 'call';
  }

  /** A talk channel takes the sound over. */
  async resetToChannelDefault(): Promise<void> {
    await this.phone?.takeForChannel();
  }

  async leaveChannelAudio(): Promise<void> {
    this.phone?.forgetTheChoice();
    this.lastDecision = null;
    const ended = this.endVoiceCommunication();
    if (this.phone) this.soundIsAt('earpiece');
    await ended;
  }

  /** A call does. */
  async resetToCallDefault(): Promise<void> {
    TheSoundComesFirst.instance.hold('call', true);
    this.hooks.holdSpeech('call', 'microphoneOpen');
    await this.phone?.takeForCall();
  }

  async beginVoiceCommunication(): Promise<void> {
    await this.phone?.beginConversation();
  }

  async endVoiceCommunication(): Promise<void> {
    TheSoundComesFirst.instance.giveBackNow();
    this.hooks.holdSpeech('call', null);
    await this.phone?.end();
  }

  /** Sets again what should be in force. */
  async reapply(): Promise<void> {
    await this.phone?.reapply();
  }

  /** Where the person can have the sound. Empty when a browser leaves no choice. */
  async availableOutputs(): Promise<AudioOutputOption[]> {
    if (!this.phone) return this.browser.list();
    const accessories = await this.phone.listAccessories();
    const others = accessories.length > 0 ? accessories : await listBrowserOutputs();
    return [
      builtIn('earpiece', t('audio.earpiece')),
      builtIn('speaker', t('audio.loudspeaker')),
      ...others.filter(({ route }) => isAccessory(route)),
    ];
  }

  /** Whether the sound really goes there. */
  isInUse(option: AudioOutputOption): boolean {
    return (this.phone ?? this.browser).isInUse(option);
  }

  /** The person wants the sound there. */
  async choose(option: AudioOutputOption): Promise<void> {
    await (this.phone?.choose(option) ?? this.browser.use(option));
  }

  /** As the account has it. The phone hears of it from the next channel. */
  takeUpWhatIsOff(store: SharedPrefsStorageService): void {
    this.speakerOutputMuted = OffForNow.holds(store, 'speaker_cut');
    this.silenceNotifications(OffForNow.holds(store, 'notices_silenced'));
  }

  async setSpeakerOutputMuted(muted: boolean): Promise<void> {
    if (this.store) void OffForNow.turn(this.store, 'speaker_cut', muted);
    this.speakerOutputMuted = muted;
    this.changes.next();
    await this.channel.setVoiceOutputMuted(muted);
    if (!muted) await this.reapply();
  }

  setNotificationsSilenced(areSilenced: boolean): void {
    if (this.store) void OffForNow.turn(this.store, 'notices_silenced', areSilenced);
    this.silenceNotifications(areSilenced);
  }

  private silenceNotifications(areSilenced: boolean): void {
    this.notificationsSilenced = areSilenced;
    AudioPlayerHelper.setNotificationsSilenced(areSilenced);
    this.changes.next();
  }

  /** Tells apart two headsets of the same name. */
  async connectedBluetoothHeadset(): Promise<string | null> {
    const accessories = (await this.phone?.listAccessories()) ?? [];
    const headset = accessories.find(({ route }) => route === 'bluetooth');
    return headset ? headsetIdOf(headset) : null;
  }

  /** Whether the person wants to speak into a Bluetooth headset rather than into the phone. */
  get headsetMicForBluetooth(): boolean {
    return this.store ? HeadsetMicSettings.isWanted(this.store) : false;
  }

  /** And whether they do right now. */
  get headsetMicInUse(): boolean {
    return this.phone?.session === 'channel' && this.lastDecision?.reason === 'headset_mic_checked';
  }

  async setHeadsetMicForBluetooth(isWanted: boolean): Promise<void> {
    if (this.store) await HeadsetMicSettings.setWanted(this.store, isWanted);
    this.changes.next();
    await this.phone?.rethinkMedia();
  }

  headsetMicCheckFor(headset: string): HeadsetMicCheckResult | null {
    return (this.store && HeadsetMicSettings.checks(this.store).get(headsetKey(headset))) ?? null;
  }

  headsetMicCheckedFor(headset: string): boolean {
    return this.headsetMicCheckFor(headset)?.ok ?? false;
  }

  async rememberHeadsetMicCheck(headset: string, result: HeadsetMicCheckResult): Promise<void> {
    if (this.store) await HeadsetMicSettings.remember(this.store, headset, result);
    this.changes.next();
    await this.phone?.rethinkMedia();
  }

  /** Ends when a headset is ready to play a sound. False when it never is. */
  async untilTheHeadsetCanHear(): Promise<boolean> {
    const since = Date.now();
    while (this.phone?.session && !this.listensOverMedia && this.route === 'bluetooth') {
      if ((await this.channel.voiceLinkUp()) ?? true) break;
      if (ago(since) >= headsetAnswersWithin) return false;
      await pause(asksAgainAfter);
    }
    return true;
  }

  /** Before each of the app's own sounds, so that the phone doesn't cut its beginning. */
  async beforeASoundOverMedia(): Promise<void> {
    if (!this.listensOverMedia) return;
    const meetsTheLast = ago(this.soundedAt) <= soundsMeetWithin;
    this.soundedAt = Date.now();
    if (meetsTheLast) {
      AudioPlayerHelper.hushPttCues();
      await this.hooks.hushSpeech().catch(() => {});
    }
    const breaksOff = meetsTheLast && (await this.channel.mediaStreamWillRestart());
    if (breaksOff) await this.hushTheVoices(true);
    await this.channel.freshMediaStream();
    if (breaksOff) await this.hushTheVoices(false);
  }

  soundIsAt(route: AudioRoute): void {
    this.route = route;
    this.changes.next();
  }

  noteDecision(decision: MediaLinkDecision): void {
    const isNew = JSON.stringify(decision) !== JSON.stringify(this.lastDecision);
    this.lastDecision = decision;
    if (isNew) this.hooks.routeDecided(MediaLinkDecision.toJson(decision));
  }

  private async hushTheVoices(hush: boolean): Promise<void> {
    for (const husher of [...this.voiceHushers]) {
      try {
        await husher(hush);
      } catch {
        // The others are still to be told.
      }
    }
  }
}
