import { concatMap, interval, map, merge, type Subscription, take, takeWhile } from 'rxjs';
import { audioDevicesChanged } from '../host/channels/audioDevicesChanged.ts';
import { type AudioRoute, type audioModeChannel, audioRoutes } from '../host/channels/audioModeChannel.ts';
import { SoundDevices } from '../host/SoundDevices.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AppliedRoute } from './AppliedRoute.ts';
import {
  type AudioOutputOption,
  builtIn,
  fromPhone,
  headsetIdOf,
  isAccessory,
  signatureOf,
} from './AudioOutputOption.ts';
import type { AudioRouteController } from './AudioRouteController.ts';
import { decideMediaLink } from './MediaLinkDecision.ts';
import { TheHeadsetMicCheck } from './TheHeadsetMicCheck.ts';

const choiceKey = 'audio_route_person_chose';
const looksEvery = 4_000;
const settlesEvery = 700;
const settlesAtMost = 3;
/** Without any. After that, whoever hears messages from the phone means to. */
const mayBeBackWithin = 60_000;

type Session = 'channel' | 'call';

interface Choice {
  readonly route: AudioRoute;
  readonly deviceId: string | null;
  /** What was connected. With anything else, the choice is void. */
  readonly devices: string;
  /** Null for a choice that was made before there was one: it is for the next. */
  readonly session: Session | null;
}

/**
 * Leads the sound of a phone: to what is connected, to what the person chose, and over which of the phone's two ways.
 * Phones change their mind by themselves, so this one is watched for as long as a channel or a call lasts.
 */
export class PhoneRouting {
  /** What holds the phone's sound. */
  session: Session | null = null;

  private readonly sound: AudioRouteController;
  private readonly phone: typeof audioModeChannel;
  private readonly applied: AppliedRoute;
  private isConversation = false;
  private choice: Choice | null = null;
  private isChoiceRead = false;
  private connected: readonly AudioOutputOption[] = [];
  private watching: Subscription | undefined;
  private settling: Subscription | undefined;

  constructor(sound: AudioRouteController, phone: typeof audioModeChannel) {
    this.sound = sound;
    this.phone = phone;
    this.applied = new AppliedRoute(phone);
  }

  async takeForChannel(): Promise<void> {
    this.session = 'channel';
    void TheHeadsetMicCheck.instance.stop();
    this.watch();
    const isOverMedia = await this.shouldListenOverMedia();
    if (this.session !== 'channel') return;
    if (isOverMedia) await this.listenOverMedia();
    else await this.talkAsInACall();
  }

  async takeForCall(): Promise<void> {
    this.session = 'call';
    this.watch();
    await this.talkAsInACall();
  }

  /** The phone's mode for calls; a caller's phone is in it before anybody has answered. */
  async beginConversation(): Promise<void> {
    this.isConversation = true;
    this.sound.routeGeneration++;
    void TheHeadsetMicCheck.instance.stop();
    await this.phone.beginVoiceCommunication(this.session === 'channel');
    this.tellTheCues();
    if (!this.isConversation) return;
    await this.reapply();
    await this.phone.setVoiceOutputMuted(this.sound.speakerOutputMuted);
  }

  /** The next session may begin before the phone has answered, so after that nothing of this one is set. */
  async end(): Promise<void> {
    this.session = null;
    this.isConversation = false;
    this.leaveMedia();
    this.applied.forget();
    this.watching?.unsubscribe();
    this.settling?.unsubscribe();
    this.watching = undefined;
    await this.phone.endVoiceCommunication();
    this.tellTheCues();
  }

  forgetTheChoice(): void {
    this.choice = null;
    void this.sound.store?.removeKey(choiceKey);
  }

  async choose(option: AudioOutputOption): Promise<void> {
    const { session, sound } = this;
    const { route, deviceId } = option;
    const devices = signatureOf(await this.listAccessories());
    if (this.session !== session) return;
    this.choice = { route, deviceId, devices, session };
    if (sound.listensOverMedia) {
      if (route === 'bluetooth') return;
      this.leaveMedia();
      await this.beginConversation();
      if (this.session !== session) return;
    }
    // What suits one call need not suit the channel that is joined after the next start.
    if (session === 'channel') void sound.store?.setStringValue(choiceKey, `${route}|${devices}`);
    await this.lead(option);
  }

  /** Sets again what should be in force. */
  async reapply(): Promise<void> {
    const { applied, sound } = this;
    if (sound.listensOverMedia) return;
    if (!this.session) return this.lead({ ...builtIn(sound.route), deviceId: applied.deviceId });
    const option = await this.whereSoundShouldGo();
    if (!this.session) return;
    const isNew = isAccessory(option.route) && option.route !== applied.route;
    if (!isNew || applied.mayAskAgain) await this.lead(option);
  }

