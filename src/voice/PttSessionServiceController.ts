import {
  type PttServiceAction,
  type PttServiceState,
  pttSessionServiceChannel,
  readPttServiceAction,
} from '../host/channels/pttSessionServiceChannel.ts';

type OnAction = (action: PttServiceAction) => Promise<void>;

/**
 * The app's side of the phone's push-to-talk service, which keeps a channel alive while the app is away. The service
 * is not started yet; what it asks of the app is heard.
 */
export class PttSessionServiceController {
  static readonly instance = new PttSessionServiceController();

  private onAction: OnAction | undefined;

  /** The latest handler counts. */
  async initializeActionBridge(onAction: OnAction): Promise<void> {
    const isFirst = !this.onAction;
    this.onAction = onAction;
    if (!isFirst) return;
    pttSessionServiceChannel.onServiceAction((word) => this.take(readPttServiceAction(word)));
    await this.take(await pttSessionServiceChannel.consumeInitialAction());
  }

  /** Keeps the channel alive from now on. Without a name, the former one stays. False when there is no such service. */
  async startSession(_channelName: string | null, _status: string): Promise<boolean> {
    return false;
  }

  updateStatus(_status: string, _channelName?: string): void {}

  /** What the service kept while the app was away. */
  async activeSessionSnapshot(): Promise<PttServiceState> {
    return { active: false, running: false, channelName: null, content: null, leaveRequested: false };
  }

  /** Whether there is a session to take up. */
  async restoreActiveSession(): Promise<boolean> {
    return false;
  }

  /** Whether the person has asked for it on the service's notice. Asked once, it is forgotten. */
  consumePendingLeaveRequest(): Promise<boolean> {
    return pttSessionServiceChannel.consumePendingLeaveRequest();
  }

  async stopSession(): Promise<void> {
    await pttSessionServiceChannel.stopSession();
  }

  private async take(action: PttServiceAction | null): Promise<void> {
    if (action) await this.onAction?.(action);
  }
}
