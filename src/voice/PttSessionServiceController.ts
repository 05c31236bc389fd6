import { BehaviorSubject } from 'rxjs';
import { MicrophoneReadiness } from '../account/permissions/MicrophoneReadiness.ts';
import { permissionsChannel } from '../host/channels/permissionsChannel.ts';
import {
  type PttServiceAction,
  type PttServiceSessionSnapshot,
  readPttServiceAction,
  pttSessionServiceChannel as service,
} from '../host/channels/pttSessionServiceChannel.ts';
import type { HostArguments } from '../host/HostLink.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { traceOnDevice } from '../host/traceOnDevice.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { hotkeysRecord } from './hotkeysRecord.ts';

/** Of an app that tells much, a phone drops what is new in a notification, and that may be a second person in need. */
const restsFor = 500;

type OnAction = (action: PttServiceAction) => Promise<void>;

/**
 * The app's side of the phone's push-to-talk service, which keeps a channel alive while the app is away: it shows the
 * channel in a notice and hears the talk and SOS keys. A browser has none, and keeps a channel only for a page that is
 * loaded again.
 */
export class PttSessionServiceController {
  static readonly instance = new PttSessionServiceController();

  /** Whether the phone keeps the app awake for a channel, as far as the app knows. */
  readonly runs = new BehaviorSubject(false);

  /** The phone may not keep the app awake for a channel, since that takes a notification, and they are off. */
  readonly lacksNotices = new BehaviorSubject(false);

  /** Told of every press, for the log of a support session. `corr` is the service's own mark for it. */
  pressReceived: (word: string, corr: string | null, isKnown: boolean) => void = () => {};

  private onAction: OnAction | undefined;
  private isInstalled = false;
  /** What came before the app could act on it. */
  private waiting: PttServiceAction[] = [];

  private channelName: string | null = null;
  private status = '';
  /** What the service shows, as JSON. */
  private shown = '';
  private isResting = false;
  /** Goes up with each start and stop. Permissions take time, and the channel may be left meanwhile. */
  private wish = 0;
  /** Whether the service starts for the latest of them. An overtaken one comes to the same. */
  private outcome = Promise.resolve(false);
  private stops = 0;

  /** The latest handler counts. */
  async initializeActionBridge(onAction?: OnAction): Promise<void> {
    if (onAction) {
      this.onAction = onAction;
      // All at once: a release that comes while a page opens must not overtake its press.
      await Promise.all(this.waiting.splice(0).map((action) => onAction(action)));
    }
    if (this.isInstalled) return;
    this.isInstalled = true;
    service.onServiceAction((word, corr) => this.heard(word ?? '', corr));
    await this.take(await service.consumeInitialAction());
  }

  /**
   * Keeps the channel alive from now on. Without a name, the former one stays. False when the phone doesn't. A browser does so
   * without a service.
   */
  async startSession(channelName: string | null, status: string): Promise<boolean> {
    this.channelName = channelName ?? this.channelName;
    this.status = status;
    if (!service.isThere) return true;
    this.outcome = this.start(++this.wish);
    return this.outcome;
  }

  private async start(wish: number, { mayAsk = true } = {}): Promise<boolean> {
    const notAllowed = await whatIsNotAllowed(mayAsk);
    const state = this.runs.value && !notAllowed ? await service.getSessionState() : 'notAvailable';
    if (wish !== this.wish) return this.outcome;
    this.lacksNotices.next(notAllowed === 'notifications');
    const hasEnded = typeof state === 'object' && !state.running;
    if (notAllowed || hasEnded) this.runs.next(false);
    if (notAllowed) return false;
    if (this.runs.value) {
      this.update();
      return true;
    }
    const notice = this.notice();
    this.shown = JSON.stringify(notice);
    void this.initializeActionBridge();
    const hasStarted = await service.startSession(notice);
    if (wish !== this.wish) return this.outcome;
    this.runs.next(hasStarted);
    // Somebody may have begun to speak while the phone was at it.
    this.update();
    return hasStarted;
  }

