import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { ConnectedSystem } from '../account/servers/ConnectedSystem.ts';
import { timeUntil } from '../host/timeUntil.ts';
import { type ChatScope, chatScopes } from '../messages/ChatScope.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { ChatSpeechFilter, type ChatSpeechSettings } from './chat/ChatSpeechSettings.ts';

const keys = {
  enabled: 'tts_enabled',
  language: 'tts_language',
  sayWhoSentIt: 'tts_say_who_sent_it',
  filter: 'tts_message_filter',
  operatorAlerts: 'tts_operator_alerts_enabled',
  olderOperatorAlerts: 'tts_velmora_enabled',
  notices: 'tts_notices_enabled',
  muteUntil: 'tts_temporary_mute_until',
  repeatCount: 'tts_repeat_count',
  repeatInterval: 'tts_repeat_interval_seconds',
  duck: 'tts_duck_channel_audio',
  settled: 'tts_connected_branch_settled',
} as const;

/** Groups have no choice of their own: they follow the branch. */
const autoplayKey = (scope: ChatScope): PlainKey => `tts_autoplay_${scope === 'group' ? 'branch' : scope}`;

/** One that lasts longer comes from a clock that was set back. */
const longestMute = 3_600_000;

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);

/** Who has to know that a choice has changed. */
interface Listener {
  switched(isOn: boolean): Promise<void>;
  /** What waits to be said may not be wanted any more, or may be wanted now. */
  lookAgain(): Promise<void>;
}

/** The person's choices for reading aloud. They belong to the device, and are read from the store every time. */
export class SpeechSettings {
  private readonly store: SharedPrefsStorageService;
  private readonly listener: Listener | undefined;

  constructor(store: SharedPrefsStorageService, listener?: Listener) {
    this.store = store;
    this.listener = listener;
  }

  get enabled(): boolean {
    return this.store.getBoolValue(keys.enabled, true);
  }

  async setEnabled(isOn: boolean): Promise<void> {
    await this.store.setBoolValue(keys.enabled, isOn);
    await this.listener?.switched(isOn);
  }

  /** It is chosen with `SpeechOutput.setLanguage`, which asks the device first. */
  get language(): string | null {
    return this.store.getStringValue(keys.language);
  }

  autoplays(scope: ChatScope): boolean {
    return this.store.getBoolValue(autoplayKey(scope));
  }

  setAutoplay(scope: ChatScope, isOn: boolean): Promise<void> {
    return this.thenLookAgain(this.store.setBoolValue(autoplayKey(scope), isOn));
  }

  get sayWhoSentIt(): boolean {
    return this.store.getBoolValue(keys.sayWhoSentIt, true);
  }

  setSayWhoSentIt(isOn: boolean): Promise<void> {
    return this.store.setBoolValue(keys.sayWhoSentIt, isOn);
  }

  get messageFilter(): ChatSpeechFilter {
    return ChatSpeechFilter.fromStorage(this.store.getStringValue(keys.filter));
  }

  setMessageFilter(filter: ChatSpeechFilter): Promise<void> {
    return this.thenLookAgain(this.store.setStringValue(keys.filter, filter));
  }

  get operatorAlertsEnabled(): boolean {
    const key = this.store.hasKey(keys.operatorAlerts) ? keys.operatorAlerts : keys.olderOperatorAlerts;
    return this.store.getBoolValue(key, true);
  }

  async setOperatorAlertsEnabled(isOn: boolean): Promise<void> {
    // Notices follow this choice until they have their own, and must stay as they are.
    if (!this.store.hasKey(keys.notices)) await this.store.setBoolValue(keys.notices, this.noticesEnabled);
    await this.thenLookAgain(this.store.setBoolValue(keys.operatorAlerts, isOn));
  }

  get noticesEnabled(): boolean {
    if (!this.store.hasKey(keys.notices)) return this.operatorAlertsEnabled;
    return this.store.getBoolValue(keys.notices, true);
  }

  setNoticesEnabled(isOn: boolean): Promise<void> {
    return this.thenLookAgain(this.store.setBoolValue(keys.notices, isOn));
  }

  get temporaryMuteUntil(): Date | null {
    const until = this.store.getIntValue(keys.muteUntil);
    return until < 1 ? null : new Date(until);
  }

  get isTemporarilyMuted(): boolean {
    const until = this.temporaryMuteUntil;
    return until !== null && timeUntil(until) > 0 && timeUntil(until) <= longestMute;
  }

  /** Null ends it. */
  setTemporaryMute(milliseconds: number | null): Promise<void> {
    return this.thenLookAgain(
      milliseconds === null
        ? this.store.removeKey(keys.muteUntil)
        : this.store.setIntValue(keys.muteUntil, Math.floor(Date.now() + milliseconds)),
    );
  }

  get repeatCount(): number {
    return clamp(this.store.getIntValue(keys.repeatCount, 1), 1, 5);
  }

  setRepeatCount(count: number): Promise<void> {
    return this.store.setIntValue(keys.repeatCount, count);
  }

  get repeatIntervalSeconds(): number {
    return clamp(this.store.getIntValue(keys.repeatInterval, 8), 0, 60);
  }

  setRepeatIntervalSeconds(seconds: number): Promise<void> {
    return this.store.setIntValue(keys.repeatInterval, seconds);
  }

  get duckChannelAudio(): boolean {
    return this.store.getBoolValue(keys.duck);
  }

  setDuckChannelAudio(isOn: boolean): Promise<void> {
    return this.store.setBoolValue(keys.duck, isOn);
  }

  get systemMessagesLocked(): boolean {
    return !AppPermissions.of(this.store).maySilenceSystemMessages;
  }

  get chatSpeechSettings(): ChatSpeechSettings {
    this.bringSettingsForward();
    return {
      autoplayScopes: new Set(chatScopes.filter((scope) => this.autoplays(scope))),
      sayWhoSentIt: this.sayWhoSentIt,
      messageFilter: this.messageFilter,
      operatorAlertsEnabled: this.operatorAlertsEnabled,
      systemMessagesLocked: this.systemMessagesLocked,
    };
  }

  /** As on a first start: none is stored. */
  async reset(): Promise<void> {
    await this.store.removeKeys([...Object.values(keys), ...chatScopes.map(autoplayKey)]);
    await this.listener?.switched(this.enabled);
    await this.listener?.lookAgain();
  }

  /** Whether what arrives in this kind of conversation is read aloud just now. */
  isReading(scope: ChatScope): boolean {
    return this.enabled && !this.isTemporarilyMuted && this.chatSpeechSettings.autoplayScopes.has(scope);
  }

  /** Once an outside system sends alerts, what machines write is read, unless the person has chosen otherwise. */
  private bringSettingsForward(): void {
    const { store } = this;
    if (store.getBoolValue(keys.settled) || !ConnectedSystem.of(store).features.has('operator_alerts'))
      return;
    const writes = [store.setBoolValue(keys.settled, true)];
    const hasChosen = chatScopes.some((scope) => this.autoplays(scope)) && this.messageFilter !== 'botsOnly';
    if (!hasChosen) {
      for (const key of new Set(chatScopes.map(autoplayKey))) writes.push(store.setBoolValue(key, true));
      writes.push(store.setStringValue(keys.filter, 'botsOnly'));
    }
    void Promise.allSettled(writes);
  }

  private async thenLookAgain(writing: Promise<void>): Promise<void> {
    await writing;
    await this.listener?.lookAgain();
  }
}
