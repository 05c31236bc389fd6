import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { deviceSpeech } from '../../host/speech/deviceSpeech.ts';
import { withHyphens } from '../../host/speech/deviceTagFor.ts';
import type { TextToSpeech } from '../../host/speech/TextToSpeech.ts';
import { messageLanguageNamed } from '../../messages/languageTags.ts';
import { pause } from '../../network/pause.ts';
import { quietly } from '../../network/quietly.ts';
import { EmergencyAlertTone } from '../../notifications/EmergencyAlertTone.ts';
import type { SharedPrefsStorageService as Store } from '../../storage/SharedPrefsStorageService.ts';
import { withoutDirectionControls } from '../../ui/texts/withoutDirectionControls.ts';
import type { SpeechItem } from '../SpeechItem.ts';
import { PhoneTtsEngine } from './PhoneTtsEngine.ts';
import type { SpokenLanguage } from './SpokenLanguage.ts';
import { ServerSpeech } from './server/ServerSpeech.ts';
import type { RecordingPlayer } from './server/ServerSpeechThroughThePlayer.ts';
import { spokenRunsOf } from './spokenRunsOf.ts';
import { DeviceVoices } from './voices/DeviceVoices.ts';
import { languagesOf } from './voices/languagesOf.ts';
import { VoiceChoice } from './voices/VoiceChoice.ts';

const languageKey = 'tts_language';

/** What saying needs of a speech item. */
export type ItemToSay = Pick<
  SpeechItem,
  'text' | 'level' | 'done' | 'emergencyAlertId' | 'language' | 'voice' | 'serverSpeech'
>;

export interface SpeechOutputOptions {
  device?: TextToSpeech;
  player?: RecordingPlayer;
  wait?: (ms: number) => Promise<unknown>;
}

/** Turns the queue's items into sound, one at a time: the server's recording first, else the device's voices. */
export class SpeechOutput {
  private readonly store: Store;
  private readonly wait: (ms: number) => Promise<unknown>;
  private readonly device: TextToSpeech;
  private readonly engine: PhoneTtsEngine;
  private readonly voices: DeviceVoices;
  private readonly choice: VoiceChoice;
  private readonly serverSpeech: ServerSpeech;
  private settingUp: Promise<void> | undefined;
  /** Raised by each stop. A saying that finds it changed goes no further. */
  private generation = 0;

  constructor(store: Store, options: SpeechOutputOptions = {}) {
    this.store = store;
    this.wait = options.wait ?? pause;
    this.device = options.device ?? deviceSpeech();
    this.engine = new PhoneTtsEngine(this.device);
    this.voices = new DeviceVoices(this.engine);
    this.choice = new VoiceChoice(
      this.engine,
      this.voices,
      () => store.getStringValue(languageKey)?.trim() ?? '',
    );
    this.serverSpeech = new ServerSpeech(store, options.player);
  }

  /** Ends when the item has been said once, or was stopped. It fails if the engine did not speak. */
  async sayOne(item: ItemToSay): Promise<void> {
    const { generation, store } = this;
    const account = CustomerAccountScope.activeScopeId(store);
    const isStopped = () => generation !== this.generation;

    if (item.level === 'emergency') {
      if (item.done === 0) await EmergencyAlertTone.before(item.emergencyAlertId, store, this.wait);
      const policy = CustomerFeaturePolicySnapshot.fromPrefs(store);
      if (isStopped() || !policy.allows('textToSpeech')) return;
    }
    if (!item.voice && (await this.serverSpeech.say(item.serverSpeech)) !== 'unavailable') return;
    if (isStopped()) return;
    // As a failure, so that it does not count as said.
    if (account !== CustomerAccountScope.activeScopeId(store)) throw new Error('the account has changed');
    await this.read(item, isStopped);
  }

  /** Ends every sound of speech at once. */
  async stop(): Promise<void> {
    this.generation++;
    this.serverSpeech.stop();
    if (this.isSetUp) await this.engine.stop();
  }

  /** For an item that has been queued: its recording is then often there by its turn. */
  getTheServersVoiceReady({ serverSpeech }: Pick<ItemToSay, 'serverSpeech'>): void {
    this.serverSpeech.prepare(serverSpeech);
  }

  get isSetUp(): boolean {
    return this.settingUp !== undefined;
  }

  /** Sets the engine up, once. It never fails. */
  init(): Promise<void> {
    this.settingUp ??= this.setUp();
    return this.settingUp;
  }

  async listLanguages(): Promise<SpokenLanguage[]> {
    await this.init();
    return languagesOf(this.engine, this.wait);
  }

  async inspectLanguage(tag: string): Promise<SpokenLanguage> {
    await this.init();
    return this.voices.inspect(withHyphens(tag));
  }

  /** Makes it the person's own language, but only if the device is ready to speak it. */
  async setLanguage(tag: string): Promise<SpokenLanguage> {
    const language = await this.inspectLanguage(tag);
    if (language.state === 'ready') {
      await this.store.setStringValue(languageKey, language.tag);
      await this.engine.setLanguage(language.tag);
    }
    return language;
  }

  voicesMayHaveChanged(): void {
    this.voices.markStale();
  }

  private async setUp(): Promise<void> {
    this.device.voicesChanged.subscribe(() => this.voicesMayHaveChanged());
    await quietly(() => this.engine.setUp());
    await this.choice.selectOwnVoice();
  }

  private async read({ text: written, voice, language }: ItemToSay, isStopped: () => boolean): Promise<void> {
    await this.init();
    const text = withoutDirectionControls(written);
    const named = messageLanguageNamed(language) ?? messageLanguageNamed(this.choice.ownLanguage);
    for (const run of voice ? [{ language: voice, text }] : spokenRunsOf(text, named)) {
      if (isStopped()) return;
      await (voice ? this.choice.borrow(voice) : this.choice.selectVoiceForRun(run.language));
      if (isStopped()) return;
      await this.engine.speak(run.text);
    }
  }
}