  /**
   * For somebody on a channel, who is asked for nothing. A phone that saves power may end the service and leave the page as
   * it is, or it was not allowed to begin it before. Then no press would reach the app.
   */
  async makeSureItRuns(): Promise<void> {
    const { wish } = this;
    await this.outcome;
    const state = await service.getSessionState();
    // One that has gone on while it was not allowed to has heard no news since.
    const isMissing =
      typeof state === 'object' && !(state.running && this.runs.value) && !state.leaveRequested;
    if (!isMissing || wish !== this.wish) return;
    this.outcome = this.start(++this.wish, { mayAsk: false });
    await this.outcome;
  }

  updateStatus(status: string, channelName?: string): void {
    this.status = status;
    this.channelName = channelName ?? this.channelName;
    this.update();
  }

  /** The person has chosen other keys. */
  refreshHotkeyConfiguration(): void {
    this.update();
  }

  async stopSession(): Promise<void> {
    this.wish++;
    this.stops++;
    this.outcome = Promise.resolve(false);
    this.runs.next(false);
    this.lacksNotices.next(false);
    this.channelName = null;
    this.status = '';
    await service.stopSession();
  }

  /** What the service kept while the app was away. */
  async activeSessionSnapshot(): Promise<PttServiceSessionSnapshot> {
    void this.initializeActionBridge();
    const { channelName, status } = this;
    const active = this.runs.value;
    const known = { active, running: false, channelName, content: status || null, leaveRequested: false };
    const state = await service.getSessionState();
    if (state === 'notAvailable') return { ...known, active: active || LivingWindow.instance.isLoadedAgain };
    // The phone may have kept the channel, and nobody is taken off it because the answer is late.
    return state === 'noAnswerYet' ? { ...known, active: true } : state;
  }

  /** Whether there is a session to take up. */
  async restoreActiveSession(): Promise<boolean> {
    const { stops } = this;
    const { active, running, leaveRequested, channelName, content } = await this.activeSessionSnapshot();
    if (stops !== this.stops) return false;
    const isKept = active && !leaveRequested;
    // Where the service doesn't run, the next join starts it.
    this.runs.next(isKept && running);
    if (!isKept) return false;
    this.channelName = channelName ?? this.channelName;
    this.status = content ?? this.status;
    this.shown = JSON.stringify(this.notice());
    return true;
  }

  /**
   * Whether the person has asked for it on the service's notice. Asked once, it is forgotten. To stop is the caller's
   * matter: they may have joined another channel by then.
   */
  async consumePendingLeaveRequest(): Promise<boolean> {
    void this.initializeActionBridge();
    return service.consumePendingLeaveRequest();
  }

  private update(): void {
    if (!this.runs.value || this.isResting) return;
    const notice = this.notice();
    const shown = JSON.stringify(notice);
    if (shown === this.shown) return;
    this.shown = shown;
    void service.updateSession(notice);
    this.isResting = true;
    setTimeout(() => {
      this.isResting = false;
      this.update();
    }, restsFor);
  }

  private notice(): HostArguments {
    const store = prefs();
    const channelName = (this.channelName ?? store.getStringValue('active_channel_name') ?? '').trim();
    return {
      channelName,
      title: channelName || NoticeWords.text('notice.app'),
      content: this.status.trim() || NoticeWords.text('notice.onChannel.ready'),
      ...hotkeysRecord(store),
    };
  }

  private async heard(word: string, corr: string | null): Promise<void> {
    const action = readPttServiceAction(word);
    const isKnown = action !== null;
    traceOnDevice(
      'CorvanePtt',
      `received ${word}, known: ${isKnown}, to be taken: ${this.onAction !== undefined}`,
    );
    this.pressReceived(word, corr, isKnown);
    await this.take(action);
  }

  private async take(action: PttServiceAction | null): Promise<void> {
    if (!action) return;
    if (this.onAction) await this.onAction(action);
    else this.waiting.push(action);
  }
}

/** To talk in a pocket takes a microphone, for which the channel asks, and a notice. */
async function whatIsNotAllowed(mayAsk: boolean): Promise<'microphone' | 'notifications' | null> {
  const notices = permissionsChannel.status('notifications');
  if (!(await MicrophoneReadiness.granted())) return 'microphone';
  // Only a refusal counts: a phone that can't tell must not cost the person their channel.
  if (((await notices) ?? 'granted') === 'granted') return null;
  const mayNow = mayAsk && ((await permissionsChannel.request('notifications')) ?? 'granted') === 'granted';
  return mayNow ? null : 'notifications';
}