  /** For something else in the phone has just led it away. The microphone stays the same, so nobody opens it anew. */
  async takeItBack(): Promise<void> {
    const { applied, phone, sound } = this;
    if (sound.listensOverMedia) return phone.keepTheMediaLink('watchdog');
    const { route, deviceId } = applied;
    const isElsewhere = route !== null && (await phone.currentAudioRoute()) !== route;
    // The phone may have been told otherwise meanwhile.
    if (isElsewhere && route === applied.route) await phone.setAudioRoute(route, deviceId ?? '');
  }

  /** Goes over to the other way if that is the better one by now. Gives whether the voices come like music. */
  async rethinkMedia(): Promise<boolean> {
    if (this.session !== 'channel') return false;
    const isWanted = await this.shouldListenOverMedia();
    if (this.session !== 'channel') return false;
    const { listensOverMedia } = this.sound;
    if (isWanted && !listensOverMedia) await this.listenOverMedia();
    if (!isWanted && listensOverMedia) await this.talkAsInACall();
    return isWanted;
  }

  isInUse({ route, deviceId }: AudioOutputOption): boolean {
    const { applied, sound } = this;
    // Music goes to the first one.
    if (sound.listensOverMedia) return deviceId !== null && deviceId === this.headset?.deviceId;
    return applied.isTaken && applied.route === route && (applied.deviceId ?? deviceId) === deviceId;
  }

  /** As the phone has told them last. */
  async listAccessories(): Promise<readonly AudioOutputOption[]> {
    return (await this.phone.listAudioRoutes())?.map(fromPhone) ?? this.connected;
  }

  private get headset(): AudioOutputOption | undefined {
    return this.connected.find(({ route }) => route === 'bluetooth');
  }

  private async talkAsInACall(): Promise<void> {
    this.leaveMedia();
    await this.beginConversation();
    if (!this.session) return;
    this.settling?.unsubscribe();
    // A headset that has just been found often loses the sound again at once.
    this.settling = interval(settlesEvery)
      .pipe(
        take(settlesAtMost),
        concatMap(() => this.bringBackToTheAccessory()),
        takeWhile((wasElsewhere) => wasElsewhere),
      )
      .subscribe();
  }

  private async listenOverMedia(): Promise<void> {
    const { sound } = this;
    if (!sound.listensOverMedia) sound.routeGeneration++;
    sound.listensOverMedia = true;
    sound.route = 'bluetooth';
    this.isConversation = false;
    this.applied.forget();
    await this.phone.listenOverMedia();
    this.tellTheCues();
    await this.chooseTheMicrophone();
    sound.changes.next();
  }

  private leaveMedia(): void {
    if (!this.sound.listensOverMedia) return;
    this.sound.listensOverMedia = false;
    void this.chooseTheMicrophone();
  }

  /** A headset's own one is there only while the voices don't come like music. */
  private async chooseTheMicrophone(): Promise<void> {
    const { phone, sound } = this;
    const { listensOverMedia } = sound;
    const ofTheHeadset = listensOverMedia ? null : await phone.inputIdFor('headset');
    const id = ofTheHeadset ?? (await phone.inputIdFor('builtin'));
    // The phone may answer when the sound goes the other way again.
    if (id && listensOverMedia === sound.listensOverMedia) SoundDevices.instance.microphoneId = id;
  }

  private tellTheCues(): void {
    AudioPlayerHelper.setConversationHeld(this.isConversation);
    AudioPlayerHelper.setVoiceOverMedia(this.sound.listensOverMedia);
  }

  /** Finds out what is connected, and forgets a choice that was made for something else. */
  private async look(): Promise<void> {
    this.readTheChoice();
    const told = (await this.phone.listAudioRoutes())?.map(fromPhone);
    if (told) this.nowConnected(told);
    const { choice, session } = this;
    const isForOthers = told && choice?.devices !== signatureOf(told);
    const counts = choice && !isForOthers && (choice.session ?? session) === session;
    this.choice = counts ? { ...choice, session } : null;
  }

  private nowConnected(accessories: readonly AudioOutputOption[]): void {
    const areThere = accessories.map(headsetIdOf);
    const gone = this.connected.map(headsetIdOf).filter((one) => !areThere.includes(one));
    // Whoever follows them may not know yet that it was there.
    if (gone.length > 0) this.noteWhatIsThere();
    this.connected = accessories;
    this.applied.devicesAre(signatureOf(accessories));
    this.note(gone, Date.now() + (accessories.length > 0 ? 0 : mayBeBackWithin));
  }

  /** Once the sound was led to what has come. */
  private noteWhatIsThere(): void {
    this.note(this.connected.map(headsetIdOf), null);
  }

