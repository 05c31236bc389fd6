import type { Subscription } from 'rxjs';
import WifiOff from '~icons/material-symbols/wifi-off-rounded';
import type { ConnectivityKind } from '../../network/Connectivity.ts';
import {
  type PttNetworkTransition,
  PttNetworkTransitionTracker,
} from '../../network/PttNetworkTransitionTracker.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { SessionPart } from './SessionPart.ts';

const toast = 'network-state';

/** A connection over a network that is gone breaks much later. So it is made anew as soon as there is another one. */
export class NetworkTransitions extends SessionPart {
  private readonly tracker = new PttNetworkTransitionTracker();
  private watching: Subscription | undefined;
  private isFirst = true;

  watchNetworkTransitions(): void {
    this.watching = this.session.connectivity.subscribe({
      next: (kind) => this.handleConnectivityChanged(kind),
      // A browser that doesn't tell is a browser whose connections break late.
      error: () => {},
    });
  }

  stop(): void {
    this.watching?.unsubscribe();
  }

  private handleConnectivityChanged(kind: ConnectivityKind): void {
    const { isFirst } = this;
    this.isFirst = false;
    if (kind === 'none') {
      AppNotifications.instance.warning(NoticeWords.text('notice.offline'), {
        dedupeKey: toast,
        icon: WifiOff,
      });
    } else if (!isFirst) {
      AppNotifications.instance.resolve(toast);
      this.session.liveState.refillNeeded('connection-returned');
    }
    const transition = this.tracker.observe(kind, this.state.hasActiveJoinSession);
    if (transition && transition.to !== 'none') this.forceNetworkRecovery(reasonOf(transition));
  }

  private forceNetworkRecovery(reasonCode: string): void {
    const { state, session } = this;
    session.guardrails.recordNetworkChanged();
    session.recovery.startOver();
    if (state.networkRecoveryInFlight) return;
    state.networkRecoveryInFlight = true;
    session.connection.drop();
    session.recovery.handleUnexpectedDisconnect(reasonCode);
  }
}

function reasonOf({ from }: PttNetworkTransition): string {
  return from === 'none' ? 'network_recovered' : 'network_transport_changed';
}
