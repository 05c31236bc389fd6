import { filter } from 'rxjs';
import { LastAnswers } from '../../account/requests/LastAnswers.ts';
import type { ConnectivityKind } from '../../network/Connectivity.ts';
import {
  type PttNetworkTransition,
  PttNetworkTransitionTracker,
} from '../../network/PttNetworkTransitionTracker.ts';
import { SessionPart } from './SessionPart.ts';

/** In milliseconds. A server that is only slow answers more often, and may still let in who waits at its door. */
const longSilence = 15_000;

/** A connection over a network that is gone breaks much later. So it is made anew as soon as there is another one. */
export class NetworkTransitions extends SessionPart {
  private readonly tracker = new PttNetworkTransitionTracker();
  private isFirst = true;

  watchNetworkTransitions(): void {
    const watching = this.session.connectivity.subscribe({
      next: (kind) => this.handleConnectivityChanged(kind),
      // A browser that doesn't tell is a browser whose connections break late.
      error: () => {},
    });
    this.session.add(watching);
    const lineIsBack = LastAnswers.silences.pipe(filter((silence) => silence > longSilence));
    this.session.add(lineIsBack.subscribe(() => this.lineIsBack()));
  }

  /**
   * Where the device has noticed no loss, nothing else tells of the end of a dead spot, and a call can't wait long for its next
   * attempt. A channel's may be waiting for its admission, and that may be this very answer.
   */
  private lineIsBack(): void {
    const { connection, line, stay } = this.session;
    if (!line.isCallSession || !stay.recovery.isUnderWay || line.isConnected) return;
    connection.drop();
    stay.recovery.rejoinSoon('line_is_back');
  }

  private handleConnectivityChanged(kind: ConnectivityKind): void {
    const { isFirst } = this;
    this.isFirst = false;
    if (kind !== 'none' && !isFirst) this.session.liveState.refillNeeded('connection-returned');
    // Off the channel, the connection still brings the news of the account, and the way back.
    const transition = this.tracker.observe(kind, this.state.isWanted || this.line.socket !== null);
    if (transition && transition.to !== 'none') this.forceNetworkRecovery(reasonOf(transition));
  }

  private forceNetworkRecovery(reasonCode: string): void {
    const { stay, session } = this;
    session.guardrails.recordNetworkChanged();
    if (stay.recovery.isAboutToRejoin) return;
    session.connection.drop();
    stay.recovery.handleUnexpectedDisconnect(reasonCode);
    stay.recovery.rejoinSoon(reasonCode);
  }
}

function reasonOf({ from }: PttNetworkTransition): string {
  return from === 'none' ? 'network_recovered' : 'network_transport_changed';
}
