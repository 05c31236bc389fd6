import { liveEventNames } from '../../account/contract/LiveEvent.ts';
import { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import { getIt } from '../../services.ts';
import {
  type OpenSocket,
  type SignalingSocket,
  signalingAddress,
  signalingSockets,
} from '../session/SignalingSocket.ts';
import { LiveStateService } from './LiveStateService.ts';

const retriesAfterSeconds = [2, 5, 10, 20, 40, 60];
const seldom = retriesAfterSeconds.length - 1;

/**
 * The account's own line to the voice service, over which the server's news come while no channel is open. A channel's
 * connection carries them as well, so the line makes way for it and comes back after it.
 */
export class AccountLiveLink {
  static readonly instance = new AccountLiveLink();

  private readonly openSocket: OpenSocket;
  private socket: SignalingSocket | null = null;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private signedIn: () => Promise<boolean> = async () => true;
  private isWanted = false;
  private hasYielded = false;
  /** The attempt that is under way. Whatever ends the line takes it away. */
  private opening: symbol | null = null;
  private attempt = 0;

  constructor(openSocket = signalingSockets()) {
    this.openSocket = openSocket;
  }

  /** Without `signedIn`, the former one counts. */
  start(signedIn = this.signedIn): void {
    this.signedIn = signedIn;
    this.isWanted = true;
    void this.open();
  }

  /** The old connection would only break much later, and the next attempt might be a minute away. */
  comeToAnotherNetwork(): void {
    this.attempt = 0;
    this.close();
    void this.open();
  }

  /** However long the phone has slept, the next attempt came no nearer. */
  appCameBack(): void {
    if (!this.socket?.connected) this.comeToAnotherNetwork();
  }

  stop(): void {
    this.isWanted = false;
    this.attempt = 0;
    this.close();
  }

  yieldToChannelSocket(): void {
    this.hasYielded = true;
    this.close();
  }

  takeOverFromChannelSocket(): void {
    if (!this.hasYielded) return;
    this.hasYielded = false;
    void this.open();
  }

  private async open(): Promise<void> {
    if (!this.isWanted || this.hasYielded || this.opening || this.socket?.connected) return;
    if (!getIt.has(CustomerAuthRemoteDataSource)) return;
    const opening = Symbol('opening');
    this.opening = opening;
    const socket = await this.admittedSocket().catch(() => null);
    if (this.opening !== opening) return;
    this.close();
    if (!socket) return this.retryLater();
    this.socket = socket;
    this.listen(socket);
    socket.connect();
  }

  /** Null while there is nothing to open. */
  private async admittedSocket(): Promise<SignalingSocket | null> {
    if (!(await this.signedIn())) {
      if (this.opening) this.attempt = seldom;
      return null;
    }
    const remote = getIt.get(CustomerAuthRemoteDataSource);
    const { signalingUrl, admissionToken } = await remote.requestRtcAdmission('presence', 'presence');
    if (!signalingUrl || !admissionToken) return null;
    return this.openSocket(signalingAddress(signalingUrl), admissionToken);
  }

  private listen(socket: SignalingSocket): void {
    const liveState = getIt.has(LiveStateService) ? getIt.get(LiveStateService) : null;
    for (const name of liveEventNames) socket.on(name, (event) => liveState?.handle(name, event));
    socket.on('connect', () => {
      this.attempt = 0;
      liveState?.lineOpened();
      // What happened without a connection is unknown here.
      liveState?.refillNeeded('account-line-opened');
    });
    for (const end of ['disconnect', 'connect_error', 'error']) socket.on(end, () => this.retryLater());
  }

  private close(): void {
    this.opening = null;
    clearTimeout(this.retryTimer);
    // Its listeners first: this end needs no new attempt.
    this.socket?.off();
    this.socket?.disconnect();
    this.socket = null;
  }

  private retryLater(): void {
    clearTimeout(this.retryTimer);
    const seconds = retriesAfterSeconds[Math.min(this.attempt, seldom)] ?? 0;
    this.retryTimer = setTimeout(() => {
      this.attempt += 1;
      void this.open();
    }, seconds * 1000);
  }
}
