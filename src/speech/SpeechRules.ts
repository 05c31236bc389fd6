/*
 * Decides whether something is read aloud, now, later or not at all. buildDecision answers a
 * request with repeats and a gap, stillWanted judges an item by what can be read at once, and
 * justBeforeSaying adds the Do Not Disturb check, which has to be awaited. No verdict is kept:
 * settings, policy and account are read at each call, so an item told to wait can go later.
 */
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import { type ChatScope, readChatScope } from '../messages/ChatScope.ts';
import { DoNotDisturbView } from '../notifications/DoNotDisturbView.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type {
  Cli009DeliveryMode,
  Cli009ScenarioSource,
  Cli009SpeechDecision,
  Cli009SpeechRequest,
} from './Cli009SpeechRequest.ts';
import { ChatSpeechFilter } from './chat/ChatSpeechSettings.ts';
import type { SpeechItem, SpeechVerdict } from './SpeechItem.ts';
import type { SpeechSettings } from './SpeechSettings.ts';

/**
 * A source without an entry is no chat; buildDecision tells the two apart by that.
 */
export const chatSources: Partial<Record<Cli009ScenarioSource, { scope: ChatScope; whenOff: string }>> = {
  privateChat: { scope: 'private', whenOff: 'private_chat_text_only' },
  publicChat: { scope: 'channel', whenOff: 'public_chat_text_only' },
  teamChat: { scope: 'team', whenOff: 'team_chat_text_only' },
  branchChat: { scope: 'branch', whenOff: 'branch_chat_text_only' },
};

export function notSpoken(reason: string, deliveryMode: Cli009DeliveryMode, gap = 0): Cli009SpeechDecision {
  return { shouldSpeak: false, deliveryMode, repeats: 0, gap, reason };
}

/** The person's own wish, or the app's answer to a press: no setting and no quiet hour holds it back. */
const isAlwaysSaid = ({ kind }: SpeechItem) => kind === 'cue' || kind === 'byHand';

interface Surroundings {
  knowsTakenBack(messageId: number): boolean;
  readDoNotDisturb(): Promise<DoNotDisturbView>;
  headsetMissedUntil(): number | null;
}

/** What may be read aloud, by the settings, the organisation's policy, the account and Do Not Disturb. */
export class SpeechRules {
  private readonly store: SharedPrefsStorageService;
  private readonly settings: SpeechSettings;
  private readonly around: Surroundings;

  constructor(store: SharedPrefsStorageService, settings: SpeechSettings, around: Surroundings) {
    this.store = store;
    this.settings = settings;
    this.around = around;
  }

  /**
   * Null means that nothing refuses. The lock on system messages overrides the switch and the
   * mute, but not the policy. The mute is reported ahead of the policy, so stillWanted lets an
   * item wait while both apply.
   */
  whyAutomaticSpeechIsRefused(isSystem: boolean): string | null {
    const { settings } = this;
    if (!this.isLocked(isSystem)) {
      if (!settings.enabled) return 'tts_disabled';
      if (settings.isTemporarilyMuted) return 'temporarily_muted';
    }
    return this.whyThePolicyRefuses();
  }

  /** Whether the person listens to what systems, or else operators, send. */
  listensTo(sender: 'system' | 'operator'): boolean {
    const { settings } = this;
    if (sender === 'operator') return settings.noticesEnabled;
    return settings.systemMessagesLocked || settings.operatorAlertsEnabled;
  }

  /**
   * The first check that applies supplies the reason, so their order matters. Refusals that
   * concern all speech come first and say 'audio'; those about one kind of source follow and say
   * 'text'.
   */
  buildDecision({ source, text }: Cli009SpeechRequest, isSystem = false): Cli009SpeechDecision {
    const { settings } = this;
    const isLocked = this.isLocked(isSystem);
    if (!settings.enabled && !isLocked) return notSpoken('tts_disabled', 'audio');
    const refusal = this.whyThePolicyRefuses();
    if (refusal) return notSpoken(refusal, 'audio');
    if (!text.trim()) return notSpoken('empty_text', 'audio');
    if (settings.isTemporarilyMuted && !isLocked) return notSpoken('temporarily_muted', 'audio');

    const chat = chatSources[source];
    const gap = settings.repeatIntervalSeconds;
    // A request carries nothing about its sender, so this filter refuses every chat source.
    if (chat && settings.messageFilter === 'botsOnly') return notSpoken('sender_is_not_a_bot', 'text');
    if (chat && !settings.autoplays(chat.scope)) return notSpoken(chat.whenOff, 'text', gap);
    if (source === 'operatorAlert' && !settings.noticesEnabled) {
      return notSpoken('operator_alerts_muted', 'text', gap);
    }
    // For example, a teamChat text with autoplay on, a repeat count of 2 and an interval of 8
    // gives 'both', 2 repeats and a gap of 8.
    const deliveryMode = chat ? 'both' : 'audio';
    return { shouldSpeak: true, deliveryMode, repeats: settings.repeatCount, gap, reason: 'allowed' };
  }

