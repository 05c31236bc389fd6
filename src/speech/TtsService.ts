import { from, NEVER, type Subscription, take } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { SpokenCue } from '../channel/sayOutLoud.ts';
import { LiveDebug } from '../diagnostics/LiveDebug.ts';
import { isGoingOn } from '../messages/EmergencyAlertMark.ts';
import { DoNotDisturb } from '../notifications/DoNotDisturb.ts';
import type { DoNotDisturbView } from '../notifications/DoNotDisturbView.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { OnTheAir } from '../voice/OnTheAir.ts';
import type { Cli009SpeechDecision, Cli009SpeechRequest } from './Cli009SpeechRequest.ts';
import { ChatSpeech } from './chat/ChatSpeech.ts';
import type { ChatSpeechMessage } from './chat/ChatSpeechMessage.ts';
import { SpeechOutput } from './engine/SpeechOutput.ts';
import type { SpokenLanguage } from './engine/SpokenLanguage.ts';
import {
  byHandItem,
  chatItem,
  cueItem,
  emergencyItem,
  type NotificationDetails,
  newsItem,
  notificationItem,
  type OperatorNews,
  type SpokenEmergencyAlert,
} from './itemsToSay.ts';
import { LanguagesLearned } from './LanguagesLearned.ts';
import { NotReadAloudList } from './NotReadAloudList.ts';
import { noticeReadOnceKey } from './noticeReadOnceKey.ts';
import { Cli009VoicesVolumeDucker } from './queue/Cli009VoicesVolumeDucker.ts';
import { SpeechQueue, type SpeechRole } from './queue/SpeechQueue.ts';
import { SaidMarks } from './SaidMarks.ts';
import {
  isOutOfTime,
  missingItMatters,
  SpeechItem,
  type SpeechItemFields,
  type SpeechOutcome,
} from './SpeechItem.ts';
import { chatSources, notSpoken, SpeechRules } from './SpeechRules.ts';
import { SpeechSettings } from './SpeechSettings.ts';

/** What a page without a channel or a chat does not have is left out. */
export interface TtsOptions {
  readonly role?: SpeechRole;
  readonly output?: SpeechOutput;
  readonly air?: OnTheAir;
  readonly beforeASound?: () => Promise<void>;
  readonly setVoicesVolume?: (volume: number) => Promise<void>;
  readonly knowsTakenBack?: (messageId: number) => boolean;
  readonly readDoNotDisturb?: () => Promise<DoNotDisturbView>;
  readonly headsetMissedUntil?: () => number | null;
}

/**
 * The one door through which anything is read aloud. Each entry point ends when its text has been said, or never
 * will be by this page. Those that give the words give null when they have queued nothing. Whatever opens the microphone
 * holds `OnTheAir` meanwhile.
 */
export class TtsService {
  /** For a page in the background: it speaks only while the app is closed. */
  static visiting(store: SharedPrefsStorageService): TtsService {
    return new TtsService(store, { role: 'visitor' });
  }

  readonly settings: SpeechSettings;
  /** The engine, for choosing a language. */
  readonly output: SpeechOutput;
  readonly languagesLearned: LanguagesLearned;
  private readonly store: SharedPrefsStorageService;
  private readonly knowsTakenBack: (messageId: number) => boolean;
  private readonly rules: SpeechRules;
  private readonly queue: SpeechQueue;

  constructor(store: SharedPrefsStorageService, options: TtsOptions = {}) {
    const {
      knowsTakenBack = () => false,
      readDoNotDisturb = DoNotDisturb.read,
      headsetMissedUntil = () => null,
    } = options;
    this.store = store;
    const output = options.output ?? new SpeechOutput(store);
    this.output = output;
    this.languagesLearned = new LanguagesLearned(store);
    this.knowsTakenBack = knowsTakenBack;
    this.settings = new SpeechSettings(store, {
      switched: (isOn) => (isOn ? output.init() : this.queue.dropAutomatic()),
      lookAgain: () => this.queue.lookAgain(),
    });
    this.rules = new SpeechRules(store, this.settings, {
      knowsTakenBack,
      readDoNotDisturb,
      headsetMissedUntil,
    });
    this.queue = new SpeechQueue(
      store,
      options.air ?? OnTheAir.instance,
      {
        sayOne: (item) => output.sayOne(item),
        stop: () => output.stop(),
        saidIt: (item) => new SaidMarks(store, item.account).writeDownThatItWasSaid(item),
        gaveUpOn: (item, outcome) => this.writeDownThatItWasNotReadAloud(item, outcome),
        stillWanted: (item) => this.rules.stillWanted(item),
        justBeforeSaying: (item) => this.rules.justBeforeSaying(item),
        shouldDuck: () => this.settings.duckChannelAudio,
        beforeASound: async () => options.beforeASound?.(),
        ducker: new Cli009VoicesVolumeDucker(async (volume) => options.setVoicesVolume?.(volume)),
      },
      options.role ?? 'solo',
    );
  }

