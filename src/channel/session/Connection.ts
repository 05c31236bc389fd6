import { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { CustomerErrorClassification } from '../../account/contract/CustomerErrorClassification.ts';
import { liveEventNames } from '../../account/contract/LiveEvent.ts';
import { quietly } from '../../network/quietly.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { AccountLiveLink } from '../live/AccountLiveLink.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { admissionOpensChannel, type RtcAdmission, refuse } from './Admission.ts';
import { ManyEvents } from './ManyEvents.ts';
import { SessionPart } from './SessionPart.ts';
import { type SignalingSocket, signalingAddress } from './SignalingSocket.ts';
import { signalingEvents } from './signalingEvents.ts';

const waitsFor = 10_000;

/**
 * The connection to the voice service: how it is made, and how it is dropped. It leads to one channel, and for any other
 * it is made anew. Until then it outlasts their leaving, since it brings the account's news as well.
 */
export class Connection extends SessionPart {
  /** The last attempt got no answer in time. A slow service may still let it in, until the next one takes its place. */
  isUnanswered = false;
  private inFlight: Promise<void> | null = null;
  private generation = 0;
  private stopWaiting = () => {};
  /** It leads to one channel. For any other one the connection is made anew. */
  private admission: RtcAdmission | null = null;
  /** Of the account. A call has its connection beside the channel's, and leaves them to that. */
  private bringsTheNews = false;
  private readonly events = new ManyEvents();

  /** Ends when there is a connection, or when another attempt has taken this one's place. */
  connect(): Promise<void> {
    if (this.inFlight) return this.inFlight;
    const generation = ++this.generation;
    const isWanted = () => generation === this.generation;
    const attempt = this.open(isWanted)
      .catch((error) => {
        if (!isWanted()) return;
        // It may have taken the place of one that did.
        this.bringNoNews();
        throw error;
      })
      .finally(() => {
        if (isWanted()) this.inFlight = null;
      });
    this.inFlight = attempt;
    return attempt;
  }

  /** Drops the connection, and the attempt to make one. Neither the service nor the listeners here are told. */
  drop(): void {
    this.generation += 1;
    this.inFlight = null;
    this.stopWaiting();
    this.tearDown();
    this.bringNoNews();
  }

  private async open(isWanted: () => boolean): Promise<void> {
    const { line, stay, session } = this;
    this.isUnanswered = false;
    if (
      line.isConnected &&
      admissionOpensChannel(this.admission?.channel ?? null, session.admission.wantedChannel)
    )
      return;
    if (!session.notices.allowsCustomerFeature('webrtcPtt')) refuse('channel_denied');
    this.tearDown();
    if (stay.recovery.isUnderWay) {
      session.guardrails.recordReconnectScheduled();
      await session.admission.refreshRtcAdmissionForRejoin();
      if (!isWanted()) return;
    }
    const admission = await session.admission.requireValidRtcAdmission();
    if (!isWanted()) return;
    this.admission = admission;
    const socket = await session.openSocket(signalingAddress(admission.signalingUrl), admission.token);
    if (!isWanted()) return;
    line.socket = socket;
    this.bindSocketHandlers(socket);
    await this.untilConnected(socket);
  }

  private tearDown(): void {
    const { socket } = this.line;
    this.line.socket = null;
    // Its listeners first: this is no loss that has to be mended.
    socket?.off();
    socket?.disconnect();
  }

  private bindSocketHandlers(socket: SignalingSocket): void {
    socket.on('connect', () => this.connected(socket));
    socket.on('disconnect', () => {
      // Also told where the service has closed the line without a word: it lets nobody in over it any more.
      this.isUnanswered = false;
      this.bringNoNews();
      this.stay.recovery.handleUnexpectedDisconnect();
    });
    for (const [event, handle] of Object.entries(signalingEvents)) {
      // The connection outlasts the stay: what was under way when the person left is about nothing that is here.
      socket.on(event, (payload) => {
        this.events.anotherCame();
        if (this.state.isWanted) handle(this.stay, payload);
      });
    }
    // The service was still letting them in when they left: the others would go on seeing them there.
    socket.on('joined-room', () => this.state.isWanted || this.session.joining.tellThatTheyLeft());
    for (const name of liveEventNames) socket.on(name, (event) => this.session.liveState.handle(name, event));
  }

  private connected(socket: SignalingSocket): void {
    const { line, stay, session } = this;
    VoiceTrace.event('signaling.connected', {
      socket_id: socket.id ?? null,
      was_reconnect: stay.recovery.isUnderWay,
    });
    // Not only once it has joined: the answer may get lost, and the service counts it among the members all the same.
    if (socket.id) line.rememberSocket(socket.id);
    session.guardrails.recordReconnectSucceeded();
    if (this.isUnanswered) void stay.rebuilding.resyncAfterReconnect();
    void quietly(() => session.hooks.sendPendingSosEvents());
    this.bringsTheNews = !line.isCallSession;
    if (!this.bringsTheNews) return;
    session.liveState.lineOpened();
    AccountLiveLink.instance.yieldToChannelSocket();
  }

  private bringNoNews(): void {
    if (this.bringsTheNews) AccountLiveLink.instance.takeOverFromChannelSocket();
    this.bringsTheNews = false;
  }

  /** One that failed stays where it is, until the next attempt takes its place. */
  private untilConnected(socket: SignalingSocket): Promise<void> {
    return new Promise((resolve, reject) => {
      let isOver = false;
      const end = (finish: () => void) => {
        if (isOver) return;
        isOver = true;
        clearTimeout(late);
        finish();
      };
      const answered = (finish: () => void) => {
        this.isUnanswered = false;
        end(finish);
      };
      const late = setTimeout(() => end(() => reject(this.tookTooLong())), waitsFor);
      const refused = (error: unknown) => answered(() => reject(this.wasRefused(error)));
      this.stopWaiting = () => end(resolve);
      socket.on('connect', () => answered(resolve));
      socket.on('connect_error', refused);
      socket.on('error', refused);
      socket.connect();
      this.session.output.configureAudioOutput();
    });
  }

  private tookTooLong(): AccountRepositoryException {
    this.isUnanswered = true;
    this.session.guardrails.recordSocketRequestFailed(true);
    const late = CustomerErrorClassification.fromCustomerApi('timeout', { timeout: true });
    return AccountRepositoryException.fromCustomerError(late);
  }

  private wasRefused(error: unknown): AccountRepositoryException {
    this.handleRtcSignalingFailure(error);
    this.session.guardrails.recordSocketRequestFailed(false);
    const refusal = CustomerErrorClassification.fromRtcSignalingError(error);
    return AccountRepositoryException.fromCustomerError(refusal);
  }

  /** The service says why it refuses the connection. Whatever the session had from before is worth nothing then. */
  private handleRtcSignalingFailure(error: unknown): void {
    const { stay, session } = this;
    const refusal = CustomerErrorClassification.fromRtcSignalingError(error);
    if (refusal.state === 'serviceUnavailable') return;
    void session.admission.clearRtcAdmission();
    stay.breakOff();
    // They go on waiting for another one, and nobody has denied them anything.
    if (this.admission?.isKept && refusal.means.about === 'theAdmission') return;
    if (refusal.terminal) {
      stay.floor.emitFloorState(PttFloorControlState.refused('denied', refusal.code));
    }
    session.notices.emitGuardrailNotice(refusal.code, refusal.message, { always: true });
  }
}