  stillWanted(item: SpeechItem): SpeechVerdict {
    if (isAlwaysSaid(item)) return 'go';
    // The account and the taken-back check stand before the emergency level, so even an alarm is
    // dropped when it belongs to another account or was withdrawn. Past them, an emergency skips
    // settings, mute and policy.
    if (item.account !== CustomerAccountScope.databaseScopeId(this.store)) return 'drop';
    if (this.around.knowsTakenBack(item.messageId)) return 'drop';
    if (item.level === 'emergency') return 'go';
    const refusal = this.whyAutomaticSpeechIsRefused(item.system);
    // A mute runs out by itself, so the item is kept; any other refusal drops it.
    if (refusal) return refusal === 'temporarily_muted' ? 'wait' : 'drop';
    if (!this.isChosen(item)) return 'drop';
    return this.isOnlyForTheHeadset(item) ? 'wait' : 'go';
  }

  /** What is private and was meant for a headset is not said by the phone, or a car, to everybody around. */
  private isOnlyForTheHeadset({ scope, system, order }: SpeechItem): boolean {
    const until = this.around.headsetMissedUntil();
    // An order of 5000 counts as 5: the item waits while `until` is 6 and no longer when it is 5.
    return until !== null && scope === 'private' && !system && order / 1000 < until;
  }

  async justBeforeSaying(item: SpeechItem): Promise<SpeechVerdict> {
    if (isAlwaysSaid(item)) return 'go';
    // An emergency that is held back is dropped, not kept for later, while other items wait until
    // the filter is off.
    if (item.level === 'emergency') return (await this.emergenciesAreHeldBack()) ? 'drop' : 'go';
    // A view that could not be read counts as 'unknown' and holds nothing back.
    const filter = (await this.doNotDisturb())?.filter ?? 'unknown';
    return filter === 'off' || filter === 'unknown' ? 'go' : 'wait';
  }

  async emergenciesAreHeldBack(): Promise<boolean> {
    const view = await this.doNotDisturb();
    return view !== null && DoNotDisturbView.holdsEmergencyAlertsBack(view);
  }

  private doNotDisturb(): Promise<DoNotDisturbView | null> {
    // A failed read becomes null, which both callers take as permission to speak.
    return this.around.readDoNotDisturb().catch(() => null);
  }

  private isChosen(item: SpeechItem): boolean {
    if (item.system && !this.listensTo('system')) return false;
    if (item.operator && !this.listensTo('operator')) return false;
    // Without a scope there is no chat choice to ask, and a locked system message skips autoplay
    // and filter.
    if (!item.scope || this.isLocked(item.system)) return true;
    const scope = readChatScope(item.scope);
    // This getter can also write: it runs bringSettingsForward before it collects the choices.
    const { autoplayScopes, messageFilter } = this.settings.chatSpeechSettings;
    return (
      scope !== null && autoplayScopes.has(scope) && ChatSpeechFilter.passes(messageFilter, item.machine)
    );
  }

  /** A manager keeps it read aloud. */
  private isLocked(isSystem: boolean): boolean {
    return isSystem && this.settings.systemMessagesLocked;
  }

  private whyThePolicyRefuses(): string | null {
    // Read from the store each time, so a changed policy also reaches items that are already
    // waiting.
    const policy = CustomerFeaturePolicySnapshot.fromPrefs(this.store);
    const { allowed, reason } = policy.decision('textToSpeech');
    return allowed ? null : reason;
  }
}