  private note(ids: readonly string[], missedUntil: number | null): void {
    const { headsets } = this.sound;
    const news = ids.filter((id) => headsets.value.get(id) !== missedUntil);
    if (news.length === 0) return;
    // What comes from now on is for the one that has come.
    const latest = missedUntil === null ? Date.now() : Number.POSITIVE_INFINITY;
    const known = [...headsets.value].map(([id, until]) => [id, until && Math.min(until, latest)] as const);
    headsets.next(new Map([...known, ...news.map((id) => [id, missedUntil] as const)]));
  }

  /** Once, so that a channel goes on as it was after the app was closed on it. */
  private readTheChoice(): void {
    const { store } = this.sound;
    if (this.isChoiceRead || !store) return;
    this.isChoiceRead = true;
    const [, word, devices = ''] = /^([^|]+)\|(.*)$/.exec(store.getStringValue(choiceKey) ?? '') ?? [];
    const route = audioRoutes.find((one) => one === word);
    if (route) this.choice ??= { route, deviceId: null, devices, session: 'channel' };
  }

  private async shouldListenOverMedia(): Promise<boolean> {
    await this.look();
    const { sound } = this;
    const headset = this.headset ? headsetIdOf(this.headset) : null;
    const decision = decideMediaLink({
      isChannel: this.session === 'channel',
      preferConnectedAccessory: sound.preferConnectedAccessory.value,
      headset,
      headsetMicForBluetooth: sound.headsetMicForBluetooth,
      isHeadsetMicChecked: headset !== null && sound.headsetMicCheckedFor(headset),
      chosen: this.choice?.route ?? null,
    });
    sound.noteDecision(decision);
    return decision.overMedia;
  }

  private async whereSoundShouldGo(): Promise<AudioOutputOption> {
    await this.look();
    const { choice } = this;
    // A Bluetooth loudspeaker may be for music only. What a phone says of earphones on a wire doesn't count.
    const connected = this.connected.filter(({ route, available }) => available || route !== 'bluetooth');
    const first = (route: AudioRoute) => connected.find((option) => option.route === route);
    if (choice) {
      const chosen = connected.find(
        ({ route, deviceId }) => route === choice.route && deviceId === choice.deviceId,
      );
      const option = isAccessory(choice.route) ? (chosen ?? first(choice.route)) : builtIn(choice.route);
      if (option) return option;
    }
    const accessory = this.sound.preferConnectedAccessory.value && (first('bluetooth') ?? first('wired'));
    return accessory || builtIn(this.session === 'call' ? 'earpiece' : 'speaker');
  }

  private async lead(option: AudioOutputOption): Promise<void> {
    const { applied, sound } = this;
    // Music has only one way, and the phone knows it.
    if (sound.listensOverMedia) return;
    if (applied.movesTheMicrophone(option.route)) sound.routeGeneration++;
    const route = await applied.apply(option);
    if (route) sound.soundIsAt(route);
  }

  private watch(): void {
    this.watching ??= merge(
      audioDevicesChanged.pipe(map(() => this.devicesChanged())),
      interval(looksEvery).pipe(map(() => this.lookWhereTheSoundIs())),
    ).subscribe((sound) => void sound.then(() => this.noteWhatIsThere()));
  }

  private async devicesChanged(): Promise<void> {
    const before = signatureOf(this.connected);
    if (await this.rethinkMedia()) return this.phone.keepTheMediaLink('device_changed');
    const wanted = await this.whereSoundShouldGo();
    const isOther = signatureOf(this.connected) !== before || wanted.route !== this.sound.route;
    if (this.session && isOther) await this.lead(wanted);
  }

  private async lookWhereTheSoundIs(): Promise<void> {
    if (await this.rethinkMedia()) return this.phone.keepTheMediaLink('watchdog');
    const { applied, sound } = this;
    const wanted = await this.whereSoundShouldGo();
    const actual = await this.phone.currentAudioRoute();
    if (!this.session || sound.listensOverMedia) return;
    if (actual === wanted.route) {
      if (applied.isTaken && applied.route === actual) return;
      // A headset that refused may take the sound after all.
      if (applied.movesTheMicrophone(actual)) sound.routeGeneration++;
      applied.confirm(wanted);
      sound.soundIsAt(actual);
      return;
    }
    const isWorthATry = isAccessory(wanted.route)
      ? actual
        ? applied.mayAskAgain
        : wanted.route !== applied.route
      : actual !== null;
    if (isWorthATry) await this.lead(wanted);
  }

  private async bringBackToTheAccessory(): Promise<boolean> {
    const wanted = await this.whereSoundShouldGo();
    if (!isAccessory(wanted.route) || (await this.phone.currentAudioRoute()) === wanted.route) return false;
    if (this.session) await this.lead(wanted);
    return this.session !== null;
  }
}
