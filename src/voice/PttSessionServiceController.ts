import {
  type PttServiceAction,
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

  async stopSession(): Promise<void> {
    await pttSessionServiceChannel.stopSession();
  }

  private async take(action: PttServiceAction | null): Promise<void> {
    if (action) await this.onAction?.(action);
  }
}