  /** Of the account in force. */
  get notReadAloud(): NotReadAloudList {
    return new NotReadAloudList(this.store, this.account);
  }

  /** Pages in the background leave speaking to this one, until the subscription is ended. */
  becomeTheApp(): Subscription {
    return this.queue.becomeTheApp();
  }

  pickUpWhatWasLeft(): void {
    this.queue.pickUpWhatWasLeft();
  }

  async listLanguages(): Promise<SpokenLanguage[]> {
    const languages = await this.output.listLanguages();
    if (languages.length > 0) await this.languagesLearned.rememberWhatItSaid(languages);
    return languages;
  }

  /** Something that waits, or is being said, may have been taken back. */
  lookAgain(): Promise<void> {
    return this.queue.lookAgain();
  }

  async messageWasDeleted(messageId: number): Promise<void> {
    await Promise.all([this.queue.lookAgain(), this.notReadAloud.forgetMessage(messageId)]);
  }

  async noticeWasStopped(noticeId: string): Promise<void> {
    const mark = noticeReadOnceKey(noticeId);
    await Promise.all([this.queue.dropWhatReads(mark), this.notReadAloud.forgetNotice(mark)]);
  }

  /** What colleagues have written to this person alone, and is still to be said. */
  get unsaidPrivateOnes(): readonly SpeechItem[] {
    return this.queue.unsaid.filter(({ scope, from }) => scope === 'private' && from !== '');
  }

  /** They were read: whoever offers them once more, as a chat that has stayed open does, finds them said. */
  async leaveOut(items: readonly SpeechItem[]): Promise<void> {
    await Promise.all([
      this.queue.dropWhatWaits((item) => items.includes(item)),
      ...items.map((item) => new SaidMarks(this.store, item.account).writeDownThatItWasSaid(item)),
    ]);
  }

  /** Makes room for another sound. */
  hush(): Promise<void> {
    return this.queue.interruptForAMoment();
  }

  /** The account has gone: the next one hears nothing of it, not even the end of a sentence. */
  forget(scopeId: string): Promise<void> {
    return this.queue.dropAllOf(scopeId);
  }

  /** Because the person asked for it. It takes the place of what they asked for before. */
  async speak(
    text: string,
    {
      evenWithReadingOff = false,
      language = null,
    }: { evenWithReadingOff?: boolean; language?: string | null } = {},
  ): Promise<SpeechOutcome> {
    if (!text.trim() || !(this.settings.enabled || evenWithReadingOff)) return 'notWanted';
    const item = SpeechItem.of(byHandItem(text, language, this.queue.nextOrder()));
    const [, outcome] = await Promise.all([this.queue.dropByHand(), this.queue.add(item)]);
    return outcome;
  }

  /**
   * A few words for somebody who isn't looking at the screen: within two seconds or not at all, unless they may wait.
   * Those of their SOS go before everything else, until there is something newer to say of it. Gives whether they were
   * said.
   */
  async speakCue(words: string, cue: SpokenCue): Promise<boolean> {
    const item = SpeechItem.of(cueItem(words, cue, this.queue.nextOrder()));
    if (!words.trim()) return false;
    void this.queue.dropWhatWaits(({ key, level }) => (cue.isSos ? level === 'sos' : key === item.key));
    const said = this.queue.add(item);
    const isOver = () => void this.queue.takeBack(item);
    const owner = from(cue.until ?? NEVER)
      .pipe(take(1))
      .subscribe({ complete: isOver, error: isOver });
    const outcome = await said;
    owner.unsubscribe();
    return outcome === 'finished';
  }

  async speakChatMessage(message: ChatSpeechMessage): Promise<string | null> {
    const { emergencyAlert: mark, id: messageId } = message;
    if (mark && !message.deleted) return this.speakEmergencyAlert({ ...message, mark, messageId });
    const settings = this.settings.chatSpeechSettings;
    const words = ChatSpeech.whatToSay(message, settings);
    if (!words || this.rules.whyAutomaticSpeechIsRefused(message.origin === 'system')) return null;
    return this.sayOnce(this.own(chatItem(message, words, settings.sayWhoSentIt, this.queue.nextOrder())));
  }

  async speakNotification(
    request: Cli009SpeechRequest,
    details: NotificationDetails = {},
  ): Promise<Cli009SpeechDecision> {
    const { isSystem = false } = details;
    const decision = this.rules.buildDecision(request, isSystem);
    if (!decision.shouldSpeak) return decision;
    const { repeats, gap, deliveryMode } = decision;
    const item = this.own({
      ...notificationItem(request.text, details, this.queue.nextOrder()),
      repeats,
      gap,
      scope: chatSources[request.source]?.scope ?? '',
      operator: request.source === 'channelNotice' && !isSystem,
      system: isSystem,
    });
    if (this.isSaidOrQueued(item)) return notSpoken('already_read', deliveryMode);
    await this.sayOnce(item);
    return decision;
  }

  async speakEmergencyAlert(alert: SpokenEmergencyAlert): Promise<string | null> {
    const isOver = !isGoingOn(alert.mark) || this.knowsTakenBack(alert.messageId);
    if (isOver || !alert.text.trim()) return null;
    const item = this.own(emergencyItem(alert));
    return (await this.rules.emergenciesAreHeldBack()) ? null : this.sayOnce(item);
  }

  /** Whether notices of systems, or else of operators, are read aloud just now. */
  readsNoticesOf(isSystem: boolean): boolean {
    const { rules } = this;
    return rules.listensTo(isSystem ? 'system' : 'operator') && !rules.whyAutomaticSpeechIsRefused(isSystem);
  }

  async speakOperatorNews(news: OperatorNews): Promise<string | null> {
    if (!news.speakRequested || !news.text.trim()) return null;
    if (!this.readsNoticesOf(news.isSystem)) return null;
    return this.sayOnce(this.own(newsItem(news, this.queue.nextOrder())));
  }

  private get account(): string {
    return CustomerAccountScope.databaseScopeId(this.store);
  }

  private own(fields: SpeechItemFields): SpeechItem {
    return SpeechItem.of({ ...fields, account: this.account });
  }

  private isSaidOrQueued({ key, account, markKey, markId, saidMarks }: SpeechItem): boolean {
    const said = new SaidMarks(this.store, account);
    // A key is noted where the queue has given up.
    if (this.queue.holds(key) || said.alreadySaid(key)) return true;
    if (markKey) return said.readUpTo(markKey) >= markId;
    return (
      saidMarks.length > 0 && saidMarks.every((mark) => said.alreadySaid(mark) || this.queue.holdsMark(mark))
    );
  }

  private async sayOnce(item: SpeechItem): Promise<string | null> {
    if (item.account !== this.account || isOutOfTime(item) || this.isSaidOrQueued(item)) return null;
    this.output.getTheServersVoiceReady(item);
    await this.queue.add(item);
    return item.text;
  }

  private async writeDownThatItWasNotReadAloud(item: SpeechItem, why: SpeechOutcome): Promise<void> {
    if (!missingItMatters(item)) return;
    const { level, interruptions, attempts } = item;
    const lvl = level === 'order' ? 'error' : 'warn';
    LiveDebug.instance.record(
      'app',
      'speech_not_read_aloud',
      { level, why, interruptions, attempts },
      { lvl },
    );
    if (item.account !== this.account) return;
    await Promise.all([
      new SaidMarks(this.store, item.account).noteSaidOnce(item.key),
      this.notReadAloud.add(item, why),
    ]);
  }
}
